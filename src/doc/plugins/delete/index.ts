/*
 * Registers two ways to delete: a slash command for the single item it is given, and a selection
 * menu entry for the selected items, hidden in a read-only tree.
 */
import { Editor } from "../../../editor/core"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { deleteItemSelectedProjects, deleteProjectsWithWarning } from "../../commands/items"
import { SHORTCUT_DELETE } from "../../commands/shortcuts"

/** Offers deleting in the slash menu and beside a selection. */
const deleteProvider: Provider = {
  name: "doc/plugins/delete",

  register(app) {
    app.resolver("slash.commands:delete", () => ({
      group: "Actions",
      // A getter, so the label is worked out at each reading and follows the focus. Without a
      // focused editor it is "Delete".
      get label() {
        return Editor.focusedInstance?.item?.isEmbedded() ? "Remove" : "Delete"
      },
      icon: "trash-alt",
      // An item that may not be deleted is passed over silently.
      execute: ({ items: [item] }) => void (item.isDeletable() && deleteProjectsWithWarning([item])),
    }))
    app.resolver("item-selection-menu:delete", () => ({
      label: "Delete",
      shortcut: SHORTCUT_DELETE,
      hidden: () => ioc("item-selection:ui:state").isInReadOnlyTree,
      onSelect: () => void deleteItemSelectedProjects(),
    }))
  },
}

export default deleteProvider
