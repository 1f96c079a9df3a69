import type { Editor } from "../../../../editor/core/editor"
import { Responders } from "../../../../editor/signals"
import { getNextTreePositionToCreate } from "../../../commands/items"
import { contentKeyBindings } from "../../../commands/keys"
import { getSelectedProjectElements, isDragSelecting } from "../../../commands/selection"
import { dispatchKeyBindings, shortcutFromEvent } from "../../../commands/shortcuts"
import { getProject } from "../../../screen/rows"

const RETURN = 13
// Arrows, Home, End, Shift and Tab.
const harmless = new Set([37, 38, 39, 40, 36, 35, 16, 9])

/** What a key does in a name or note, unless a feature takes it. */
export function handleKeyDown(editor: Editor, event: KeyboardEvent): void {
  const shortcut = shortcutFromEvent(event)
  if (Responders.send({ signal: "KeyDown", editor, shortcut })) {
    event.preventDefault()
    event.stopPropagation()
    return
  }
  const row = getProject(editor.root)
  if (row?.classList.contains("highlighted")) row.classList.remove("highlighted")
  if (isDragSelecting() && getSelectedProjectElements().length) event.preventDefault()
  if (isRefused(editor, event)) {
    event.preventDefault()
    return
  }
  dispatchKeyBindings(event, contentKeyBindings)
}

/** In a read-only item letters do nothing, while the caret still walks and keys with a modifier still copy. */
function isRefused({ item, focused }: Editor, event: KeyboardEvent): boolean {
  // On its way here the key may have brought the caret into another text, and its letter belongs there.
  if (!focused) return false
  // Whether an item is read-only may depend on all its ancestors.
  if (event.ctrlKey || event.altKey || event.metaKey || harmless.has(event.keyCode) || !item?.isReadOnly()) return false
  return event.keyCode !== RETURN || !item.parent || getNextTreePositionToCreate(item)[0].childrenAreInReadOnlyTree
}
