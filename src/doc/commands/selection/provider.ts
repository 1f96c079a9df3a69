import type { Provider } from "../../../metal/app"
import { hooks } from "../../../metal/registries"
import { renderWatchers } from "../../../org/state/render-watchers"
import { deselectWhatLeft, selectEntries } from "./change-selection"
import { itemSelection } from "./selection-store"

/** Shows menus what is selected, and ends the selection of items that leave the page. */
const itemSelectionProvider: Provider = {
  name: "doc/commands/selection",

  register(app) {
    app.resolver("item-selection:ui:state", () => itemSelection.uiState)
    // The page is also drawn in the midst of a command, which may have taken items away to put them elsewhere.
    renderWatchers.push(() => queueMicrotask(deselectWhatLeft))
    // Once a search is over, keys on a row that only led to its results would take the whole list.
    hooks.before("location:change:before", selectEntries)
  },
}

export default itemSelectionProvider
