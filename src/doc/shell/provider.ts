import type { Provider } from "../../metal/app"
import { followBrowserPrinting } from "../commands/page"
import commandsProvider from "../commands/provider"
import outlineViewProvider from "../ui/provider"
import { followAppState } from "./root/render-app"

/** The window: it draws the page from the outline and the application state. */
const shellProvider: Provider = {
  name: "doc/shell",
  provide: () => [commandsProvider, outlineViewProvider],

  register() {
    followAppState()
    followBrowserPrinting()
  },
}

export default shellProvider
