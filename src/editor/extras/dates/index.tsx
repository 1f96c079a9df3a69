import { isFeatureOn } from "../../../doc/features/feature"
import { AttributeType } from "../../../doc/text/attribute-registry"
import type { Provider } from "../../../metal/app"
import { hooks, uiDecorators } from "../../../metal/registries"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { watchRender } from "../../../org/state/render-watchers"
import { watchAppState } from "../../../org/state/store"
import { debounce } from "../../../org/util/rate-limit"
import { isDateAutocompleteOpen, setOpenSuggestion } from "../../signals"
import { DateAutocomplete, focusDateOffer } from "./date-offer"
import { DateHelperPopover, openPopoverAtCaret } from "./date-popover"
import {
  acceptDateOffer,
  closeDateOffer,
  closeDateOfferAtBlur,
  dissolveDateAtCaret,
  updateDateAutocomplete,
} from "./recognise-date"

export { DateAutocomplete, DateWordSuggestions } from "./date-offer"
export { DateHelperPopover } from "./date-popover"

const PAUSE = 100

/** Offers a date for typed words, and a menu for a date that stands in the text. */
const editorDatesProvider: Provider = {
  name: "editor/dates",

  register() {
    const updateOffer = debounce(updateDateAutocomplete, PAUSE)
    hooks.before("editor:edited", ({ element, text }) => updateOffer(element, text))

    const suggestion = { choose: () => acceptDateOffer(), close: closeDateOfferAtBlur }
    watchAppState(
      state => state.dateAutocompleteValue !== null,
      isOpen => setOpenSuggestion("date", isOpen ? suggestion : null),
    )
    // The text may leave the page or move on it, and a text that is taken away hears of no blur.
    hooks.before("location:change:before", closeDateOffer)

    hooks.middleware("editor:key-down", (value, next) => {
      const { event, editor } = value
      // The offer follows the typing with a delay, but Tab right after the last letter means the typed date.
      if (event.key === "Tab") updateOffer.flush()
      // Not the whole date goes, but its last letter, so that it can be corrected.
      if (event.key === "Backspace" && isDateAutocompleteOpen() && editor.caret.collapsed()) {
        dissolveDateAtCaret(editor.root)
      }
      // Inside a link, Alt+Enter follows the link.
      const isAsked = event.key === "Enter" && event.altKey && !editor.caret.spans.firstOf(AttributeType.Link)
      if (!isAsked || !(focusDateOffer() || openPopoverAtCaret(editor.root))) return next(value)
      event.preventDefault()
    })

    watchRender(
      () => putGlobalStyle(".content time", { cursor: isFeatureOn("date_helper_popup") ? "pointer" : "inherit" }),
      ({ settings }) => [settings.features.date_helper_popup],
    )

    const offer = <DateAutocomplete />
    uiDecorators.decorate("app:date-autocomplete", () => offer)
    uiDecorators.decorate("app:date-popover", ({ projectId }) => <DateHelperPopover projectId={projectId} />)
  },
}

export default editorDatesProvider
