/*
 * Adds an entry to the slash menu's actions through the resolver, and leaves the copying to a
 * shared command.
 */
import type { Provider } from "../../../metal/app"
import { copyInternalLinkOf } from "../../commands/items"

/** The slash command that copies the item's address. */
const linkProvider: Provider = {
  name: "doc/plugins/link",

  register(app) {
    app.resolver("slash.commands:copy-link", () => ({
      group: "Actions",
      label: "Copy internal link",
      icon: "link",
      // Only the first item is used.
      execute: ({ items: [item] }) => copyInternalLinkOf(item),
    }))
  },
}

export default linkProvider
