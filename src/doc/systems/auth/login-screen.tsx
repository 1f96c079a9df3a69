/*
 * Shows the start screen of the packaged app and carries a log-in through to the end. The exported
 * function mounts the screen in its own React root, waits for a session id, takes the screen away
 * and then records the log-in. The screen itself moves between a choice of two buttons and a form
 * for signing up or logging in. The address typed last is kept in a ref, so that it can be handed
 * to the next form. The second-factor dialog stands beside the form and is removed along with it.
 */
import { useRef, useState } from "react"
import { createRoot } from "react-dom/client"
import { ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { hideLoadingScreen, showLoadingScreen } from "../../../org/platform/loading-screen"
import { pageGlobals } from "../../../org/platform/page-globals"
import { otherDataStore } from "../../../org/storage/persistent-stores"
import { isValidEmail } from "../../../org/util/is-valid-email"
import { PACKAGED_APP_LOGGED_IN_KEY } from "../../commands/page/log-out"
import { LoginForm } from "./login-form"
import { MfaDialog } from "./mfa-dialog"
import { noteLogin } from "./note-login"
import { TextLink } from "./text-link"

/**
 * The value and the type share a name, so callers import both at once. `SignupOrLogin` is 0 and
 * thus falsy: compare with the constant instead of testing for truth.
 */
export const AuthStartScreen = { SignupOrLogin: 0, Signup: 1, Login: 2 } as const
export type AuthStartScreen = (typeof AuthStartScreen)[keyof typeof AuthStartScreen]

/** The full-page log-in screen. Resolves once the user is in. */
export async function showSignupLoginScreen(): Promise<void> {
  // Tracking is optional: where no such service is registered, `maybe` gives nothing and the call
  // is skipped.
  ioc.maybe("keeper")?.track("Viewed Login & Register Screen (Packaged app)")
  ioc.maybe("org:event-bus")?.track("client.auth.signup-login-screen", {})
  await hideLoadingScreen()
  const container = document.createElement("div")
  document.body.append(container)
  const root = createRoot(container)
  // The first success settles this promise, and later calls have no effect. Nothing rejects it, so
  // a refused log-in just leaves the screen waiting.
  const sid = await new Promise<string>(resolve => root.render(<SignupLoginScreen onSuccess={resolve} />))
  // React must let go of its tree before the container leaves the page. The loading screen then
  // covers the page during the remaining steps.
  root.unmount()
  container.remove()
  await showLoadingScreen()
  // If a full disk can't take this, the next start asks for a log-in again, but this one goes on.
  if (platformFlags.packagedApp) await otherDataStore.setItem(PACKAGED_APP_LOGGED_IN_KEY, true).catch(reportLog)
  // Unlike the write above, a failure here reaches the caller.
  await noteLogin(sid)
}

interface Props {
  startScreen?: AuthStartScreen
  onSuccess(sid: string): void
}

export function SignupLoginScreen({ startScreen = AuthStartScreen.SignupOrLogin, onSuccess }: Props) {
  const theme = useTheme()
  const { mobileLayout } = platformFlags
  // Kept in one state, so that the new form mounts with the address meant for it.
  const [{ face, email }, setFace] = useState({ face: startScreen, email: "" })
  // A ref, because typing needs no new render of the screen. It is read when the user switches.
  const typedEmail = useRef("")
  const hasForm = face !== AuthStartScreen.SignupOrLogin
  // `forms` has no entry for the opening choice. The sign-up entry stands in there, and its texts
  // stay unseen until a form is shown.
  const { label, beacon, question, other } = forms[hasForm ? face : AuthStartScreen.Signup]

  // Switching between signing up and logging in keeps the typed address.
  const show = (face: AuthStartScreen) =>
    setFace({ face, email: isValidEmail(typedEmail.current) ? typedEmail.current : "" })
  // Serves as props for a button in the wide layout and for a text link in the mobile one. The
  // label is that of the other form: while signing up, it reads "Log in". `keepFocus` matters
  // since leaving the address field could unfold a row and move the control before the click
  // lands.
  const switching = { onMouseDown: keepFocus, onClick: () => show(other), children: forms[other].label }
  // When `onSuccess` is the promise's `resolve`, the code that awaits it goes on only after this
  // function has returned, so the tracking call still comes before the unmounting.
  const succeed = (sid: string) => {
    onSuccess(sid)
    ioc.maybe("keeper")?.track("Auth Completed (packaged app)")
  }

  // The form's `key` is the face, so switching builds a new form with fresh state, and the address
  // must be passed in again. The two opening buttons stay mounted beside the form, emptied of text
  // and out of the layout, for the reason given at `leaving`.
  return (
    <div
      className={cssClass({
        position: "fixed",
        inset: 0,
        overflow: "auto",
        backgroundColor: theme.background,
        color: theme.gray1,
        fontFamily: SYSTEM_FONT.fontFamily,
        fontSize: SYSTEM_FONT.uiFontSize,
      })}
    >
      <main
        className={cssClass({
          width: 312,
          maxWidth: "calc(100% - 32px)",
          margin: "0 auto",
          // In the middle, by a fixed measure: the field being typed in doesn't move when the form grows.
          padding: `${mobileLayout ? "10vh" : "max(16px, 50vh - 210px)"} 0 16px`,
          textAlign: "center",
        })}
      >
        <img src={`${pageGlobals.MEDIA_URL}i/logo.svg`} width="76" height="76" alt="Plorin" draggable={false} />
        <p className={cssClass({ margin: "16px 0 32px", fontSize: 18, lineHeight: "24px", color: theme.gray3 })}>
          A simpler way to stay organized.
        </p>
        {hasForm && (
          <LoginForm
            key={face}
            email={email}
            isSignup={face === AuthStartScreen.Signup}
            buttonLabel={label}
            beacon={beacon}
            onSuccess={succeed}
            onEmailChange={text => {
              typedEmail.current = text
            }}
          />
        )}
        <div className={cssClass({ display: "flex", flexDirection: "column", gap: 12, ...(hasForm && leaving) })}>
          <Button large buttonStyle={ButtonStyle.Primary} onClick={() => show(AuthStartScreen.Signup)}>
            {!hasForm && "Sign up"}
          </Button>
          <Button large onClick={() => show(AuthStartScreen.Login)}>
            {!hasForm && "Log in"}
          </Button>
        </div>
        {hasForm && !mobileLayout && (
          <div
            className={cssClass({
              display: "flex",
              alignItems: "center",
              justifyContent: "space-between",
              marginTop: 32,
              paddingTop: 16,
              borderTop: `1px solid ${theme.gray6}`,
              color: theme.gray3,
            })}
          >
            {question}
            <Button {...switching} />
          </div>
        )}
        <footer className={cssClass({ marginTop: 48, fontSize: SYSTEM_FONT.helpTextFontSize, color: theme.gray4 })}>
          {hasForm && mobileLayout && (
            <p className={cssClass({ marginBottom: 16 })}>
              {question} <TextLink {...switching} />
            </p>
          )}
          {pageGlobals.SUPPORT_EMAIL && (
            <>
              Need help? Email us:{" "}
              <TextLink href={`mailto:${pageGlobals.SUPPORT_EMAIL}`} target="_blank" rel="noopener">
                {pageGlobals.SUPPORT_EMAIL}
              </TextLink>
            </>
          )}
        </footer>
      </main>
      <MfaDialog />
    </div>
  )
}

/** If a pressed button went at once, screen readers in Firefox wouldn't hear that the field has the focus next. */
const leaving = {
  position: "absolute",
  opacity: 0,
  pointerEvents: "none",
  visibility: "hidden",
  transition: "visibility 0s 1s",
}

/**
 * The entries name each other in `other`, so switching twice leads back. A further face with a
 * form needs its own entry here.
 */
const forms = {
  [AuthStartScreen.Signup]: {
    label: "Sign up",
    beacon: "signup-screen",
    question: "Already have an account?",
    other: AuthStartScreen.Login,
  },
  [AuthStartScreen.Login]: {
    label: "Log in",
    beacon: "login-screen",
    question: "Don't have an account?",
    other: AuthStartScreen.Signup,
  },
}
