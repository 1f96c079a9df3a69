import type { Provider } from "../../../metal/app"
import { renderWatchers } from "../../../org/state/render-watchers"
import { deselectWhatLeft } from "./change-selection"
import { itemSelection } from "./selection-store"

/** Shows menus what is selected, and ends the selection of items that leave the page. */
const itemSelectionProvider: Provider = {
  name: "doc/commands/selection",

  register(app) {
    app.resolver("item-selection:ui:state", () => itemSelection.uiState)
    // The page is also drawn in the midst of a command, which may have taken items away to put them elsewhere.
    renderWatchers.push(() => queueMicrotask(deselectWhatLeft))
  },
}

export default itemSelectionProvider
