import type { Provider } from "../../metal/app"
import { reactor, uiDecorators } from "../../metal/registries"
import { Dropdown, DropdownOption } from "../../org/kit/controls/dropdown"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { shell } from "../../org/ports/shell"
import { watchAppState } from "../../org/state/store"
import { getProjectReferenceFromElement } from "../screen/rows"
import { isFeatureOn } from "../features/feature"
import { SettingsRow } from "../systems/settings/settings-section"
import { defaultDateFormat, formatDate } from "../text/kinds/date-text"
import { runInOperationBatchSynchronously } from "../undo/batches"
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
    uiDecorators.decorate("settings:appearance", (props, next) =>
      next(isFeatureOn("dynamic_dates") ? { pieces: [...props.pieces, drawRow] } : props),
    )
    // The choice is an edit of the root, which may also come from undo or from another device.
    reactor.plug({ reactor: { ItemOperation: { edited: ({ item }) => item.isMainDocumentRoot && redrawDates() } } })
    watchAppState(state => state.settings.features.dynamic_dates, redrawDates)
  },
}

export default dateFormatsProvider

function redrawDates() {
  const shown = document.querySelectorAll(".page .content time")
  for (const time of shown) getProjectReferenceFromElement(time).getItem()?.markChanged()
  if (shown.length) void shell.rerenderApp()
}

const drawRow = () => (
  <SettingsRow label="Date and time format">
    <FormatList kind={timeFormats} label="Time format" />
    on
    <FormatList kind={dateFormats} label="Date format" />
  </SettingsRow>
)

function FormatList({ kind, label }: { kind: DateFormatKind; label: string }) {
  const redraw = useRedraw()
  const now = new Date()
  const choose = (format: string) => {
    runInOperationBatchSynchronously(() => kind.update(format))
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
