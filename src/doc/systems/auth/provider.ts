import type { Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"
import { whenTypingPauses } from "../../../org/platform/user-acts"
import { shell } from "../../../org/ports/shell"
import { askForLogin } from "./relogin-dialog"

/** Log-in: the screen before the outline, and the dialog when a session has ended. */
const authProvider: Provider = {
  name: "doc/systems/auth",

  register() {
    shell.bind({ showSignupLoginScreen: async () => (await import("./login-screen")).showSignupLoginScreen() })
    hooks.middleware("sync:logged-out", async (value, next) => {
      await whenTypingPauses()
      await askForLogin()
      return next(value)
    })
  },
}

export default authProvider
