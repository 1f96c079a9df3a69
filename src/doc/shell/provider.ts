import type { Provider } from "../../metal/app"
import { bindEditingView } from "../commands/editing-view"
import { itemFromKeyboardEvent } from "../commands/keys"
import { followBrowserPrinting } from "../commands/page"
import authProvider from "../systems/auth/provider"
import outlineViewProvider from "../ui/provider"
import { followAppState } from "./root/render-app"

/** The window: it draws the page from the outline and the application state. */
const shellProvider: Provider = {
  name: "doc/shell",
  provide: () => [outlineViewProvider, authProvider],

  register(app) {
    app.resolver("editor:item-from-keyboard-event", () => itemFromKeyboardEvent)
    bindEditingView()
    followAppState()
    followBrowserPrinting()
  },
}

export default shellProvider
