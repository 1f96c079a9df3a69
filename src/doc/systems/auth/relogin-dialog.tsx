import { reaction } from "mobx"
import { ioc } from "../../../metal/registries"
import { Button } from "../../../org/kit/controls/button"
import { cssClass } from "../../../org/kit/style/css-class"
import { view } from "../../../org/ports/view"
import { getAppState } from "../../../org/state/store"
import { LoginForm } from "./login-form"

/** The session has ended while the page was open. Resolves when the user is in again, or the dialog is gone. */
export function askForLogin(): Promise<void> {
  const dialogs = ioc("dialogs")
  return new Promise(resolve => {
    const content = <ReloginDialog onSuccess={() => dialogs.hide()} />
    dialogs.show(content, { roadblock: true, boxStyles: { width: 384 } })
    // A change of the page or another dialog takes this one away. Sync must go on then, and asks again.
    const stop = reaction(
      () => dialogs.current?.content === content,
      isShown => {
        if (isShown) return
        stop()
        resolve()
      },
    )
  })
}

function ReloginDialog({ onSuccess }: { onSuccess(): void }) {
  return (
    <div className={cssClass({ width: 312, textAlign: "center" })}>
      <h1 className={cssClass({ margin: "0 0 8px", fontSize: 20 })}>Please Log in</h1>
      <p className={cssClass({ margin: "0 0 24px", fontSize: 14, lineHeight: "20px" })}>
        Your current login has expired
      </p>
      <LoginForm
        email={getAppState().user.email}
        allowSignup={false}
        buttonLabel="Continue"
        beacon="login-required"
        onSuccess={onSuccess}
      />
      <Button style={{ marginTop: 16 }} onClick={() => void view.logoutUser()}>
        Log out
      </Button>
    </div>
  )
}
