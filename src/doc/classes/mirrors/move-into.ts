import type { Item } from "../item"
import { wouldShowToOthers } from "../readers"
import type { MirrorItem } from "../types/mirror-item"
import { isStoredMirrorRoot } from "./chain"

/**
 * Moves items under a mirror, which is to say under its original.
 *
 * An original may be moved into its own mirror. It would then lie inside itself, so the two exchange their places
 * first, and the mirror moves in its stead.
 */
export function moveIntoMirror(mirror: MirrorItem, items: Item[], priority: number): Item[] {
  const held = mirror.asHeld
  if (!items.every(item => held.canMoveUnder(item, false))) return []

  const moving = [...items]
  const roots = [held, ...held.getAncestors()].filter(isStoredMirrorRoot)
  const circular = findCircularSubtreesIn(items, roots)
  // The swap would put the original into a list of backlinks, which holds nothing but mirrors, or show it to others.
  if (circular.some(([root, destination]) => root.isBacklink || wouldShowToOthers(destination, root.parentOrThrow)))
    return []
  for (const [root, destination] of circular) {
    const place = moving.findIndex(item => item.toSource().id === destination.id)
    if (place >= 0) moving[place] = root
    destination.swap(root)
    // The original now stands where the open mirror was. Closed, it would hide what is moved into it.
    if (root.isExpanded) destination.isExpanded = true
  }

  const moved = mirror.original.moveUnder(moving, priority)
  // After a swap the original itself stands in the mirror's place, with the moved items in it.
  if (!moved.length || circular.length) return moved
  const first = moved[0]!.priority
  mirror.syncChildrenIfStalled()
  return mirror.ch.slice(first, first + moved.length).map((item, index) => item.syncSubtree(moved[index]!))
}

/** The mirrors whose original is one of the items or lies below one, each with that original. */
function findCircularSubtreesIn(items: Item[], roots: Item[]): [root: Item, destination: Item][] {
  const sources = items.map(item => item.toSource())
  return roots
    .map(root => [root, root.toDestination()] as [Item, Item])
    .filter(([, destination]) => sources.some(source => source.isAncestor(destination)))
}
