import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { localStore } from "../../org/storage/local-store"
import { getSharedProjectTreeByShareId } from "../lookups/find-items"
import { getMainProjectTree } from "../lookups/open-trees"
import type { InitializationData } from "../model/initialization-data"
import type { ProjectTreeInfo } from "../model/item-record"
import { isLost } from "../operations/transactions"
import type { ProjectTree } from "../trees/project-tree"
import type { PushPollResponse, PushPollResult } from "./exchange/types"
import { fetchInitializationData } from "./fetch-initialization-data"
import { readSnapshot, writeSnapshot } from "./offline-snapshot"

/** The tree that a result is for. */
export function treeOfResult({ share_id }: PushPollResult): ProjectTree | null {
  return share_id ? getSharedProjectTreeByShareId(share_id) : getMainProjectTree()
}

/**
 * Completes a reply with the fresh copies that its trees need, before any tree takes its part of it. It fails when they
 * can't be had now; the exchange then counts as failed and is repeated.
 */
export async function prepareReply(reply: PushPollResponse): Promise<void> {
  markNeedRefreshedForUnknownUndeletes(reply)
  const lists = new Set([...(reply.newly_added_shared_project_share_ids ?? []), ...listsToOpen()])
  if (lists.size) reply.newly_added_shared_project_share_ids = [...lists]
  if (!needRefreshedProjectTree(reply)) return
  const data = await fetchInitializationData()
  // Another tab may have logged in somebody else since the reply. The next exchange hears of it.
  const { ownerId, dateJoinedTimestampInSeconds: joined } = data.projectTreeData.mainProjectTreeInfo
  const main = getMainProjectTree()
  if (ownerId !== main.ownerId || joined !== main.dateJoinedTimestampInSeconds)
    throw new Error("The outline is another user's")
  attachRefreshedProjectTrees(data, reply)
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return
  const kept = await dataToKeep(data, reply)
  // On disk first: the trees continue from this outline, and a start must find it there. Only where it lacks words that are
  // on this disk, it waits until those are safe.
  if (reply.results?.some(result => result.refreshed_lacks)) void writeSnapshot(kept, isReplyTaken)
  else await writeSnapshot(kept)
}

/** The trees take their parts of the reply as soon as it is prepared. */
async function isReplyTaken() {
  await new Promise(resolve => setTimeout(resolve))
  await localStore.settled()
}

/** Lists that the service didn't have for the user when it was last asked. */
const closedLists = new Set<string>()

/**
 * Lists that have a place in the outline but aren't open: the user has just brought back that place, or the page started
 * from an outline that was stored before they came. The service names only those that come by another way.
 */
function listsToOpen(): string[] {
  const main = getMainProjectTree()
  const isBroughtBack = main.inFlightOperationQueue.containsOperationType("undelete")
  // Asked before it has the place, the service names no list, which would count as closed for good.
  const isPlaceUnsent = main.pendingOperationQueue.containsOperationType("make_shared_subtree_placeholder")
  const mayBeUnknown = (shareId: string) =>
    pageGlobals.FULL_OFFLINE_ENABLED && !isPlaceUnsent && !closedLists.has(shareId)
  return main
    .getSharedSubtreePlaceholders()
    .map(placeholder => placeholder.as!)
    .filter(shareId => !getSharedProjectTreeByShareId(shareId) && (isBroughtBack || mayBeUnknown(shareId)))
}

/**
 * What to keep for a start without the service. A tree that goes on as it is keeps its former base: its deleted items
 * can still come back, and the new base doesn't hold them.
 */
