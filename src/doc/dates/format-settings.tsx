/*
 * Offers the date and time formats as services, adds a row to the appearance settings for choosing
 * them, and redraws the dates on the page when the choice changes. A chosen format is written to
 * the document's settings. A watcher that runs with the rendering compares the format in use with
 * the last one it saw, so a change is noticed wherever it came from.
 */
import type { Provider } from "../../metal/app"
import { uiDecorators } from "../../metal/registries"
import { Dropdown, DropdownOption } from "../../org/kit/controls/dropdown"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { SettingsRow } from "../../org/kit/layers/settings-section"
import { cssClass } from "../../org/kit/style/css-class"
import { shell } from "../../org/ports/shell"
import { renderWatchers } from "../../org/state/render-watchers"
import { isFeatureOn } from "../features/feature"
import { getProjectReferenceFromElement } from "../screen/rows"
import { defaultDateFormat, formatDate } from "../text/kinds/date-text"
import { changeOutline } from "../undo/change-outline"
import { currentDateFormat, type DateFormatKind, dateFormats, timeFormats } from "./formats"

declare module "../../metal/keys" {
  interface Services {
    "dates:format:date": DateFormatKind
    "dates:format:time": DateFormatKind
  }
}

/** How dates and times are shown, and the row of the settings in which the user chooses it. */
const dateFormatsProvider: Provider = {
  name: "doc/dates/formats",

  register(app) {
    app.resolver("dates:format:date", () => dateFormats)
    app.resolver("dates:format:time", () => timeFormats)
    app.resolver("dates:format", () => ({ current: currentDateFormat, default: defaultDateFormat }))
    // The feature is checked inside the decorator and not at registration, so the row follows the
    // switch.
    uiDecorators.decorate("settings:appearance", (props, next) =>
      next(isFeatureOn("dynamic_dates") ? { pieces: [...props.pieces, drawRow] } : props),
    )
    // The format may also change by undo or on another device. Rows can't be marked while they are drawn.
    let shownFormat: string | undefined
    renderWatchers.push(({ currentItem }) => {
      // The root is also drawn before there is a document.
      if (!currentItem) return
      // Time and date format are joined into one string, so a change of either is seen. The empty
      // string for a feature that is off makes switching it count as a change too.
      const format = isFeatureOn("dynamic_dates") ? currentDateFormat(true) : ""
      // On the first run there is no earlier format, so the new one is compared with itself and
      // nothing is redrawn.
      if (format !== (shownFormat ?? format)) queueMicrotask(redrawDates)
      // Stored before the queued redraw runs. The rendering which that causes then finds the same
      // format, and the redraws don't go on in a loop.
      shownFormat = format
    })
  },
}

export default dateFormatsProvider

function redrawDates() {
  const shown = document.querySelectorAll(".page .content time")
  // Only items whose rows show a date are marked as changed, and without such rows the app isn't
  // rendered again.
  for (const time of shown) getProjectReferenceFromElement(time).getItem()?.markChanged()
  if (shown.length) void shell.rerenderApp()
}

const drawRow = () => (
  <SettingsRow label="Date and time format">
    <FormatList kind={timeFormats} label="Time format" />
    <span className={cssClass({ display: "flex", alignItems: "center", gap: 8 })}>
      on
      <FormatList kind={dateFormats} label="Date format" />
    </span>
  </SettingsRow>
)

function FormatList({ kind, label }: { kind: DateFormatKind; label: string }) {
  const redraw = useRedraw()
  const now = new Date()
  const choose = (format: string) => {
    changeOutline(() => kind.update(format))
    // The choice lives in the document's settings and not in React state, so the list has to be
    // told to show the new selection.
    redraw()
  }
  return (
    <Dropdown large label={label}>
      {kind.all.map(format => (
        <DropdownOption
          key={format}
          label={formatDate(now, format)}
          isSelected={kind.isActive(format)}
          onSelect={() => choose(format)}
        />
      ))}
    </Dropdown>
  )
}
