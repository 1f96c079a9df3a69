import { schedulerPort } from "../../org/ports/scheduler"
import { getAppState } from "../../org/state/store"
import type { ProjectTree } from "../trees/project-tree"
import { getMainProjectTreeIfReady } from "./open-trees"

/** A shared list that nobody looks at needn't be asked for more often than this. */
const hiddenTreeIntervalInMs = 600_000

/** Something of the tree may be on the page: the main tree always, a shared list when nothing above it is collapsed. */
export function contentsAreVisible(tree: ProjectTree): boolean {
  if (tree.isMainProjectTree) return true
  const placeholder = getMainProjectTreeIfReady()?.getSharedSubtreePlaceholder(tree.getShareId()!)
  const { currentItem } = getAppState()
  if (!placeholder || !currentItem) return false
  if (currentItem.id === placeholder.id || currentItem.projectTree?.treeId === tree.treeId) return true

  for (let above = placeholder.parent; above; above = above.parent) {
    if (above.id === currentItem.id) return true
    if (!above.isExpanded) return false
  }
  return false
}

/** Whether an exchange leaves the tree out. With a share id it is for that shared list alone. */
export function currentlySkippingPushPolls(tree: ProjectTree, shareId = ""): boolean {
  if (shareId) return tree.getShareId() !== shareId
  return (
    tree.isAuxiliary() &&
    !contentsAreVisible(tree) &&
    !tree.hasPendingOperations() &&
    !tree.needsFreshCopy &&
    Date.now() - tree.getLastPushPollCompleteTimestamp() < hiddenTreeIntervalInMs
  )
}

/** A list that comes into view after a long time is asked for at once. */
export function notifyContentsAreVisibleMayHaveChanged(tree: ProjectTree): void {
  const age = Date.now() - tree.getLastPushPollCompleteTimestamp()
  if (!tree.pushPollInProgress && age > tree.pollingIntervalInMs + 1000 && contentsAreVisible(tree)) {
    schedulerPort.schedule(1)
  }
}
