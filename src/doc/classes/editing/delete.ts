import { queueTogether } from "../../operations/outbox"
import type { Item } from "../item"
import { tellOriginalsOnce } from "../mirrors/attach"

/** The ids of the items that are being deleted just now. All that is below them goes too. */
const beingDeleted = new Set<string>()

/**
 * Deletes items together: what is mirrored in one of them finds no shelter in another. True when mirrors elsewhere are
 * left with nothing to show.
 */
export function deleteItems(items: Item[]): boolean {
  return deletePrepared(items, item => item.applyLocalDelete())
}

/** What an item does when it is deleted itself. */
export function deleteItem(item: Item): void {
  if (beingDeleted.has(item.id)) remove(item)
  else deletePrepared([item], going => (going === item ? remove(item) : going.applyLocalDelete()))
}

export function isBeingDeleted(item: Item): boolean {
  for (let each: Item | null = item; each; each = each.parent) if (beingDeleted.has(each.id)) return true
  return false
}

function remove(item: Item) {
  if (item.isDeletable()) item.forEachItemInSubtree(each => each.beforeDelete())
  item.projectTreeOrThrow.applyLocalDelete(item)
}

function deletePrepared(items: Item[], deleteOne: (item: Item) => void): boolean {
  const going = new Map(items.filter(({ id }) => !beingDeleted.has(id)).map(item => [item.id, item]))
  for (const id of going.keys()) beingDeleted.add(id)
  try {
    const leavesMirrors = letMirroredLiveOn(going)
    // Commands that open their undo step by hand, such as deleting, don't queue their operations together.
    queueTogether(() =>
      tellOriginalsOnce(() => {
        // A feature may delete one along with another.
        for (const item of going.values()) if (item.identity.valid) deleteOne(item)
      }),
    )
    return leavesMirrors
  } finally {
    for (const { id } of going.values()) beingDeleted.delete(id)
  }
}

/**
 * An item that has a mirror elsewhere exchanges places with it, and the mirror is deleted instead. The mirrors inside
 * the item are saved with it, and may in turn save their originals: so this repeats until nothing changes.
 *
 * True when an item goes though it has a mirror that stays, as in a list where others would read it.
 */
function letMirroredLiveOn(going: Map<string, Item>): boolean {
  let mirrored: Item[] = []
  for (const top of going.values()) {
    if (!top.isDeletable()) continue
    top.forEachItemInSubtree(item => {
      const original = item.toDestination()
      if (original !== item) {
        // Deleted itself, it no longer stands for its original when it is pasted.
        const source = original.featured("sourceMirror")
        if (source?.lastCandidate?.id === item.id) source.lastCandidate = undefined
        return true
      }
      if (item.isMirror()) mirrored.push(item)
      return false
    })
  }
  for (let count = -1; count !== mirrored.length; ) {
    count = mirrored.length
    mirrored = mirrored.filter(item => {
      if (!isBeingDeleted(item)) return false
      const mirror: Item | undefined = item.featured("sourceMirror")?.exchangeWithMirror()
      if (mirror && beingDeleted.delete(item.id)) {
        beingDeleted.add(mirror.id)
        going.set(item.id, mirror)
      }
      return !mirror
    })
  }
  return mirrored.some(item =>
    item.featured("sourceMirror")?.mirrorRootItems.some((each: Item) => !isBeingDeleted(each)),
  )
}
