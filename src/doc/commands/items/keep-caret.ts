import { getCaretInContent, setCaretInContent } from "../../../editor/caret"
import type { Reference } from "../../classes/reference"
import { getCurrentlyFocusedContent } from "../content/focused-content"
import { nameContent, type Row, rowToEdit } from "../rows"

/** Notes the caret in a row's name, and gives back what puts it there again once the row has moved. */
export function keepCaret(row: Row | undefined): (moved: Reference | undefined) => void {
  const content = getCurrentlyFocusedContent()
  if (!content || content !== nameContent(row)) return () => {}
  const caret = getCaretInContent(content)
  return moved => {
    const item = moved?.getItem()
    const name = item && nameContent(rowToEdit(item))
    if (name) setCaretInContent(name, caret.start, caret.end)
  }
}
