import { editNote } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { rowOf } from "../../screen/rows"

/** The slash command that takes the caret into the item's note. */
const noteProvider: Provider = {
  name: "doc/plugins/note",

  register(app) {
    app.resolver("slash.commands:add-note", () => ({
      group: "Actions",
      label: "Add note",
      icon: "pencil",
      execute({ items: [item] }) {
        const row = rowOf(item)
        if (row) editNote(row)
      },
    }))
  },
}

export default noteProvider
