import type { FunctionComponent } from "react"
import type { Provider } from "../../metal/app"
import { DialogContainer } from "./dialog-container"
import { DialogStore } from "./dialog-store"

declare module "../../metal/keys" {
  interface Services {
    "dialogs:container": FunctionComponent
  }
}

/** One modal dialog at a time, for all features. It closes when the user goes to another place. */
const dialogsProvider: Provider = {
  name: "org/dialogs",

  register(app) {
    app.resolver("dialogs", () => new DialogStore())
    app.resolver("dialogs:container", () => DialogContainer)
    app.maybe("location:change:before")?.add(() => app.resolve("dialogs").hide())
  },
}

export default dialogsProvider
