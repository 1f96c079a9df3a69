import { getProjectTrees } from "../../lookups/open-trees"
import { divideOperation } from "../../operations/divide"
import { withoutSeenTexts } from "../../operations/seen-texts"
import type { Operation } from "../../operations/types"
import type { ProjectTree } from "../../trees/project-tree"
import { tellTooLong } from "../tell-user"
import { holdText, isHeld } from "./held-texts"

const mostOperations = 5_000
/** In characters. Form encoding may make three of one. */
const largestPush = 8_000_000

interface Portion {
  operations: number
  /** Pushes of this size that got through. */
  taken: number
}

/** So often a size must do before more is tried: each push that is refused costs as much as one that isn't. */
const timesBeforeMore = 8

/** How much to send at once, after a push that couldn't be taken as a whole. */
const portions = new WeakMap<ProjectTree, Portion>()

/** Makes the next push of a tree about half as large. False when what is on its way can't be taken apart. */
export function sendFewerOperations(tree: ProjectTree): boolean {
  const queue = tree.inFlightOperationQueue
  const [first] = queue.getList()
  if (queue.getLength() === 1) queue.setList(divideOperation(first!))
  const length = queue.getLength()
  if (length < 2) {
    const literal = first && withoutSeenTexts(first)
    if (literal) queue.setList([literal])
    return literal !== undefined
  }
  portions.set(tree, { operations: Math.ceil(length / 2), taken: 0 })
  return true
}

export function notePortionTaken(tree: ProjectTree) {
  const portion = portions.get(tree)
  if (!portion) return
  const taken = portion.taken + 1
  if (taken < timesBeforeMore) portions.set(tree, { ...portion, taken })
  else if (portion.operations < mostOperations) portions.set(tree, { operations: portion.operations * 2, taken: 0 })
  else portions.delete(tree)
}

/** Whether the tree's last push was only a part of what waits. */
export const hasMoreToSend = (tree: ProjectTree): boolean =>
  portions.has(tree) && tree.getPendingOperationList().some(operation => !isHeld(operation))

/** The service takes no larger push, so what was done in a long time offline goes in several. */
export function portionToSend(tree: ProjectTree, operations: readonly Operation[]): number {
  const most = Math.min(operations.length, mostOperations, portions.get(tree)?.operations ?? mostOperations)
  let size = 0
  for (let place = 0; place < most; place++) {
    size += JSON.stringify(operations[place]).length
    if (place > 0 && size > largestPush) return place
  }
  return most
}

/**
 * Divides what was too large as a whole: a proxy before the service may take less than the service does. False when it
 * can't be: sent again as it is, it would never get through.
 */
export const dividePush = (): boolean => getProjectTrees().filter(sendFewerOperations).length > 0 || holdLargestText()

/** One text can't be split. It must not keep all else from being saved, and only its writer can shorten it. */
function holdLargestText(): boolean {
  const id = holdText(getProjectTrees().flatMap(tree => tree.getInFlightOperationList()))
  if (id !== undefined) tellTooLong(id)
  return id !== undefined
}
