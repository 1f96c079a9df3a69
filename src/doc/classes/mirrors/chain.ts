import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { Item } from "../item"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"

/** Mirrors are made of originals. In a shared list others may name one after another, and each would walk them all. */
const longestChain = 100

/**
 * Follows a mirror to the item it shows, and on from there while that shows another one.
 *
 * A way that ends nowhere or leads back to itself ends at the stand-in for missing items.
 */
export function findLastInMirrorChain(mirror: Item, goesOn: (item: Item) => boolean = () => true): Item {
  const passed = new Set([mirror.id])
  let item = mirror
  for (;;) {
    const nextId: string | undefined = item.identity.mirroringMetadata?.originalId
    if (nextId === undefined || !goesOn(item)) break
    const next = passed.has(nextId) || passed.size > longestChain ? null : findItemByProjectIdGlobally(nextId)
    if (!next) return DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT
    passed.add(nextId)
    item = next
  }
  return item === mirror ? DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT : item
}

/** A mirror with a record of its own, not one that is shown inside another mirror. */
export function isStoredMirrorRoot(item: Item): boolean {
  const mirroring = item.identity.mirroringMetadata
  return !!mirroring?.isMirrorRoot && !mirroring.isMirrorSubRoot
}
