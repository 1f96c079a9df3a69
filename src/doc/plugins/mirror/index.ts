/*
 * Adds two menu entries that copy items as mirrors: one in the slash menu for a single item, one
 * in the selection menu for all selected items.
 */
import type { Provider } from "../../../metal/app"
import { copyMirrorCodeOf } from "../../commands/items"
import { copyMirrorsOfSelectedItems } from "../../commands/keys"
import { clearItemSelection } from "../../commands/selection"
import { SHORTCUT_COPY_MIRROR } from "../../commands/shortcuts"

/** Offers copying an item as a mirror. */
const mirrorProvider: Provider = {
  name: "doc/plugins/mirror",

  register(app) {
    app.resolver("slash.commands:mirror", () => ({
      group: "Actions",
      label: "Mirror",
      clarifyingText: "(Live copy)",
      icon: "diamond",
      execute: ({ items: [item] }) => copyMirrorCodeOf(item),
    }))
    app.resolver("item-selection-menu:mirror", () => ({
      label: "Mirror",
      shortcut: SHORTCUT_COPY_MIRROR,
      // Copying has to come first, since it works on the selection that the next call clears.
      onSelect() {
        copyMirrorsOfSelectedItems()
        clearItemSelection()
      },
    }))
  },
}

export default mirrorProvider
