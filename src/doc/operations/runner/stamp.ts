import type { Item } from "../../classes/item"
import { setLastModified } from "../item-data"
import type { Application } from "./apply"
import { guarded } from "./notify"

/** Writes time and executor into an item that an operation changes. */
export function stamp(item: Item, { clientTimestamp, executedBy }: Application): void {
  guarded(() => setLastModified(item, clientTimestamp ?? undefined, executedBy))
}

/**
 * The same for an item and everything below it, and answers them all.
 *
 * Only the top one tells its ancestors: each telling walks up to the root, and thousands of items below each other would
 * do so thousands of times.
 */
export function stampSubtree(top: Item, by: Application): Item[] {
  const items = by.tree.subtreeOf(top)
  for (const item of items) {
    if (item === top) continue
    item.lm = by.clientTimestamp ?? undefined
    item.lmb = by.executedBy ?? undefined
    item.identity.raiseVersion()
    guarded(() => item.publish("markChanged", item))
  }
  stamp(top, by)
  return items
}

/** Tells that an item's list of children was changed. */
export function childrenChanged(parent: Item): void {
  guarded(() => {
    parent.children = parent.ch
  })
}

export function setParent(item: Item, parent: Item): void {
  guarded(() => {
    item.parent = parent
  })
}
