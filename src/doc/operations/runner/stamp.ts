import type { Item } from "../../classes/item"
import { setLastModified } from "../../classes/item-data"
import type { Application } from "./apply"
import { guarded } from "./notify"

/**
 * Writes time and executor into an item and everything below it, and answers them all.
 *
 * Only the top one tells its ancestors: each telling walks up to the root, and thousands of items below each other would
 * do so thousands of times.
 */
export function stampSubtree(top: Item, { tree, clientTimestamp, executedBy }: Application): Item[] {
  const items = tree.subtreeOf(top)
  for (const item of items) {
    if (item === top) continue
    item.lm = clientTimestamp ?? undefined
    item.lmb = executedBy ?? undefined
    item.identity.raiseVersion()
    guarded(() => item.publish("markChanged", item))
  }
  setLastModified(top, clientTimestamp ?? undefined, executedBy)
  return items
}
