/*
 * Moves items to a target made of a new parent and a priority among its children. Moves by
 * reference and steps up or down both end in `moveItems`, which also tells the selection where
 * each item went. A step up or down first derives its target from the outermost item on that side,
 * drops what may not go there, and only then changes the outline.
 */
import { ioc } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { labelOf } from "../../classes/shown-text"
import { rowOf } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { placeIn, putCaret } from "../caret"
import { noteMove } from "../selection"
import { groupSiblings } from "./group-siblings"
import { isTitle } from "./title"

export interface MoveInfo {
  newParent: Item
  newPriority: number
}

/** Moves items under a parent and answers them as they stand there. The caller opens the batch. */
export function move(references: Reference[], parent: Reference, priority: number): Reference[] {
  const newParent = parent.getItem()
  if (!newParent) throw new Error("parent item hasn't been found")
  // References whose item is gone are dropped silently, whereas a missing parent throws.
  const items = references.flatMap(reference => reference.getItem() ?? [])
  return moveItems(items, { newParent, newPriority: priority }).map(item => item.projectReference)
}

export function moveItems(items: Item[], { newParent, newPriority }: MoveInfo): Item[] {
  if (newParent.childrenAreInReadOnlyTree) return []
  // The same item may have been chosen in several mirrors: it moves once.
  const places = new Map<Item, number>()
  // Parents are noted before the move changes them. Each distinct source gets the next index: for
  // A, a mirror of A, and B the places are 0, 0, 1, so both forms of A are matched with
  // `moved[0]`.
  const former = items.map(item => {
    const source = item.toSource()
    if (!places.has(source)) places.set(source, places.size)
    return { item, parentId: item.parent?.id, place: places.get(source)! }
  })
  const moved = newParent.moveUnder(items, newPriority)
  for (const { item, parentId, place } of former) if (moved[place]) noteMove(item, parentId, moved[place])
  return moved
}

const NOTICE_TIME = 5000

export function sayImmovable(destination: Item): void {
  ioc.maybe("messages")?.failure(`Can't move selected item(s) to '${labelOf(destination)}'`, NOTICE_TIME)
}

export function isValidMove(item: Item, newParent: Item): boolean {
  return item.projectReference.isValidMove(newParent.projectReference)
}

/** Opens an item that others move into. If it was empty, what a search opens stays open when the search ends. */
export function openToTake(item: Item, wasEmpty = !item.toDestination().children.length): void {
  // The default for `wasEmpty` looks at the children at the time of the call, so call this before
  // the items move in.
  if (wasEmpty && search.isSearchActive()) item.projectTree?.setExpandedForProjectIds([item.id], true, [])
  item.isExpanded = true
}

/** Moves items one place up or down, and into the neighbouring list at the end of their own. */
export function moveProjectsUpOrDown(items: Item[], direction: "up" | "down", keepCaretOff = false): void {
  const [first] = items
  if (!first || isTitle(first)) return
  const groups = groupSiblings(items)
  const target = direction === "up" ? placeAbove(groups[0]![0]!) : placeBelow(groups.at(-1)!.at(-1)!)
  const movable = target ? items.filter(item => isValidMove(item, target.newParent)) : []
  // Returning before `changeOutline` means that a key press which can move nothing starts no
  // change.
  if (!target || !movable.length) return

  const place = keepCaretOff ? undefined : placeIn(movable[0])
  changeOutline(() => {
    if (!target.newParent.areChildrenVisible) openToTake(target.newParent)
    const [moved] = moveItems(movable, target)
    if (!keepCaretOff && moved) {
      const row = rowOf(moved)
      if (row) ioc.maybe("moving")?.flashProject(row)
      putCaret(place, moved)
    }
  })
}

function placeAbove(item: Item): MoveInfo | undefined {
  const { parent } = item
  const previous = item.getPreviousPotentiallyVisibleSibling()
  if (!parent) return undefined
  // Taking the priority of the previous sibling puts the items ahead of it, and past hidden
  // siblings in between.
  if (previous) return { newParent: parent, newPriority: previous.priority }
  // Directly under the zoomed item there is no neighbouring list, so items don't leave the page.
  const uncle = parent.isCurrentItem ? null : parent.getPreviousPotentiallyVisibleSibling()
  // With the last visible child at priority 4 the items go to 5; a closed uncle, or one showing no
  // children, gives 0.
  const last = uncle?.isVisuallyExpanded ? uncle.potentiallyVisibleChildren.at(-1) : undefined
  return uncle ? { newParent: uncle, newPriority: last ? last.priority + 1 : 0 } : undefined
}

function placeBelow(item: Item): MoveInfo | undefined {
  const { parent } = item
  const next = item.getNextPotentiallyVisibleSibling()
  if (!parent) return undefined
  // Counted before the items leave: an item at 2 whose next sibling is at 3 gets 4.
  if (next) return { newParent: parent, newPriority: next.priority + 1 }
  const uncle = parent.isCurrentItem ? null : parent.getNextPotentiallyVisibleSibling()
  return uncle ? { newParent: uncle, newPriority: 0 } : undefined
}
