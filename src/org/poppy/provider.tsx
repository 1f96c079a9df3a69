/*
 * Registers the popup store and its container under their service names, and declares the types
 * that go with those names.
 */
import type { FunctionComponent } from "react"
import type { Provider } from "../../metal/app"
import { PopupContainer } from "./popup-container"
import { PopupStore } from "./popup-store"

declare module "../../metal/keys" {
  interface Services {
    popups: PopupStore
    "poppy:container": FunctionComponent
  }
}

/** One popup at a time, anchored to something on the page. */
const poppyProvider: Provider = {
  name: "org/poppy",

  register(app) {
    app.resolver("popups", () => new PopupStore())
    app.resolver("poppy:container", () => PopupContainer)
  },

  boot(app) {
    // The result is dropped; the call only has the store resolved at boot.
    app.resolve("popups")
  },
}

export default poppyProvider
