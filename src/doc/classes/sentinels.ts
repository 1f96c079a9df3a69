import type { Item } from "./item"

/**
 * Two items that stand where an item is asked for and none can be given, so that callers always have one to read. They
 * are plain records until the item types are registered, and the same two objects ever after. Neither is ever stored.
 */

/** An original or a reference's item that is gone, or that the user may not see. */
export const DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT = sentinel(
  "<i>The original item was deleted or you don't have access to it</i>",
)

/** What a placeholder shows while its shared tree isn't there. */
export const DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT = sentinel("<i>(removed by owner)</i>")

function sentinel(nm: string): Item {
  return { id: "deleted", nm, ch: [] as Item[], version: 0, isOriginalNotFound: true } as unknown as Item
}
