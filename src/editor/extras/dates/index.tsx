import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { watchAppState } from "../../../org/state/store"
import { setOpenSuggestion } from "../../signals"
import { DateAutocomplete } from "./date-offer"
import { DateHelperPopover, openPopoverAtCaret } from "./date-popover"
import { acceptDateOffer, closeDateOffer, updateDateAutocomplete } from "./recognise-date"

export { DateAutocomplete, DateWordSuggestions } from "./date-offer"
export { DateHelperPopover } from "./date-popover"

const PAUSE = 100

/** Offers a date for typed words, and a menu for a date that stands in the text. */
const editorDatesProvider: Provider = {
  name: "editor/dates",

  register() {
    let timer: ReturnType<typeof setTimeout> | undefined
    hooks.middleware("editor:edited", (value, next) => {
      clearTimeout(timer)
      timer = setTimeout(updateDateAutocomplete, PAUSE, value.element, value.text)
      return next(value)
    })

    const suggestion = { choose: () => acceptDateOffer(), close: closeDateOffer }
    watchAppState(
      state => state.dateAutocompleteValue !== null,
      isOpen => setOpenSuggestion("date", isOpen ? suggestion : null),
    )

    hooks.middleware("editor:key-down", (value, next) => {
      const { event, editor } = value
      if (event.key !== "Enter" || !event.altKey || !openPopoverAtCaret(editor.root)) return next(value)
      event.preventDefault()
    })

    const offer = <DateAutocomplete />
    uiDecorators.decorate("app:date-autocomplete", () => offer)
    uiDecorators.decorate("app:date-popover", ({ projectId }) => <DateHelperPopover projectId={projectId} />)
  },
}

export default editorDatesProvider
