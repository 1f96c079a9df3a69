import { ioc } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../trees/lookups"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../undo/batches"
import {
  getNextProject,
  getNextSibling,
  getParent,
  getPreviousSibling,
  getProjectReferencesFromElements,
  type Row,
  rowOf,
} from "../rows"
import { groupSiblings } from "./group-siblings"
import { keepCaret } from "./keep-caret"

export interface MoveInfo {
  newParent: Row
  newPriority: number
}

/** Moves items under a parent and answers them as they stand there. The caller opens the batch. */
export function move(references: Reference[], parent: Reference, priority: number): Reference[] {
  const parentItem = parent.getItem()
  if (!parentItem) throw new Error("parent item hasn't been found")
  if (parent.childrenAreInReadOnlyTree()) return []
  const items = references.flatMap(reference => reference.getItem() ?? [])
  return parentItem.moveUnder(items, priority).map(item => item.projectReference)
}

export function moveProjectElements(rows: Row[], parent: Row, priority: number): Reference[] {
  return move(getProjectReferencesFromElements(rows), getProjectReferenceFromDomProject(parent), priority)
}

/** Moves rows one place up or down, and into the neighbouring list at the end of their own. */
export function moveProjectsUpOrDown(rows: Row[], direction: "up" | "down", keepCaretOff = false): void {
  const [first] = rows
  if (!first || first.classList.contains("selected")) return
  const groups = groupSiblings(rows)
  const target = direction === "up" ? placeAbove(groups[0]![0]!) : placeBelow(groups.at(-1)!.at(-1)!)
  const parentItem = target && getProjectReferenceFromDomProject(target.newParent).getItem()
  if (!target || !parentItem) return
  if (!parentItem.isExpanded && !target.newParent.classList.contains("selected")) parentItem.isExpanded = true

  const movable = rows.filter(row => getProjectReferenceFromDomProject(row).isValidMove(parentItem.projectReference))
  if (!movable.length) return
  const restoreCaret = keepCaretOff ? undefined : keepCaret(movable[0])
  const own = !isInOperationBatch()
  if (own) startOperationBatch()
  try {
    const [moved] = moveProjectElements(movable, target.newParent, target.newPriority)
    if (!keepCaretOff) {
      const item = moved?.getItem()
      const row = item && rowOf(item)
      if (row) ioc.maybe("moving")?.flashProject(row)
      restoreCaret?.(moved)
    }
  } finally {
    if (own) finishOperationBatch()
  }
}

function placeAbove(anchor: Row): MoveInfo | undefined {
  const previous = getPreviousSibling(anchor)
  const parent = getParent(anchor)
  if (previous && parent) return { newParent: parent, newPriority: itemOf(previous)?.priority ?? 0 }
  const uncle = parent && getPreviousSibling(parent)
  if (!uncle) return undefined
  const last = itemOf(uncle)?.potentiallyVisibleChildren.findLast(child => rowOf(child))
  return { newParent: uncle, newPriority: last ? last.priority + 1 : 0 }
}

function placeBelow(anchor: Row): MoveInfo | undefined {
  const next = getNextSibling(anchor)
  const parent = getParent(anchor)
  if (next && parent) return { newParent: parent, newPriority: (itemOf(next)?.priority ?? 0) + 1 }
  const following = getNextProject(anchor, true)
  // A row that begins left of the parent belongs to a shallower list.
  if (following === anchor || !parent || leftOf(following) < leftOf(parent)) return undefined
  return { newParent: following, newPriority: 0 }
}

const itemOf = (row: Row): Item | undefined => getProjectReferenceFromDomProject(row).getItem()
const leftOf = (row: Row) => row.getBoundingClientRect().left
