import type { Provider } from "../../metal/app"
import { bindClipboard } from "./clipboard"
import { bindEditingView } from "./editing-view"
import { registerCreationPosition } from "./items/create-item"
import { itemFromKeyboardEvent } from "./keys"
import { registerJoinByDelete } from "./keys/content/merge"
import { registerPageKeys } from "./keys/page/table"

/** The built-in keys and commands. It stands early in the list, so its steps run before those of plug-ins. */
const commandsProvider: Provider = {
  name: "doc/commands",

  register(app) {
    app.resolver("editor:item-from-keyboard-event", () => itemFromKeyboardEvent)
    bindEditingView()
    bindClipboard()
    registerCreationPosition()
    registerJoinByDelete()
    registerPageKeys()
  },
}

export default commandsProvider
