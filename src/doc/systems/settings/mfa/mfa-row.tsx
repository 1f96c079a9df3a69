/*
 * Switches two-factor log-in on and off from the settings and gives access to the recovery codes.
 * Switching on is left to the setup wizard, which calls back when it is done. Switching off goes
 * through a confirmation, then a request, and the stored setting changes after the service has
 * agreed.
 */
import { ioc } from "../../../../metal/registries"
import { Button } from "../../../../org/kit/controls/button"
import { ConfirmBox } from "../../../../org/kit/controls/confirm-box"
import { ToggleRow } from "../../../../org/kit/controls/toggle-row"
import { cssClass } from "../../../../org/kit/style/css-class"
import { useAppState } from "../../../../org/state/react-bindings"
import { changeSettings } from "../../../settings/change-settings"
import { isSettingsDialogOpen, showSettingsDialog } from "../open-dialog"
import { clientIdField, failMfaFlow, failureText, postMfa } from "./mfa-dialogs"
import { showRecoveryCodes } from "./recovery-codes"
import { startMfaSetup } from "./setup-wizard"
import { handleSudoDemand } from "./sudo-demand"

const WHY =
  "Secure login offers Multi Factor Authentication, which makes it almost impossible for a hacker to break into your " +
  "account. We recommend that you turn this on."

/** The switch of the two-factor log-in. */
export function MFA() {
  const { mfa } = useAppState().settings
  // Without MFA data in the settings there is no state to show, so the row is left out.
  if (!mfa) return null
  const enable = () => startMfaSetup(() => changeSettings({ mfa: { enabled: true } }))
  return (
    <div className={cssClass({ marginTop: 20 })}>
      <ToggleRow on={mfa.enabled} onClick={mfa.enabled ? confirmDisabling : enable} secondaryText={WHY}>
        MFA
      </ToggleRow>
      {mfa.enabled && <Button onClick={() => showRecoveryCodes()}>Show recovery codes</Button>}
    </div>
  )
}

async function disableMfa(): Promise<void> {
  try {
    await postMfa("/api/mfa/disable/", clientIdField())
  } catch (failure) {
    // If a renewed confirmation of identity is what the service wants, the whole function runs
    // again after it, including the return to the settings.
    if (handleSudoDemand(failure, disableMfa, () => showSettingsDialog())) return
    return failMfaFlow(`An error occurred while trying to disable MFA: ${failureText(failure)}`)
  }
  if (!isSettingsDialogOpen()) void showSettingsDialog()
  changeSettings({ mfa: { enabled: false } })
}

function confirmDisabling() {
  const dialogs = ioc("dialogs")
  dialogs.show(
    <ConfirmBox
      title="Disable MFA"
      bodyText="Are you sure you want to disable MFA?"
      confirmButtonText="Disable"
      onConfirm={() => {
        // The request starts first, but its answer is handled after `hide` has run, so `hide`
        // can't close a dialog which that answer opens.
        void disableMfa()
        dialogs.hide()
      }}
      onClose={() => showSettingsDialog()}
    />,
    { roadblock: true },
  )
}
