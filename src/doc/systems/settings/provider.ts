import type { Provider } from "../../../metal/app"
import { ioc, reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { shouldUseCustomLocationHistoryForNavigation } from "../../commands/location"
import { clearNewRecoveryCodes, newRecoveryCodes } from "../auth/new-recovery-codes"
import { showSettingsDialog } from "./open-dialog"

/** The settings dialog, and the new recovery codes after a log-in with the last one. */
const settingsDialogProvider: Provider = {
  name: "doc/systems/settings",

  register(app) {
    app.resolver("settings:dialog", () => showSettingsDialog)
    app.resolver("settings:dialog:load", () => async () => (await import("./settings-dialog")).SettingsDialog)
    // Before the start puts the page's own address in its place.
    const wasLastCodeUsed = takeParameter("last_recovery_code_used")
    const start = () => {
      if (wasLastCodeUsed) withRecoveryCodes(screens => screens.fetchNewRecoveryCodes())
      showReceivedCodes()
    }
    reactor.plug({
      reactor: {
        App: { start },
        // A session that ended while the page was open is logged into again without a new start.
        PushPoll: { succeeded: showReceivedCodes },
      },
    })
  },
}

export default settingsDialogProvider

/** Whether the page's address has the parameter. It is removed, so a reload doesn't act on it again. */
function takeParameter(name: string): boolean {
  const address = new URL(location.href)
  if (!address.searchParams.has(name)) return false
  address.searchParams.delete(name)
  if (!shouldUseCustomLocationHistoryForNavigation()) history.replaceState(history.state, "", address)
  return true
}

function showReceivedCodes() {
  if (!newRecoveryCodes.length) return
  const codes = newRecoveryCodes.slice()
  clearNewRecoveryCodes()
  withRecoveryCodes(screens => screens.showNewRecoveryCodes(codes))
}

function withRecoveryCodes(action: (screens: typeof import("./mfa/recovery-codes")) => unknown) {
  import("./mfa/recovery-codes").then(action, error => {
    reportLog(error)
    ioc("messages").showErrorOnce("You've used your last recovery code. You find a new list in the settings.")
  })
}
