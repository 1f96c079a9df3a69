import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { Item } from "../item"
import { listsToEnter, mayRead } from "../readers"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"

/** Mirrors are made of originals. In a shared list others may name one after another, and each would walk them all. */
const longestChain = 100

/**
 * Follows a mirror to the item it shows, and on from there while that shows another one.
 *
 * A way that ends nowhere, leads back to itself or may not be gone ends at the stand-in for missing items.
 */
export function findLastInMirrorChain(mirror: Item, goesOn: (item: Item) => boolean = () => true): Item {
  const passed = new Map([[mirror.id, mirror]])
  let item = mirror
  for (;;) {
    const nextId: string | undefined = item.identity.mirroringMetadata?.originalId
    if (nextId === undefined || !goesOn(item)) break
    const next = passed.has(nextId) || passed.size > longestChain ? null : findItemByProjectIdGlobally(nextId)
    if (!next) return DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT
    passed.set(nextId, next)
    item = next
  }
  const isOpen = item !== mirror && [...passed.values()].every(each => each === item || mayShow(each, item))
  return isOpen ? item : DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT
}

/** The item as it stands now: its owner may have moved it to another of his lists, which is another tree. */
export const findAgain = ({ identity, id }: Item): Item | null => identity.fromTree ?? findItemByProjectIdGlobally(id)

/**
 * Others can make mirrors in a shared list, too, and name any item of the user's own outline. He sees only what the maker
 * can read: a copy of it would end up in that list.
 */
export function mayShow(mirror: Item, original: Item): boolean {
  // Who else reads somebody else's list isn't known here.
  if (!original.projectTree?.isMainProjectTree || mayRead(mirror.cb ?? mirror.ownerId, original)) return true
  // Whoever wrote in the original had the mirror named there, and may have left that list since.
  const { virtualRootIds, mirror: named } = original.metadata
  if (virtualRootIds?.[mirror.id] || named?.backlinkMirrorRootIds?.[mirror.id]) return true
  return !listsToEnter(original, mirror).length
}

/** A mirror with a record of its own, not one that is shown inside another mirror. */
export function isStoredMirrorRoot(item: Item): boolean {
  const mirroring = item.identity.mirroringMetadata
  return !!mirroring?.isMirrorRoot && !mirroring.isMirrorSubRoot
}
