import { GUARD } from "../caret"
import { type Caret, placer } from "../core/caret"
import { Monolith } from "./monolith"

/** Wherever a click, a key or a drag puts the selection's moving end: it never stays inside an inline object. */
export function keepCaretOut(caret: Caret): void {
  const { focus, anchor } = caret.edge
  const entered = Monolith.from(focus)
  const selection = window.getSelection()
  if (!entered || !selection) return
  if (selection.isCollapsed) {
    leaveObject(entered.node, selection)
    return
  }
  // A double click begins and ends inside the object, so both ends may have to move.
  const range = selection.getRangeAt(0).cloneRange()
  const begun = Monolith.from(anchor)
  const isBackward = caret.reversed
  const [first, last] = isBackward ? [entered, begun] : [begun, entered]
  if (first) range.setStartBefore(first.node)
  if (last) range.setEndAfter(last.node)
  const { startContainer, startOffset, endContainer, endOffset } = range
  if (isBackward) selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset)
  else selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
}

/** A click to the left of an object that begins a text lands before its first letter; all others mean its end. */
export function leaveObject(object: Element, { focusNode, focusOffset }: Selection): void {
  const passed = document.createRange()
  passed.setStart(object, 0)
  passed.setEnd(focusNode!, focusOffset)
  placer[String(passed).replaceAll(GUARD, "") ? "after" : "before"](object)
}
