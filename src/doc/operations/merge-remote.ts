import { reportLog } from "../../org/errors/report"
import { idsOfRecords } from "../rules/refusal"
import type { ProjectTree } from "../trees/project-tree"
import { fire } from "./runner/notify"
import { flattenTransactions } from "./transactions"
import type { Operation, OperationTransaction } from "./types"

/**
 * Brings others' changes under the user's own ones: takes back what the service hasn't confirmed, applies the
 * transactions and does the own operations again on top, as the service does. False when it failed midway.
 */
export function mergeRemoteTransactions(
  tree: ProjectTree,
  transactions: OperationTransaction[],
  notAppliedOnServerForRedo: boolean,
): boolean {
  reportLog("applyConcurrentRemoteOperationTransactions called")
  const runner = tree.operationRunner
  let isMerged = true
  let hasRemoteOperations = false
  try {
    const remote = flattenTransactions(transactions, true)
    reportLog(`num remote operations: ${remote.length}`)
    for (const [name, list] of [
      ["pending", tree.getPendingOperationList()],
      ["in-flight", tree.getInFlightOperationList()],
    ] as const) {
      if (!list.length) continue
      reportLog(`undoing ${name}`)
      runner.undoLocalOperations(list)
    }
    if (remote.length) {
      reportLog("applying remote")
      runner.applyOperations(remote, runner.throwsErrors)
      hasRemoteOperations = true
      const own = notAppliedOnServerForRedo ? tree.getInFlightOperationList() : []
      fire("merged", { tree, operations: remote, own })
    }
  } catch (error) {
    // The user's own operations are applied again all the same, and none leaves its queue: what fails on this
    // half-merged outline may well apply to a whole one.
    reportLog(error)
    isMerged = false
  }
  if (notAppliedOnServerForRedo && isMerged) {
    reportLog("NOT applying in-flight because operations not applied on server for redo")
  } else {
    runner.applyInFlightOperations(hasRemoteOperations, true)
  }
  runner.applyPendingOperations(hasRemoteOperations, true)
  return isMerged
}

/** The service names new shares, and gives links that an undo brought back their former token. */
export function takeOverSharing(tree: ProjectTree, transaction: OperationTransaction): void {
  try {
    for (const { type, data } of transaction.ops) {
      if (type !== "share" && type !== "add_shared_url") continue
      const info = tree.getItemById(data.projectid)?.sharedInfo
      if (!info) continue
      if (type === "share" && data.share_id) info.setShareId(data.share_id)
      if (type === "add_shared_url" && data.access_token && info.isSharedViaUrl()) {
        info.shareViaUrl(info.getUrlSharingPermissionLevel()!, data.access_token)
      }
    }
  } catch (error) {
    reportLog(error)
  }
}

/** Where the service has settled one of the own edits otherwise than this page, its text holds. */
export function takeOverTexts(tree: ProjectTree, { ops, ...transaction }: OperationTransaction): void {
  const texts = new Map<string, { name?: string; description?: string }>()
  for (const { type, data, server_data } of ops) {
    if (type !== "edit" || server_data?.was_noop) continue
    const { projectid, name, description } = data
    texts.set(projectid, {
      ...texts.get(projectid),
      ...(name != null && { name }),
      ...(description != null && { description }),
    })
  }
  // Texts with edits that are still to be sent are left alone: the service merges those edits with its own text.
  for (const { type, data } of tree.getPendingOperationList()) if (type === "edit") texts.delete(data.projectid)
  const edits = [...texts].flatMap(([projectid, { name, description }]): Operation[] => {
    const item = tree.getItemById(projectid)
    if (!item || item.isMainDocumentRoot) return []
    if ((name ?? item.name) === item.name && (description ?? item.note) === item.note) return []
    return [{ type: "edit", data: { projectid, name, description }, client_timestamp: transaction.client_timestamp }]
  })
  if (!edits.length) return
  reportLog(`taking over ${edits.length} texts`)
  tree.operationRunner.applyOperations(flattenTransactions([{ ...transaction, ops: edits }]), false)
  fire("merged", { tree, operations: edits })
}

/** Others bring back an item that this page has never seen: only a fresh copy of the tree can show it. */
export function undeletesUnknownItem(tree: ProjectTree, transactions: OperationTransaction[]): boolean {
  try {
    const undeleted: string[] = []
    const created = new Set<string>()
    for (const { type, data, server_data } of flattenTransactions(transactions)) {
      if (server_data?.was_noop) continue
      if (type === "undelete") undeleted.push(data.projectid)
      else if (type === "create") created.add(data.projectid)
      else if (type === "bulk_create") {
        for (const id of idsOfRecords(JSON.parse(data.project_trees))) created.add(id)
      }
    }
    return undeleted.some(id => !tree.knowAboutProjectId(id) && !created.has(id))
  } catch (error) {
    reportLog(error)
    return false
  }
}
