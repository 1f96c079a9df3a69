import { when } from "mobx"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { Button } from "../../../org/kit/controls/button"
import { createStepSequence, type StepProps } from "../../../org/kit/controls/step-sequence"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { getAppState } from "../../../org/state/store"
import { logoutUser } from "../../commands/page/log-out"
import { keepSessionId } from "./keep-session-id"
import { LoginForm } from "./login-form"
import { useMfaDemand } from "./mfa-demand"
import { AuthenticatorCodeStep, RecoveryCodeStep } from "./mfa-steps"

const ReloginSteps = createStepSequence([ExpiredLoginStep, AuthenticatorCodeStep, RecoveryCodeStep])

/** The session has ended while the page was open. Resolves when the user is in again, or the dialog is gone. */
export async function askForLogin(): Promise<void> {
  ioc.maybe("org:event-bus")?.track("client.auth.login-popup.show", {})
  const dialogs = ioc("dialogs")
  const isShown = (): boolean => dialogs.current?.content === content
  const content = <ReloginSteps onSuccess={() => isShown() && dialogs.hide()} />
  dialogs.show(content, { roadblock: true, boxStyles: { width: 384 } })
  // A change of the page or another dialog takes this one away. Sync must go on then, and asks again.
  await when(() => !isShown())
}

function ExpiredLoginStep<S>({ next, onSequenceSuccess }: StepProps<S>) {
  const goOn = (step: () => void, sid: string) => {
    keepSessionId(sid).catch(reportLog)
    step()
  }
  useMfaDemand(({ sid }) => goOn(next, sid))
  return (
    <div className={cssClass({ textAlign: "center" })}>
      <DialogTitle style={{ margin: 0 }}>Please Log in</DialogTitle>
      <DialogParagraph style={{ margin: "4px 0 24px" }}>Your current login has expired</DialogParagraph>
      <LoginForm
        email={getAppState().user.email}
        allowSignup={false}
        buttonLabel="Continue"
        beacon="login-required"
        onSuccess={sid => goOn(onSequenceSuccess, sid)}
      />
      <Button large style={{ marginTop: 24 }} onClick={() => void logoutUser()}>
        Log out
      </Button>
    </div>
  )
}
