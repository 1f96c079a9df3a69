import { reactor } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { generateGuid } from "../../../org/util/guid"
import { ItemMetadata } from "../../model/item-metadata"
import type { Item } from "../item"
import { itemFactory } from "../item-factory"
import { isMirror, isMirrorRoot } from "../mirrors/is-mirror"
import type { ProjectItem } from "../project-item"
import { listsToEnter, wouldGainReaders } from "../readers"
import { canDuplicateSubtrees } from "./size-limits"

declare module "../../../metal/keys" {
  interface ReactorEvents {
    /** A copy was made that no tree holds yet. Its metadata may still be changed directly. */
    "ProjectItem/duplicate": { original: Item; duplicate: Item }
  }
}

interface Duplicate {
  original: Item
  duplicate: Item
}

/** The copies whose children are still to be made, while some subtree is being copied. */
let unfinished: Duplicate[] | undefined

/**
 * A copy with new ids that no tree holds until `createUnder` takes it.
 *
 * Item types and decorators decide how each child is copied, and most of them come back here. Such inner calls leave
 * the children to the outermost one: an outline may be deeper than the stack.
 */
export function duplicateProjectTree(item: ProjectItem, deep = false): Item {
  const original = item.asHeld
  const duplicate = duplicateWithoutChildren(original)
  if (unfinished) {
    unfinished.push({ original, duplicate })
    return duplicate
  }

  const copies: Duplicate[] = [{ original, duplicate }]
  unfinished = copies
  try {
    for (const copy of copies) {
      copy.duplicate.ch = copy.original.children
        .map(child => (deep ? child : child.toSource()))
        .filter(child => child.isDuplicable())
        .map(child => (isMirror(child) && !deep ? child.copyProjectTree() : child.duplicateProjectTree(deep)))
    }
  } finally {
    unfinished = undefined
  }
  const copyIds = new Map(copies.map(copy => [copy.original.toDestination().id, copy.duplicate.id]))
  for (const copy of copies.reverse()) {
    for (const { metadata } of copy.duplicate.ch) {
      const originalId = copyIds.get(metadata.mirrorMetadata.originalId!)
      // It shows what has been copied along. A change in the copy must not change that.
      if (originalId) metadata.mirrorMetadata = { originalId, isMirrorRoot: true }
    }
    reactor.fire("ProjectItem", "duplicate", { ...copy, original: copy.original.toDestination() })
  }
  return duplicate
}

function duplicateWithoutChildren(original: Item): Item {
  const metadata = new ItemMetadata(original.metadata)
  metadata.mirrorMetadata = {}
  delete metadata.backlink
  // The copy isn't shared. Whoever gets it later would read there who had the original.
  delete metadata.participants
  const cp = original.completed || undefined
  return detachedCopy(original, { nm: original.name, no: original.note || undefined, cp, metadata })
}

/** Answers the copy that now stands in the item's place, or the item when it can't be copied. */
export function replaceByCopy(item: Item): Item {
  const [copy] = item.parentOrThrow.createUnder([item.duplicateProjectTree()], item.priority)
  if (!copy) return item
  copy.syncWith(item)
  item.applyLocalDelete()
  return copy
}

/** A mirror of the item that no tree holds yet. */
export function mirrorProjectTree(item: ProjectItem, originalId = item.id): Item {
  const metadata = new ItemMetadata({ mirror: { originalId, isMirrorRoot: true } })
  return detachedCopy(item, { nm: "", metadata })
}

/** An item with a new id that is as open as the given one. What a search opens is open for its time alone. */
function detachedCopy({ identity }: Item, record: object): Item {
  const expanded = identity.isExpandedOutsideSearch
  const copy = itemFactory.create(itemFactory.defaultClass, { id: generateGuid(), expanded, ...record })
  if (search.isSearchActive()) copy.isExpanded = identity.isExpanded
  return copy
}

export function duplicateUnder(parent: ProjectItem, items: Item[], priority: number, addCopySuffix: boolean): Item[] {
  if (!canDuplicateSubtrees(items)) return []
  const target = parent.asHeld.toDestination()
  const copies = items.map(item => {
    const shown = item.toDestination()
    if (isMirrorRoot(item) && staysWithOriginal(shown, target)) {
      const { parent: home, priority: place } = shown.toViewable()
      const isWritable = home?.childrenAreInReadOnlyTree === false
      const [copy = item] = isWritable ? home.duplicateUnder([shown], place + 1, addCopySuffix) : []
      return copy.mirrorProjectTree()
    }
    const copy = item.duplicateProjectTree()
    // Within a mirror of what is around it, the copy is a mirror, and has no name.
    if (addCopySuffix && !copy.metadata.mirrorMetadata.originalId) copy.nm = `${copy.nm ?? ""} #copy`
    return copy
  })
  return target.createUnder(copies, priority)
}

/**
 * In a shared list others can read a copy, but not what a mirror shows. So the copy stands beside the original if that is
 * in somebody else's list, and wherever people would read it who can't read the original.
 */
const staysWithOriginal = (original: Item, place: Item): boolean =>
  wouldGainReaders(original, place) ||
  listsToEnter(original, place).some(list => list.projectTree !== original.projectTree)

export function mirrorUnder(parent: ProjectItem, items: Item[], priority: number): Item[] {
  const originals = items.map(item => item.toDestination())
  const mirrors = originals.map(item => item.mirrorProjectTree())
  const created = parent.asHeld.toDestination().createUnder(mirrors, priority)
  for (const [place, mirror] of created.entries()) mirror.syncSubtree(originals[place]!)
  return created
}
