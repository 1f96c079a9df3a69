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

/**
 * Where the service has settled one of the own edits otherwise than this page, its text holds: under what is still to be
 * sent, and also in an item that was deleted since, as undo may bring that back. False when it failed midway.
 */
export function takeOverTexts(tree: ProjectTree, { ops, ...transaction }: OperationTransaction): boolean {
  const settled = new Map<string, Texts>()
  for (const { type, data, server_data } of ops) {
    if (type !== "edit" || server_data?.was_noop) continue
    const { projectid, name, description } = data
    settled.set(projectid, {
      ...settled.get(projectid),
      ...(name != null && { name }),
      ...(description != null && { description }),
    })
  }
  const sent = sentTexts(tree, [...settled.keys()])
  const edits = [...settled].flatMap(([projectid, { name, description }]): Operation<"edit">[] => {
    const texts = sent.get(projectid)
    if (!texts) return []
    if ((name ?? texts.name) === texts.name && (description ?? texts.description) === texts.description) return []
    return [{ type: "edit", data: { projectid, name, description }, client_timestamp: transaction.client_timestamp }]
  })
  if (!edits.length) return true
  reportLog(`taking over ${edits.length} texts`)
  const runner = tree.operationRunner
  let isDone = true
  try {
    runner.undoLocalOperations(tree.getPendingOperationList())
    const live = edits.filter(({ data }) => tree.getItemById(data.projectid))
    runner.applyOperations(flattenTransactions([{ ...transaction, ops: live }]), false)
    for (const { data } of edits) {
      const deleted = tree.getDeletedItemById(data.projectid)
      if (deleted && data.name != null) deleted.name = data.name
      if (deleted && data.description != null) deleted.note = data.description
    }
    fire("merged", { tree, operations: edits })
  } catch (error) {
    reportLog(error)
    isDone = false
  }
  runner.applyPendingOperations(true, true)
  return isDone
}

interface Texts {
  name?: string
  description?: string
}

/** The items' texts without what is still to be sent. */
function sentTexts(tree: ProjectTree, ids: string[]): Map<string, Texts> {
  const sent = new Map<string, Texts>()
  for (const id of ids) {
    const item = tree.getItemById(id) ?? tree.getDeletedItemById(id)
    if (item && !item.isMainDocumentRoot) sent.set(id, { name: item.name, description: item.note })
  }
  for (const { type, data, undo_data } of tree.getPendingOperationList().toReversed()) {
    const texts = type === "edit" && sent.get(data.projectid)
    if (!texts || !undo_data) continue
    texts.name = undo_data.previous_name ?? texts.name
    texts.description = undo_data.previous_description ?? texts.description
  }
  return sent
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
