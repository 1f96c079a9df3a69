import { focusItemNameEnd, focusItemNameStart } from "../../../editor/caret"
import { getNextProject, getPreviousProject, type Row } from "../../commands/rows"
import { clearItemSelection, isDragMode } from "../../commands/selection"
import { dispatchKeyBindings, globalKeyBindings } from "../../commands/shortcuts"
import { showTagDeletion } from "./tags"

const tagDeleteKeys = ["Meta", "Alt"]

/** The page-wide shortcuts, and the arrows that turn a selection of items back into a caret. */
export function installKeyHandlers(): void {
  window.addEventListener("keydown", event => {
    dispatchKeyBindings(event, globalKeyBindings)
    if (tagDeleteKeys.includes(event.key)) showTagDeletion(true)
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || isDragMode()) return
    const placeCaret = caretPlaces[event.key]
    if (!placeCaret) return
    const rows = clearItemSelection()
    if (rows.length === 0) return
    event.preventDefault()
    placeCaret(rows[0]!, rows.at(-1)!)
  })
  window.addEventListener("keyup", event => {
    if (tagDeleteKeys.includes(event.key)) showTagDeletion(false)
  })
}

const caretPlaces: Record<string, (first: Row, last: Row) => void> = {
  ArrowLeft: first => focusItemNameStart(first),
  ArrowRight: (_, last) => focusItemNameEnd(lastRowInside(last)),
  ArrowUp: first => focusItemNameStart(getPreviousProject(first)),
  ArrowDown: (_, last) => {
    const end = lastRowInside(last)
    const next = getNextProject(end)
    if (next === end) focusItemNameEnd(end)
    else focusItemNameStart(next)
  },
}

function lastRowInside(row: Row): Row {
  const next = getNextProject(row, true)
  // Without a row after the selected one, the last one of the page lies inside it.
  if (next !== row) return getPreviousProject(next)
  let last = row
  for (let below = getNextProject(last); below !== last; below = getNextProject(last)) last = below
  return last
}
