import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import type { Item } from "../classes/item"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import { getSharedProjectTreeByShareId } from "../lookups/find-items"
import { getMainProjectTreeIfReady, MAIN_PROJECT_TREE_ID } from "../lookups/open-trees"
import type { InitializationData } from "../model/initialization-data"
import type { ProjectTreeInfo, UserId } from "../model/item-record"
import { ProjectIdMap } from "../model/project-id-map"
import { storageLimits } from "../storage/persistent-queue"
import { alignServerRunQueue } from "./offline-replay"
import { ProjectTree } from "./project-tree"
import { resaveInitializationData } from "./resave-initialization-data"
import type { ProjectTreeSnapshot } from "./tree-snapshot"

/** Never reused: undo steps and rows name trees by it. */
let nextTreeId = 0

/** Builds the page's trees and brings them to where the user left them. Answers the main tree's root. */
export function initializeProjectTrees(
  userId: UserId,
  mainInfo: ProjectTreeInfo,
  auxiliaryInfos: ProjectTreeInfo[],
  data: InitializationData,
): Item {
  const main = new ProjectTree(userId, mainInfo, MAIN_PROJECT_TREE_ID, data.rootProjectMetadata)
  const trees = [main, ...auxiliaryInfos.map(info => openAuxiliaryTree(userId, info))]

  const snapshots = isResaveDue(trees) ? new Map<ProjectTree, ProjectTreeSnapshot>() : null
  for (const tree of trees) {
    // Taken before the unsent operations are applied: in the stored outline they would come twice and fail its start.
    const keep =
      snapshots &&
      (() => {
        snapshots.set(tree, tree.parseTreeForInitializationData())
        // The new base won't hold them, so the next start couldn't bring them back. The service then gives a fresh copy.
        tree.deletedIdToItemMap = new ProjectIdMap()
      })
    if (keep && !tree.serverRunOperationTransactionQueue.getLength()) keep()
    tree.postInit(keep)
  }
  if (snapshots) {
    const auxiliary = trees.slice(1).flatMap(tree => snapshots.get(tree) ?? [])
    void resaveInitializationData(snapshots.get(main) ?? null, auxiliary, data)
  }
  return main.rootProject
}

/**
 * Opens a list that another user shares. Changes that waited when it was last shared are done again and sent.
 *
 * It may have been asked for twice before it came, and is open then. In two trees it would be sent twice, and what others
 * write in it would reach only one of them.
 */
export function addAuxiliaryProjectTree(userId: UserId, info: ProjectTreeInfo): ProjectTree {
  const open = info.shareId && getSharedProjectTreeByShareId(info.shareId)
  if (open) return open
  const tree = openAuxiliaryTree(userId, info)
  try {
    tree.postInit()
  } catch (error) {
    reportLog(error)
  }
  letMirrorsCatchUp()
  return tree
}

function openAuxiliaryTree(userId: UserId, info: ProjectTreeInfo): ProjectTree {
  const treeId = String(nextTreeId)
  nextTreeId += 1
  const tree = new ProjectTree(userId, info, treeId)
  getMainProjectTreeIfReady()?.registerAddedAuxiliaryProjectTree(tree)
  return tree
}

function isResaveDue(trees: ProjectTree[]): boolean {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return false
  let count = 0
  for (const tree of trees) {
    alignServerRunQueue(tree)
    count += tree.serverRunOperationTransactionQueue.getLength()
  }
  return count > storageLimits.replayedTransactions
}
