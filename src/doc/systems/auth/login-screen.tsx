import { useState } from "react"
import { createRoot } from "react-dom/client"
import { ioc } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { useTheme } from "../../../org/kit/style/theme-context"
import { SUPPORT_EMAIL } from "../../../org/platform/build"
import { platformFlags } from "../../../org/platform/flags"
import { hideLoadingScreen, showLoadingScreen } from "../../../org/platform/loading-screen"
import { pageGlobals } from "../../../org/platform/page-globals"
import { otherDataStore } from "../../../org/storage/persistent-stores"
import { PACKAGED_APP_LOGGED_IN_KEY } from "../../commands/page/log-out"
import { LoginForm } from "./login-form"

export const AuthStartScreen = { SignupOrLogin: 0, Signup: 1, Login: 2 } as const
export type AuthStartScreen = (typeof AuthStartScreen)[keyof typeof AuthStartScreen]

/** The full-page log-in screen. Resolves once the user is in. */
export async function showSignupLoginScreen(): Promise<void> {
  ioc.maybe("keeper")?.track("Viewed Login & Register Screen (Packaged app)")
  ioc.maybe("org:event-bus")?.track("client.auth.signup-login-screen", {})
  await hideLoadingScreen()
  const container = document.createElement("div")
  document.body.append(container)
  const root = createRoot(container)
  await new Promise<string>(resolve => root.render(<SignupLoginScreen onSuccess={resolve} />))
  root.unmount()
  container.remove()
  await showLoadingScreen()
  if (platformFlags.packagedApp) await otherDataStore.setItem(PACKAGED_APP_LOGGED_IN_KEY, true)
}

interface Props {
  startScreen?: AuthStartScreen
  onSuccess(sid: string): void
}

export function SignupLoginScreen({ startScreen = AuthStartScreen.SignupOrLogin, onSuccess }: Props) {
  const theme = useTheme()
  const [screen, setScreen] = useState<AuthStartScreen>(startScreen)
  const isLogin = screen === AuthStartScreen.Login
  const succeed = (sid: string) => {
    onSuccess(sid)
    ioc.maybe("keeper")?.track("Auth Completed (packaged app)")
  }
  return (
    <div
      className={cssClass({
        position: "fixed",
        inset: 0,
        boxSizing: "border-box",
        // In the middle at first. It doesn't move when the form grows.
        paddingTop: "max(0px, calc(50vh - 220px))",
        overflow: "auto",
        backgroundColor: theme.background,
        color: theme.gray1,
        fontFamily: SYSTEM_FONT.fontFamily,
        fontSize: SYSTEM_FONT.uiFontSize,
      })}
    >
      <main className={cssClass({ width: 312, margin: "0 auto", padding: 24, textAlign: "center" })}>
        <img src={`${pageGlobals.MEDIA_URL}i/logo.svg`} width="76" height="76" alt="Plorin" />
        <p className={cssClass({ margin: "16px 0 32px", fontSize: 18, lineHeight: "24px", color: theme.gray3 })}>
          A simpler way to stay organized.
        </p>
        {screen === AuthStartScreen.SignupOrLogin ? (
          <div className={cssClass({ display: "flex", flexDirection: "column", gap: 12 })}>
            <Button large buttonStyle={ButtonStyle.Primary} onClick={() => setScreen(AuthStartScreen.Signup)}>
              Sign up
            </Button>
            <Button large onClick={() => setScreen(AuthStartScreen.Login)}>
              Log in
            </Button>
          </div>
        ) : (
          <>
            <LoginForm
              key={screen}
              onSuccess={succeed}
              isSignup={!isLogin}
              buttonLabel={isLogin ? "Log in" : "Sign up"}
              beacon={isLogin ? "login-screen" : "signup-screen"}
            />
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
              {isLogin ? "Don't have an account?" : "Already have an account?"}
              <Button onClick={() => setScreen(isLogin ? AuthStartScreen.Signup : AuthStartScreen.Login)}>
                {isLogin ? "Sign up" : "Log in"}
              </Button>
            </div>
          </>
        )}
        <p className={cssClass({ marginTop: 48, fontSize: SYSTEM_FONT.helpTextFontSize, color: theme.gray4 })}>
          Need help? Email us:{" "}
          <a
            className={cssClass({ color: theme.accent, textDecoration: "none" })}
            href={`mailto:${SUPPORT_EMAIL}`}
            target="_blank"
            rel="noopener"
          >
            {SUPPORT_EMAIL}
          </a>
        </p>
      </main>
    </div>
  )
}
