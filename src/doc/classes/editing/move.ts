import { reportLog } from "../../../org/errors/report"
import { search } from "../../../org/ports/search"
import type { Item } from "../item"
import { tellOriginalsOnce } from "../mirrors/attach"
import type { ProjectItem } from "../project-item"

/** Asked of the new parent. */
export function canMoveUnder(parent: ProjectItem, item: Item, isUndelete: boolean): boolean {
  if (!parent.isDisplayable() || !item.toDestination().canMoveTo()) return false
  const target = parent.asHeld.toDestination()
  const source = item.toSource()

  // Moves never cross trees.
  if (!target.projectReference.childrenAreInSameTree(source.projectReference)) return false
  const tree = parent.projectTree
  if (!tree) {
    reportLog("Called isValidMove() on an invalid ProjectReference")
    return false
  }

  const holdsSharedTree =
    isUndelete && tree.getDeletedItemById(source.id)
      ? tree.deletedProjectSubtreeContainsAddedSubtreePlaceholder(source)
      : source.projectReference.containsAddedSubtreePlaceholder()
  if (holdsSharedTree && target.projectReference.hasSharedAncestor(true)) return false
  return !source.isAncestor(parent)
}

/** Moves all of the items or none, and answers them as they stand now: in another place they may have other ids. */
export function moveUnder(item: ProjectItem, items: Item[], priority: number): Item[] {
  const parent = item.asHeld
  if (!items.length || !items.every(each => parent.canMoveUnder(each, false) && each.canMoveTo(parent))) return []
  const target = parent.toDestination()
  // The same item may have been chosen in several mirrors.
  const moving = new Map(items.map(each => [each.toSource(), each]))
  const first = target.projectTreeOrThrow.applyLocalBulkMove([...moving.keys()], target, priority)
  const former = [...moving.values()]
  return parent.children.slice(first, first + former.length).map((moved, place) => moved.syncSubtree(former[place]!))
}

/** Two items of one tree exchange their places. */
export function swap(item: ProjectItem, other: Item): void {
  const tree = item.treeForChildren
  if (!tree || other.projectTree !== tree) return
  const source = item.asHeld.toSource()
  const otherSource = other.toSource()
  const { priority } = item
  const { priority: otherPriority } = other
  // What stands at the top of a shared tree has a placeholder in another tree as its parent, if any.
  const parent = (item.pa ?? item.parentOrThrow).toDestination()
  const otherParent = (other.pa ?? other.parentOrThrow).toDestination()

  // The tree counts a later place in the same list with the moving item taken out.
  const place = (moving: Item, to: Item, at: number) => (moving.pa?.id === to.id && at > moving.priority ? at + 1 : at)
  tree.applyLocalMove(otherSource, parent, place(otherSource, parent, priority))
  tree.applyLocalMove(source, otherParent, place(source, otherParent, otherPriority))
}

export function undeleteUnder(parent: ProjectItem, deletedItem: Item, priority: number, isPaste: boolean): void {
  const target = parent.asHeld.toDestination()
  target.projectTreeOrThrow.applyLocalUndelete(deletedItem.id, target, priority, isPaste)
  const undeleted = target.projectTreeOrThrow.getItemById(deletedItem.id)
  if (undeleted) search.markSearchCreation(undeleted)
  tellOriginalsOnce(() => undeleted?.forEachItemInSubtree(item => item.afterUndelete(isPaste)))
}
