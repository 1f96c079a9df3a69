/*
 * Registers a slash command that duplicates the one item it is given, under the same parent.
 */
import type { Provider } from "../../../metal/app"
import type { Item } from "../../classes/item"
import { duplicate } from "../../commands/items"

/** The slash command that puts a copy of the item after it. */
const dupeProvider: Provider = {
  name: "doc/plugins/dupe",

  register(app) {
    app.resolver("slash.commands:reference.dupe", () => ({
      group: "Actions",
      label: "Duplicate",
      icon: "copy",
      execute: ({ items: [item] }) => duplicateInPlace(item),
    }))
  },
}

export default dupeProvider

/**
 * An item at priority 3 gets its copy at 4, directly after it. Without a parent there is no place
 * for a copy, so nothing happens.
 */
function duplicateInPlace(item: Item) {
  if (item.parent) duplicate([item.projectReference], item.parent.projectReference, item.priority + 1)
}
