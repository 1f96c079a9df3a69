import type { Provider } from "../../../metal/app"
import { itemSelection } from "./selection-store"

/** Shows menus what is selected. */
const itemSelectionProvider: Provider = {
  name: "doc/commands/selection",

  register(app) {
    app.resolver("item-selection:ui:state", () => itemSelection.uiState)
  },
}

export default itemSelectionProvider
