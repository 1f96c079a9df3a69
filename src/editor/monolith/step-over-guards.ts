import { GUARD } from "../caret"
import { Symbols, type TextSymbol } from "../nodes"
import { leaveObject } from "./keep-caret-out"

const sides: Record<string, "prev" | "next"> = {
  ArrowLeft: "prev",
  Backspace: "prev",
  ArrowRight: "next",
  Delete: "next",
}

/**
 * Guards can't be seen, so a key that moves or deletes by one character begins behind them. Otherwise its press would
 * seem lost, and an object at the text's start could never be deleted: the guard comes back with every edit.
 */
export function stepOverGuards({ key, shiftKey, isComposing }: KeyboardEvent): void {
  const side = sides[key]
  const selection = window.getSelection()
  if (isComposing || !selection?.focusNode) return

  // A redraw may have left the caret in an object's own guard, and a quick key comes before `keepCaretOut` does.
  const entered = selection.isCollapsed && selection.focusNode.parentElement?.closest("[data-monolith]")
  if (entered) leaveObject(entered, selection)

  const selects = shiftKey && key.startsWith("Arrow")
  if (!side || (!selects && !selection.isCollapsed)) return
  const place = document.createRange()
  place.setStart(selection.focusNode, selection.focusOffset)
  let guard: TextSymbol | undefined = Symbols.around({ range: place })?.[side]
  while (guard?.is(GUARD) && !guard.node.parentElement?.closest("[data-monolith]")) {
    const offset = side === "next" ? guard.s + 1 : guard.s
    if (selects) selection.extend(guard.node, offset)
    else selection.collapse(guard.node, offset)
    guard = guard[side]
  }
}
