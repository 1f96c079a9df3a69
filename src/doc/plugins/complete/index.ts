/*
 * Registers both menu entries by key and leaves the work to the completion commands: the slash
 * entry hands over the items it was called with, the selection entry names its command directly.
 */
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { completeItemSelectedProjects, toggleComplete } from "../../commands/completion"
import { SHORTCUT_COMPLETE } from "../../commands/shortcuts"

/** Offers completing in the slash menu and beside a selection. */
const completeProvider: Provider = {
  name: "doc/plugins/complete",

  register(app) {
    app.resolver("slash.commands:complete", () => ({
      group: "Actions",
      label: "Complete",
      icon: "check",
      execute: ({ items }) => void toggleComplete(items),
    }))
    app.resolver("item-selection-menu:complete", () => ({
      label: "Complete",
      shortcut: SHORTCUT_COMPLETE,
      // A function, so that the read-only state is read when asked for and not fixed at
      // registration.
      hidden: () => ioc("item-selection:ui:state").isReadOnly,
      onSelect: completeItemSelectedProjects,
    }))
  },
}

export default completeProvider
