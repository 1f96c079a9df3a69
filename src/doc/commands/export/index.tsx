import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import type { Reference } from "../../classes/reference"

export { ExportFormat, exporters } from "./exporters"

const exportProvider: Provider = {
  name: "doc/commands/export",

  register(app) {
    app.resolver("export:dialog", () => showExportDialog)
  },
}

export default exportProvider

let openings = 0

export async function showExportDialog(references: Reference[], ignoreSearch = false): Promise<void> {
  try {
    const { ExportDialog } = await import("./export-dialog")
    ioc("dialogs").show(<ExportDialog key={++openings} projectReferences={references} ignoreSearch={ignoreSearch} />)
  } catch (error) {
    reportLog(error)
    ioc("messages").failure("The export could not be loaded. Please check your connection and try again.")
  }
}
