import { hooks } from "../../../metal/registries"
import { guides } from "../../../org/ports/guides"
import type { Item } from "../../classes/item"
import { changeOutline } from "../../undo/change-outline"
import { placeIn, putCaret } from "../caret"
import { groupSiblings } from "./group-siblings"
import { isValidMove, type MoveInfo, moveItems, openToTake, sayImmovable } from "./move-items"
import { findTitles, isTitle } from "./title"

declare module "../../../metal/keys" {
  interface HookValues {
    /** Runs around the whole command, so that a step can tell its moves from others. */
    "move:indent-outdent": Record<string, never>
  }
  interface HookAnswers {
    "move:indent-outdent": boolean
  }
}

/** Under the item above, after all its children. */
export function getMoveInfoForIndent(item: Item, titleTest = isTitle): MoveInfo | undefined {
  const newParent = titleTest(item) ? null : item.getPreviousPotentiallyVisibleSibling()
  if (!newParent || !isValidMove(item, newParent)) return undefined
  return { newParent, newPriority: newParent.children.length }
}

/** Right after the parent, whose later children stay where they are. */
export function getMoveInfoForOutdent(item: Item, titleTest = isTitle): MoveInfo | undefined {
  const { parent } = item
  if (!parent?.parent || titleTest(item) || titleTest(parent) || !isValidMove(item, parent.parent)) return undefined
  return { newParent: parent.parent, newPriority: parent.priority + 1 }
}

/** Moves items one level in or out. True when every one of them moved. */
export function indentOrOutdent(items: Item[], direction: "indent" | "outdent", keepCaretOff = false): boolean {
  return hooks("move:indent-outdent", {}, () => moveByOneLevel(items, direction, keepCaretOff))
}

function moveByOneLevel(items: Item[], direction: "indent" | "outdent", keepCaretOff: boolean): boolean {
  const moveInfo = direction === "indent" ? getMoveInfoForIndent : getMoveInfoForOutdent
  const place = keepCaretOff ? undefined : placeIn(items[0])
  const titleTest = items.length > 1 ? findTitles() : isTitle
  // From the last group on, so that no move changes the places of those that still wait.
  const groups = groupSiblings(items).reverse()
  const findMove = (group: Item[]) => {
    const info = moveInfo(group[0]!, titleTest)
    const movable = info ? group.filter(item => isValidMove(item, info.newParent)) : []
    return info && movable.length ? { info, movable } : undefined
  }
  // Else the typed text would be saved, as a step of undo, by a key that does nothing.
  if (!groups.some(findMove)) {
    const [first] = items
    const above = direction === "indent" && first && !titleTest(first) && first.getPreviousPotentiallyVisibleSibling()
    // Whoever types on without looking would think that he writes in a friend's list.
    if (above) sayImmovable(above)
    return false
  }
  let count = 0
  changeOutline(() => {
    for (const group of groups) {
      // Only now: where a list and its mirror are both on the page, the moves before have changed this place, too.
      const move = findMove(group)
      if (!move) continue
      const { info, movable } = move
      if (direction === "indent" && !info.newParent.isExpanded) openToTake(info.newParent)
      const [moved] = moveItems(movable, info)
      if (moved) putCaret(place, moved)
      count += movable.length
    }
  })
  const complete = count === items.length
  if (complete) guides.fireTrackerEvent(direction)
  return complete
}
