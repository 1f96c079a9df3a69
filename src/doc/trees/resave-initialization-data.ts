import { hooks } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { toJson } from "../../org/util/to-json"
import { getProjectTrees } from "../lookups/open-trees"
import type { InitializationData } from "../model/initialization-data"
import { transactionNumber } from "../operations/transactions"
import { applySnapshotToTreeInfo, type ProjectTreeSnapshot } from "./tree-snapshot"

declare module "../../metal/keys" {
  interface HookValues {
    /** The stored outline is about to be written anew; the answer is what is stored. */
    "app:offline:resave-init-data": InitializationData
  }
  interface HookAnswers {
    "app:offline:resave-init-data": InitializationData
  }
}

/**
 * Stores the outline as the snapshots show it, so that the next start has fewer transactions to replay. When it can't
 * be written, that start replays them over the old base.
 */
export async function resaveInitializationData(
  mainSnapshot: ProjectTreeSnapshot | null,
  auxiliarySnapshots: ProjectTreeSnapshot[],
  data: InitializationData,
): Promise<void> {
  if (!mainSnapshot && !auxiliarySnapshots.length) return
  const { projectTreeData } = data
  const snapshots = new Map(auxiliarySnapshots.map(snapshot => [snapshot.shareId, snapshot]))
  const withSnapshot = <Info extends typeof projectTreeData.mainProjectTreeInfo>(
    info: Info,
    snapshot: ProjectTreeSnapshot | null | undefined,
  ) => {
    const copy = { ...info }
    if (snapshot) applySnapshotToTreeInfo(copy, snapshot)
    return copy
  }
  try {
    const renewed = hooks(
      "app:offline:resave-init-data",
      {
        ...data,
        rootProjectMetadata: mainSnapshot?.tree.metadata ?? data.rootProjectMetadata,
        projectTreeData: {
          ...projectTreeData,
          mainProjectTreeInfo: withSnapshot(projectTreeData.mainProjectTreeInfo, mainSnapshot),
          auxiliaryProjectTreeInfos: projectTreeData.auxiliaryProjectTreeInfos.map(info =>
            withSnapshot(info, snapshots.get(info.shareId ?? info.rootProject?.id ?? null)),
          ),
        },
      },
      result => result,
    )
    await initializationDataStore.setItem("initializationData", toJson(renewed))
  } catch (error) {
    reportLog(error)
    return
  }
  // Only what the new base holds: others' changes may have arrived while it was written.
  for (const tree of getProjectTrees()) {
    const snapshot = tree.isMainProjectTree ? mainSnapshot : snapshots.get(tree.getShareId())
    if (!snapshot) continue
    const newest = transactionNumber(snapshot.initialMostRecentOperationTransactionId)
    tree.serverRunOperationTransactionQueue.garbageCollectPastOperationTransactions(newest)
    tree.serverRunQueueStart = snapshot.initialMostRecentOperationTransactionId
  }
}
