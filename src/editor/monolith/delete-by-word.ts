import type { Editor } from "../core/editor"

/**
 * For Firefox an inline object is a blank: Ctrl+Backspace behind a date would delete the word before it, too. When the
 * date is selected, it goes alone.
 */
export function endWordAtObject({ editor, event }: { editor: Editor; event: InputEvent }): void {
  const [target] = event.inputType.startsWith("deleteWord") ? event.getTargetRanges() : []
  const selection = window.getSelection()
  if (!target || !selection?.isCollapsed) return
  const range = document.createRange()
  range.setStart(target.startContainer, target.startOffset)
  range.setEnd(target.endContainer, target.endOffset)
  const objects = [...editor.root.querySelectorAll("[data-monolith]")].filter(object => range.intersectsNode(object))
  if (!objects.length) return
  if (event.inputType === "deleteWordBackward") range.setStartBefore(objects.at(-1)!)
  else range.setEndAfter(objects[0]!)
  selection.removeAllRanges()
  selection.addRange(range)
}
