/*
 * Adds one entry to the type picker and one to the slash commands, both with the key "bullets",
 * which the slash command sets on the first of its items.
 */
import type { Provider } from "../../../metal/app"
import { setTypeAtCaret } from "../../commands/items"

/** Offers the way back to a plain item. */
const bulletProvider: Provider = {
  name: "doc/plugins/bullet",

  register(app) {
    app.resolver("item-type-picker:bullet", () => ({ label: "Bullets", icon: "list-ul", layoutModeKey: "bullets" }))
    app.resolver("slash.commands:bullet", () => ({
      group: "Type",
      label: "Bullets",
      icon: "list-ul",
      execute: ({ items: [item] }) => setTypeAtCaret(item, "bullets"),
    }))
  },
}

export default bulletProvider
