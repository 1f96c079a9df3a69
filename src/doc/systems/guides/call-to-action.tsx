import type { Provider } from "../../../metal/app"
import { ioc, uiDecorators } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { pageGlobals } from "../../../org/platform/page-globals"
import { view } from "../../../org/ports/view"
import { anyProjectTreeHasUnsavedData } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { scheduleImmediatePushAndPoll } from "../../sync/driver"
import { invalidateInitializationData } from "../../sync/offline-snapshot"
import { AuthStartScreen, SignupLoginScreen } from "../auth/login-screen"
import { preventOnboarding } from "./first-guide"
import { sleep } from "./outline-actions"

/** A page that runs a guide without an account invites its visitor to open one. */
export const guideModeCallToAction: Provider = {
  name: "doc/guides/call-to-action",

  register() {
    if (!pageGlobals.IS_GUIDE_MODE) return
    const look = { buttonStyle: ButtonStyle.Primary, style: { marginRight: 16, whiteSpace: "nowrap" } } as const
    uiDecorators.decorate("header:cta", () =>
      // On the notepad, leaving for the sign-up page would lose what the visitor wrote.
      pageGlobals.GUIDE_ID === "online_notepad" ? (
        <Button {...look} large onClick={showSignUp}>
          Save your notes
        </Button>
      ) : (
        <Button {...look} href="/signup/">
          Create Account
        </Button>
      ),
    )
  },
}

function showSignUp() {
  // The screen fills the window. By `contain`, it takes the dialog's box for that.
  ioc("dialogs").show(<SignupLoginScreen startScreen={AuthStartScreen.Signup} onSuccess={saveNotes} />, {
    boxStyles: { contain: "paint", height: "80vh" },
  })
}

async function saveNotes() {
  pageGlobals.IS_GUIDE_MODE = false
  pageGlobals.DEMO_MODE = false
  view.saveEditingContent()
  scheduleImmediatePushAndPoll()
  // Only this page has the notes until the service has taken them. With its answer comes what an account held before,
  // and that finds no place among the notes: the next page shows both.
  do await sleep(1000)
  while (anyProjectTreeHasUnsavedData() && !getMainProjectTree().needsFreshCopy)
  // The stored outline may be that of somebody who used this browser before.
  await invalidateInitializationData()
  preventOnboarding()
  window.top!.location.href = "/"
}
