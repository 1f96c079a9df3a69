import { reportLog } from "../../org/errors/report"
import { collaboration } from "../../org/ports/collaboration"
import { getAppState, isAppStateInitialized, updateState } from "../../org/state/store"
import { findItemByProjectIdGlobally, getSharedProjectTreeByShareId } from "../lookups/find-items"
import type { ItemRecord } from "../model/item-record"
import type { ProjectTree } from "../trees/project-tree"
import { setAddedSubtree } from "./item-data"
import { runHook } from "./runner/notify"

/** A fresh copy of a tree, as the service holds it now. */
export interface RefreshedTree {
  refreshedRootProject: ItemRecord
  refreshedRootProjectChildren: ItemRecord[]
  refreshedSharedData?: Record<string, any>
  /** Of the main tree only: the copy replaces the operations that set them. */
  refreshedReadStates?: Record<string, number>
}

/** Replaces everything in a tree by a fresh copy and does the unsent operations again on top of it. */
export function loadRefreshedTree(tree: ProjectTree, refreshed: RefreshedTree): void {
  reportLog("loadRefreshedProjectTree called")
  reportLog("Installing refreshed project tree")

  tree.replaceContents(refreshed.refreshedRootProject, refreshed.refreshedRootProjectChildren)

  // Asks the open trees, not the former placeholders: the copy may bring back one that this page had deleted.
  for (const placeholder of tree.isMainProjectTree ? tree.getSharedSubtreePlaceholders() : []) {
    const shown = getSharedProjectTreeByShareId(placeholder.as!)
    if (shown) setAddedSubtree(placeholder, shown)
  }
  const currentItem = isAppStateInitialized() ? getAppState().currentItem : null
  if (currentItem) updateState({ currentItem: findItemByProjectIdGlobally(currentItem.id) ?? tree.rootProject })

  if (refreshed.refreshedReadStates) collaboration.replaceReadStates(refreshed.refreshedReadStates)
  tree.operationRunner.applyPendingOperations(true)
  // Marks the placeholder, too: it is still the same object, and the shared list's rows are drawn below it.
  tree.rootProject.markChanged()
  runHook("project-tree:refresh", {
    projectTree: tree,
    treeInfo: { sharedData: refreshed.refreshedSharedData },
  })
}
