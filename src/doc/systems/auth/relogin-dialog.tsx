import { when } from "mobx"
import { useState } from "react"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { Button } from "../../../org/kit/controls/button"
import { createStepSequence, type StepProps } from "../../../org/kit/controls/step-sequence"
import { DialogParagraph, DialogTitle, WHOLE_TITLE } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { listen } from "../../../org/platform/listen"
import { isLinkPage, pageGlobals } from "../../../org/platform/page-globals"
import { getAppState } from "../../../org/state/store"
import { fetchUserData } from "../../../org/user/fetch-user-data"
import { isSameAccount, whereaboutsOf } from "../../../org/user/is-account-lost"
import { exportWhole } from "../../commands/export"
import { downloadExport } from "../../commands/export/export-file"
import { clearUserStorage, logoutUser } from "../../commands/page/log-out"
import { reloadPageFromServer } from "../../commands/page/reload"
import { holdUploads } from "../../files/file-uploader"
import { getMainProjectTree } from "../../lookups/open-trees"
import { holdPushAndPoll } from "../../sync/driver"
import { LoginForm } from "./login-form"
import { useMfaDemand } from "./mfa-demand"
import { AuthenticatorCodeStep, RecoveryCodeStep } from "./mfa-steps"
import { moveOutline, sharedLists } from "./move-outline"
import { noteLogin } from "./note-login"

const ReloginSteps = createStepSequence([ExpiredLoginStep, AuthenticatorCodeStep, RecoveryCodeStep])
const NewAccountSteps = createStepSequence([NewAccountStep, AuthenticatorCodeStep, RecoveryCodeStep])

/** The session has ended while the page was open. Resolves when the user is in again, or the dialog is gone. */
export async function askForLogin(): Promise<void> {
  ioc.maybe("org:event-bus")?.track("client.auth.login-popup.show", {})
  // The page of a link shows somebody else's list.
  const whereabouts = !isLinkPage() && (await whereaboutsOf(getAppState().user).catch(reportLog))
  const isLost = whereabouts === "lost"
  const dialogs = ioc("dialogs")
  const isShown = (): boolean => dialogs.current?.content === content
  const close = () => isShown() && dialogs.hide()
  const content = isLost ? (
    <NewAccountSteps onSuccess={() => void takeAlong(isShown, close)} />
  ) : whereabouts === "deleted" ? (
    <DeletedAccount />
  ) : (
    <ReloginSteps onSuccess={close} />
  )
  // The new account has no place for the files yet.
  const resumeUploads = isLost ? holdUploads() : undefined
  dialogs.show(content, { roadblock: true, boxStyles: { width: 384 } })
  const stopListening = listen(window, { focus: async () => (await isInAgain()) && close() })
  // A change of the page or another dialog takes this one away. Sync must go on then, and asks again.
  await when(() => !isShown())
  stopListening()
  resumeUploads?.()
}

/** The user may have logged in again in another tab. */
async function isInAgain(): Promise<boolean> {
  const data = await fetchUserData().catch(reportLog)
  return Boolean(data?.user && isSameAccount(data.user, getAppState().user))
}

/** Until the new account has the outline, all of it stays here: whatever comes between, the user is asked again. */
async function takeAlong(isShown: () => boolean, close: () => void) {
  const resume = holdPushAndPoll()
  try {
    await moveOutline(isShown)
    // A second tab doesn't know what the first one has stored there. That goes to the new account by itself.
    if (pageGlobals.FULL_OFFLINE_ENABLED) await clearUserStorage()
    await reloadPageFromServer()
  } catch (error) {
    reportLog(error)
    ioc("messages").failure("Your outline isn’t in your new account yet. Please try again.")
    close()
    resume()
  }
}

/** Answers what to do once the address and the password are right. */
function useLoginSteps<S>({ next, onSequenceSuccess }: StepProps<S>) {
  const goOn = (step: () => void, sid: string) => {
    noteLogin(sid).catch(reportLog)
    step()
  }
  useMfaDemand(({ sid }) => goOn(next, sid))
  return (sid: string) => goOn(onSequenceSuccess, sid)
}

function ExpiredLoginStep<S>(props: StepProps<S>) {
  const onSuccess = useLoginSteps(props)
  return (
    <div className={cssClass({ textAlign: "center" })}>
      <DialogTitle style={{ margin: 0 }}>Please Log in</DialogTitle>
      <DialogParagraph style={{ margin: "4px 0 24px" }}>Your current login has expired</DialogParagraph>
      <LoginForm
        email={getAppState().user.email}
        allowSignup={false}
        buttonLabel="Continue"
        beacon="login-required"
        onSuccess={onSuccess}
      />
      <Button large style={{ marginTop: 24 }} onClick={() => void logoutUser({ hasEnded: true })}>
        Log out
      </Button>
    </div>
  )
}

function NewAccountStep<S>(props: StepProps<S>) {
  const goOn = useLoginSteps(props)
  const [isMoving, setMoving] = useState(false)
  const onSuccess = (sid: string) => {
    setMoving(true)
    goOn(sid)
  }
  const { email } = getAppState().user
  return (
    <div className={cssClass({ textAlign: "center" })}>
      <DialogTitle style={{ ...WHOLE_TITLE, margin: 0 }}>This device holds the last copy</DialogTitle>
      <DialogParagraph style={{ margin: "4px 0 24px" }}>
        {isMoving ? (
          "Your outline goes to your new account. Please keep Plorin open until it is there."
        ) : (
          <>
            Plorin’s service no longer has the outline of <b>{email}</b>. Sign up again with this address, and all that
            stands here goes to your new account.
            {sharedLists().length > 0 &&
              " Your lists will no longer be shared: an item at the end tells with whom they were."}
          </>
        )}
      </DialogParagraph>
      <LoginForm
        email={email}
        isEmailFixed
        isSignup
        buttonLabel="Sign up and keep it"
        beacon="login-required"
        onSuccess={onSuccess}
      />
      {!isMoving && <WaysOut />}
    </div>
  )
}

/** Its user has deleted it, here or elsewhere. */
function DeletedAccount() {
  return (
    <div className={cssClass({ textAlign: "center" })}>
      <DialogTitle style={{ ...WHOLE_TITLE, margin: 0 }}>Your account is deleted</DialogTitle>
      <DialogParagraph style={{ margin: "4px 0 0" }}>
        Log out to remove its outline from this device, too.
      </DialogParagraph>
      <WaysOut />
    </div>
  )
}

function WaysOut() {
  return (
    <div className={cssClass({ display: "flex", justifyContent: "center", gap: 8, marginTop: 24 })}>
      <Button large onClick={saveAsFile}>
        Save as a file
      </Button>
      <Button large onClick={() => void logoutUser()}>
        Log out
      </Button>
    </div>
  )
}

/** Pasted into an outline, the text of the file comes back as items. */
function saveAsFile() {
  const { children } = getMainProjectTree().rootProject
  const opml = exportWhole(
    children.map(item => item.projectReference),
    true,
  )
  downloadExport(opml, { contentType: "text/xml", extension: "opml" })
}
