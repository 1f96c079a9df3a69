import { getCaretInContent, setCaretInContent } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import type { Item } from "../../classes/item"
import { nameContent, noteContent, noteToEdit, rowToEdit } from "../../screen/rows"

/** Notes the caret in an item's name or note, and gives back what puts it there again once the item has moved. */
export function keepCaret(item: Item | undefined): (moved: Item | undefined) => void {
  const content = getCurrentlyFocusedContent()
  const row = item?.projectElement
  const isName = content === nameContent(row)
  if (!content || !(isName || content === noteContent(row))) return () => {}
  const caret = getCaretInContent(content)
  return moved => {
    const row = moved && rowToEdit(moved)
    const text = row && (isName ? nameContent(row) : noteToEdit(row))
    if (text) setCaretInContent(text, caret.start, caret.end)
  }
}
