import type { Item } from "../classes/item"
import { getMainProjectTree } from "../lookups/open-trees"
import type { ProjectTree } from "../trees/project-tree"
import { type FeatureTs, featureTime } from "./feature-time"

declare module "../classes/item" {
  interface Metadata {
    /** On the main root: the client timestamp from which the user's own outline tracks changes. */
    searchForChangesAfter?: number
  }
}

/**
 * Up to when the user has read: an item's id marks the item alone, "<id>.all" its whole subtree. Only the updates
 * plug-in writes here. Below, 0 stands for "no mark".
 */
export const readStates = new Map<string, FeatureTs>()

const getReadState = (key: string): FeatureTs => readStates.get(key) ?? 0

export const subtreeReadStateKey = (id: string): string => `${id}.all`

export const getSubtreeReadState = (item: Item): FeatureTs => getReadState(subtreeReadStateKey(item.id))

/** The item above a stored one. From the root of a shared list it leads past the placeholder, into the main tree. */
export function storedParent(item: Item): Item | undefined {
  if (item.pa) return item.pa
  const tree = item.projectTree
  return tree?.isAuxiliary() ? getMainProjectTree().getSharedSubtreePlaceholder(tree.shareId!)?.pa : undefined
}

/** The latest subtree mark of the item and those above it. */
export function getSubtreeThreshold(item: Item | undefined): FeatureTs {
  let threshold = 0
  if (!readStates.size) return threshold
  for (let each = item?.toDestination(); each; each = storedParent(each)) {
    threshold = Math.max(threshold, getSubtreeReadState(each))
  }
  return threshold
}

/** Changes of the item up to this time are read. A walk passes the subtree threshold that it carries along. */
export function getReadThreshold(item: Item, subtreeThreshold = getSubtreeThreshold(item)): FeatureTs {
  return Math.max(subtreeThreshold, getReadState(item.id)) || getDefaultThreshold(item.projectTreeOrThrow)
}

export function isUnreadSince(item: Item, time: FeatureTs | undefined): boolean {
  return !!time && time > getReadThreshold(item)
}

const DAY = 86_400

/** Without a mark: the last 30 days, but no more than 3 days before the user began to follow the tree. */
function getDefaultThreshold(tree: ProjectTree): FeatureTs {
  const now = featureTime.toFeatureTimestamp()
  const holder = tree.isMainProjectTree ? tree.rootProject : tree.rootProject.toViewable()
  const since = tree.isMainProjectTree ? holder.metadata.searchForChangesAfter : holder.ct
  const start = typeof since === "number" ? featureTime.convertClientToFeature(holder, since) : now
  return Math.max(now - 30 * DAY, start - 3 * DAY)
}
