import { getCaretInContent, setCaretInContent } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import type { Item } from "../../classes/item"
import { nameContent, rowToEdit } from "../../screen/rows"

/** Notes the caret in an item's name, and gives back what puts it there again once the item has moved. */
export function keepCaret(item: Item | undefined): (moved: Item | undefined) => void {
  const content = getCurrentlyFocusedContent()
  if (!content || content !== nameContent(item?.projectElement)) return () => {}
  const caret = getCaretInContent(content)
  return moved => {
    const name = moved && nameContent(rowToEdit(moved))
    if (name) setCaretInContent(name, caret.start, caret.end)
  }
}
