/*
 * Registers the export dialog for the rest of the app and passes on the exporters. The dialog's
 * code is loaded when it is first asked for, and a failure ends in a message.
 */
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { tellNotLoaded } from "../../../org/messages/tell-not-loaded"
import type { Reference } from "../../classes/reference"

export { ExportFormat, exporters, exportWhole } from "./exporters"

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
    // A new key gives each opening a fresh component, without state from the last.
    ioc("dialogs").show(<ExportDialog key={++openings} projectReferences={references} ignoreSearch={ignoreSearch} />)
  } catch (error) {
    await tellNotLoaded("The export", error)
  }
}
