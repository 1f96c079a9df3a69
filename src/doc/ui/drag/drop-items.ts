/*
 * Carries out a drop once its place is known. The place is checked again, then the references are
 * moved, duplicated or mirrored inside a single undo batch, and the rows concerned light up. A
 * drop that would leave everything where it stands skips the batch but still gets the closing
 * feedback. When the new parent hides its children, its own row lights up too, so that the user
 * sees where the items went.
 */
import { ioc } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { guides } from "../../../org/ports/guides"
import { parentIsBoard } from "../../classes/boards"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { duplicate, focusName, mirror, move, openToTake } from "../../commands/items"
import { rowOf } from "../../screen/rows"
import { runWholeOrNotAtAll } from "../../undo/batches"
import { swingBullet } from "./drag-images"
import { markAsMoving } from "./drag-state"
import { isValidDropPosition } from "./dragged-items"
import type { Point } from "./drop-targets"
import type { DropPlace } from "./find-drop-position"

export interface DropOptions {
  isSelection?: boolean
  shouldDuplicate?: boolean
  shouldMirror?: boolean
}

const FLASH_TIME = platformFlags.mobileLayout ? 250 : 500

/** Lights up the rows of items for a moment. */
export function flash(ids: string[]): void {
  // markAsMoving runs at once, and the function it returns is what the timer calls later.
  if (ids.length) setTimeout(markAsMoving(new Set(ids)), FLASH_TIME)
}

/** Moves or copies items to a place, as one step of undo. `from` is where their image was let go. */
export function dropItems(
  grabbed: Item,
  references: Reference[],
  { newParent, newPriority }: DropPlace,
  { isSelection = false, shouldDuplicate, shouldMirror }: DropOptions,
  from: Point | undefined,
): void {
  // The place may be older than somebody else's last change.
  if (!isValidDropPosition(references, newParent)) return
  const parent = newParent.getItem()!
  // Children may have gone since the place was found: with 3 left, a priority of 7 becomes 3, the
  // end of the list.
  const priority = Math.min(newPriority, parent.children.length)
  // Must be read before the batch, which gives the parent its new children.
  const wasEmpty = parent.children.length === 0
  const copy = shouldDuplicate ? duplicate : shouldMirror ? mirror : undefined

  let flashed = references
  if (copy || !standThere(grabbed, references, parent, priority)) {
    const placed = runWholeOrNotAtAll(() => {
      const made = copy ? copy(references, newParent, priority, isSelection) : move(references, newParent, priority)
      if (made?.length && wasEmpty) openToTake(parent, true)
      return made ?? []
    }, Boolean(copy) && isSelection)
    // After a copy the originals light up; after a move, only what was really placed.
    if (!copy) flashed = placed
    if (placed.length && hidesChildren(parent)) showWhereTheyWent(parent, from)
    if (copy && !isSelection && placed[0]) focusName(placed[0])
  }
  ioc.maybe("left-bar")?.rerender()
  guides.fireTrackerEvent("moved")
  flash(flashed.map(reference => reference.projectid))
}

/** The drop is where the grabbed item is, or at an end of a block that stands together already. */
function standThere(grabbed: Item, references: Reference[], parent: Item, priority: number): boolean {
  if (grabbed.parent?.id === parent.id && grabbed.priority === priority) return true
  const first = references[0]?.getItem()?.priority ?? 0
  // Three references at priorities 2, 3 and 4 form a block, so priorities 2 to 5 change nothing.
  // Under another parent the ids don't match.
  const isBlock = references.every((reference, index) => parent.children[first + index]?.id === reference.projectid)
  return isBlock && priority >= first && priority <= first + references.length
}

const hidesChildren = (item: Item) => !item.isVisuallyExpanded && !item.isCurrentItem && !parentIsBoard(item)

function showWhereTheyWent(parent: Item, from: Point | undefined) {
  flash([parent.id])
  const row = rowOf(parent)
  if (row && from && !platformFlags.mobileLayout && !ioc.maybe("left-bar")?.hovered()) swingBullet(from, row)
}