async function dataToKeep(data: InitializationData, { results = [] }: PushPollResponse): Promise<InitializationData> {
  const stored = (await readSnapshot())?.data
  if (!stored) return data
  const isReplaced = (shareId?: string) =>
    results.some(result => (result.share_id ?? undefined) === shareId && result.refreshed_project_tree)
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos, clientId } = data.projectTreeData
  const former = stored.projectTreeData
  return {
    ...data,
    rootProjectMetadata: isReplaced() ? data.rootProjectMetadata : stored.rootProjectMetadata,
    projectTreeData: {
      clientId,
      mainProjectTreeInfo: isReplaced() ? mainProjectTreeInfo : former.mainProjectTreeInfo,
      auxiliaryProjectTreeInfos: auxiliaryProjectTreeInfos.map(info => {
        const goesOn = getSharedProjectTreeByShareId(info.shareId!) && !isReplaced(info.shareId)
        return (goesOn && former.auxiliaryProjectTreeInfos.find(({ shareId }) => shareId === info.shareId)) || info
      }),
    },
  }
}

/** An item that comes back from a deletion the page never saw can only be shown from a fresh copy. */
function markNeedRefreshedForUnknownUndeletes({ results = [] }: PushPollResponse): void {
  for (const result of results) {
    const tree = treeOfResult(result)
    if (!tree || result.error || result.need_refreshed_project_tree) continue
    if (tree.needsFreshCopy) result.need_refreshed_project_tree = true
    if (!result.remote_operations_contain_undelete || !result.concurrent_remote_operation_transactions) continue
    try {
      const transactions = result.concurrent_remote_operation_transactions.map(text => JSON.parse(text))
      if (tree.operationRunner.operationTransactionsContainUndeleteOfUnknownProject(transactions)) {
        result.need_refreshed_project_tree = true
      }
    } catch (error) {
      reportLog(error)
    }
  }
}

function needRefreshedProjectTree(reply: PushPollResponse): boolean {
  if (!reply.results) return false
  const isListAdded = Boolean(reply.newly_added_shared_project_share_ids?.length)
  if (isListAdded) reportLog("Need refreshed trees: shared lists were added")
  const isAsked = reply.results.some(result => result.need_refreshed_project_tree)
  if (isAsked) reportLog("Need refreshed trees: a tree must be replaced")
  return isListAdded || isAsked
}

function attachRefreshedProjectTrees(data: InitializationData, reply: PushPollResponse): void {
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = data.projectTreeData
  const infos = [mainProjectTreeInfo, ...auxiliaryProjectTreeInfos]
  const infoOf = (shareId: string) => infos.find(info => info.shareId === shareId)

  const shareIds = reply.newly_added_shared_project_share_ids ?? []
  for (const shareId of shareIds) if (!infoOf(shareId)) closedLists.add(shareId)
  // The data hold every list that has a place in the outline: a fresh copy of it may bring places that aren't named.
  const added = [...shareIds.flatMap(shareId => infoOf(shareId) ?? []), ...auxiliaryProjectTreeInfos].filter(
    info => !getSharedProjectTreeByShareId(info.shareId!),
  )
  if (added.length) reply.newly_added_shared_project_trees = [...new Set(added)]

  for (const result of reply.results ?? []) {
    if (!result.need_refreshed_project_tree) continue
    const info = result.share_id ? infoOf(result.share_id) : mainProjectTreeInfo
    if (!info) {
      // The list has left the outline, or its owner has closed it, since the service answered.
      result.error = "shared_project_does_not_exist"
      continue
    }
    result.refreshed_project_tree = info.rootProjectChildren
    result.refreshed_root_project = refreshedRoot(info, data.rootProjectMetadata)
    result.refreshed_shared_data = info.sharedData
    if (!result.share_id) result.refreshed_read_states = data.settings?.read_states
    result.refreshed_is_read_only = info.isReadOnly
    const lacks = (id: number | string) => isLost(id, info)
    if (lacks(treeOfResult(result)?.mostRecentOperationTransactionId ?? "None")) result.refreshed_lacks = lacks
    result.new_most_recent_operation_transaction_id = info.initialMostRecentOperationTransactionId
  }
}

function refreshedRoot({ rootProject }: ProjectTreeInfo, metadata: Record<string, unknown> | undefined) {
  const isShared = rootProject !== null
  return Object.assign(rootProject ?? { id: "None", nm: "Home", metadata }, { isRoot: true, isSharedRoot: isShared })
}
