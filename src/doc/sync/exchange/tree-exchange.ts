import { reportLog } from "../../../org/errors/report"
import { collaboration } from "../../../org/ports/collaboration"
import { plainText } from "../../../org/text/plain-text"
import type { NewItem } from "../../classes/item"
import { takeOverTexts } from "../../operations/merge-remote"
import { isWaiting } from "../../operations/runner/kept-for-service"
import { withSeenTexts } from "../../operations/seen-texts"
import type { Operation, OperationTransaction } from "../../operations/types"
import type { ProjectTree } from "../../trees/project-tree"
import { isFailedRescue } from "../rescued-words"
import { partHeld } from "./held-texts"
import { lostWords, noteWords } from "./lost-words"
import { notePortionTaken, portionToSend, sendFewerOperations } from "./portions"
import type { CompletedExchange, PushPollData, PushPollResult } from "./types"

/**
 * Enters a tree into an exchange: what waits to be sent becomes what is on its way. It stays so, through restarts too,
 * until the service has answered, since only the very same data can be sent again without being run twice.
 */
export function beginPushAndPoll(tree: ProjectTree): PushPollData {
  tree.pushPollInProgress = true
  tree.mostRecentOperationTransactionIdWhenPushPollInitiated = tree.mostRecentOperationTransactionId
  // An item may also be missing until the fresh copy comes.
  const isDeleted = (id: string) => !tree.getItemById(id) && !tree.needsFreshCopy
  const { sendable, held } = partHeld(tree, tree.getPendingOperationList(), isDeleted)
  const portion = portionToSend(tree, sendable)
  tree.inFlightOperationQueue.setList(sendable.slice(0, portion))
  tree.pendingOperationQueue.setList([...sendable.slice(portion), ...held])
  tree.pendingExpandedProjectsDelta.copyTo(tree.inFlightExpandedProjectsDelta)
  tree.pendingExpandedProjectsDelta.clear()
  return getPushPollData(tree)!
}

/** What the exchange in progress sends for the tree; null outside one. */
export function getPushPollData(tree: ProjectTree): PushPollData | null {
  if (!tree.pushPollInProgress) return null
  const newest = tree.mostRecentOperationTransactionId
  const initiatedAt = tree.mostRecentOperationTransactionIdWhenPushPollInitiated
  const data: PushPollData = { most_recent_operation_transaction_id: newest }
  if (initiatedAt !== null && initiatedAt !== newest) {
    data.most_recent_operation_transaction_id_when_pushpoll_initiated = initiatedAt
  }
  if (tree.hasInFlightOperations()) data.operations = tree.getInFlightOperationList().map(toSend)
  if (!tree.inFlightExpandedProjectsDelta.isEmpty()) {
    data.project_expansions_delta = tree.inFlightExpandedProjectsDelta.getDict()
  }
  const shareId = tree.getShareId()
  if (shareId) data.share_id = shareId
  return data
}

/**
 * The service makes no use of undo data. With the text that it replaces, the edit of a long text could be too large to be
 * sent, though the text itself isn't.
 */
function toSend(operation: Operation): Operation {
  const { undo_data, ...sent } = withSeenTexts(operation)
  return JSON.stringify(undo_data ?? null).length > 1_000 ? sent : { ...sent, undo_data }
}

/** Takes a tree out of an exchange that came to nothing: what was on its way waits again, before what came later. */
export function resetPushAndPoll(tree: ProjectTree): void {
  tree.inFlightOperationQueue.prependTo(tree.pendingOperationQueue)
  tree.pendingExpandedProjectsDelta.setValue({
    ...tree.inFlightExpandedProjectsDelta.getDict(),
    ...tree.pendingExpandedProjectsDelta.getDict(),
  })
  leaveExchange(tree)
}

/** Takes a tree out of an exchange that the service has answered. */
function resetPushAndPollAfterSave(tree: ProjectTree): void {
  leaveExchange(tree)
  tree.lastPushPollCompleteTimestamp = Date.now()
}

function leaveExchange(tree: ProjectTree) {
  tree.pushPollInProgress = false
  tree.mostRecentOperationTransactionIdWhenPushPollInitiated = null
  tree.inFlightOperationQueue.clear()
  tree.inFlightExpandedProjectsDelta.clear()
}

/** Takes over the service's answer for one tree, merging what others changed under the tree's own changes. */
export function completePushAndPoll(tree: ProjectTree, result: PushPollResult, isRedo: boolean): CompletedExchange {
  const isPush = tree.hasInFlightOperations()
  reportLog(`completing ${isPush ? "push" : "poll"} for tree ${tree.treeId}`)
  const completed = result.error ? refused(tree, result.error, isPush, isRedo) : merged(tree, result, isPush, isRedo)
  const { outcome } = completed
  const isInvalid = outcome === "invalid" || outcome === "unmergeable"
  if (isPush) {
    collaboration.refreshShareDialogAfterPush(tree.inFlightOperationQueue, isInvalid || outcome === "refused")
  }

  if (outcome === "postponed" || outcome === "divided" || (isInvalid && !isPush)) resetPushAndPoll(tree)
  // An answer that can't be read doesn't tell whether the operations were run: only the same push, repeated, can.
  else if (!isInvalid) resetPushAndPollAfterSave(tree)
  return completed
}

function refused(tree: ProjectTree, error: string, isPush: boolean, isRedo: boolean): CompletedExchange {
  reportLog(`Server error: ${error}`)
  if (error === "account_is_busy") {
    reportLog("Account was busy - will try again later.")
    // The first attempt may have been run.
    return { outcome: isPush && isRedo ? "invalid" : "postponed" }
  }
  const dropped = tree.getInFlightOperationList()
  if (error === "shared_project_does_not_exist" && tree.isAuxiliary()) {
    const written = [...dropped, ...tree.getPendingOperationList()]
    // Should the list be opened again one day, these would overwrite what others have written there since.
    tree.pendingOperationQueue.clear()
    // Nor may this device keep what the user can no longer see.
    tree.serverRunOperationTransactionQueue.clear()
    return { outcome: "closed", dropped, lostWords: lostWords(written, () => true) }
  }
  if (!isPush) return { outcome: "invalid" }
  // The service has run none of them because of one. The others needn't be lost with it.
  if (sendFewerOperations(tree)) return { outcome: "divided" }
  tree.needsFreshCopy = true
  return { outcome: "refused", dropped, lostWords: lostWords([...dropped, ...textsToCome(tree)], () => true) }
}

function merged(tree: ProjectTree, result: PushPollResult, isPush: boolean, isRedo: boolean): CompletedExchange {
  const answer = read(result, isPush && !isRedo)
  if (typeof answer === "string") {
    reportLog(`Invalid push/poll result: ${answer}`)
    return { outcome: "invalid" }
  }
  const { newestId, remote, serverRun } = answer
  noteItemsBelow(tree)
  const runner = tree.operationRunner
  const refreshed = result.refreshed_project_tree && {
    refreshedRootProject: result.refreshed_root_project ?? { id: tree.rootProject.id },
    refreshedRootProjectChildren: result.refreshed_project_tree,
    refreshedSharedData: result.refreshed_shared_data,
    refreshedReadStates: result.refreshed_read_states,
  }
  const losesWordsOf = ({ ops }: OperationTransaction) =>
    ops.some(({ server_data }) => server_data?.lost_words_of === tree.userId)
  const wordsNotServed = result.refreshed_lacks && noteWords(tree, result.refreshed_lacks)
  // Known before the own edits are done again: what the service will refuse isn't merged.
  tree.readOnly = result.refreshed_is_read_only ?? tree.readOnly
  const { errorEncountered, loadedRefreshedProjectTree: isRefreshed } =
    runner.applyConcurrentRemoteOperationTransactionsOrRefreshProjectTree(
      remote,
      refreshed ?? null,
      result.need_refreshed_project_tree,
      isRedo && isPush && !serverRun,
    )
  if (errorEncountered) {
    // The stored state must stay one that a start can replay, so nothing of this answer is kept: a fresh copy of the
    // tree takes its place.
    tree.needsFreshCopy = true
    return { outcome: "unmergeable" }
  }
  if (isPush) notePortionTaken(tree)
  tree.mostRecentOperationTransactionId = newestId
  tree.pollingIntervalInMs = tree.getPollingIntervalInMs()
  if (serverRun) runner.updateShareIdsFromServerRunOperationsIfApplicable(serverRun)
  if (isRefreshed) {
    tree.needsFreshCopy = false
    // The stored outline was fetched with the fresh copy and holds all this already.
    tree.serverRunOperationTransactionQueue.clear()
    tree.serverRunQueueStart = newestId
    if (wordsNotServed) {
      // What was still to be written in items that are gone is among their words.
      const isWritten = (operation: Operation) => isWaiting(operation) && /edit|create/.test(operation.type)
      tree.pendingOperationQueue.setList(tree.getPendingOperationList().filter(operation => !isWritten(operation)))
      runner.takeDropped()
    }
  } else {
    tree.serverRunOperationTransactionQueue.appendList(serverRun ? [...remote, ...byTime(serverRun)] : remote)
    const areTextsSettled = !serverRun || takeOverTexts(tree, serverRun)
    // What was only kept for the service doesn't show here, so the page can't tell what has become of it.
    if (!areTextsSettled || tree.getInFlightOperationList().some(isWaiting)) tree.needsFreshCopy = true
  }

  const lostWords = wordsNotServed ? [] : wordsNotRun(tree, serverRun, isRefreshed)
  return {
    outcome: "merged",
    isRefreshed,
    ...(wordsNotServed ? { wordsNotServed } : { lostWords }),
    ...(lostWords.length && { areWordsThere: findInJoined(tree, lostWords) }),
    overwritten: serverRun && losesWordsOf(serverRun) ? "here" : remote.some(losesWordsOf) ? "elsewhere" : undefined,
  }
}

/** What this device wrote in places that are gone, and what was refused while they were. */
function wordsNotRun(tree: ProjectTree, serverRun: OperationTransaction | null, isRefreshed: boolean): NewItem[] {
  const isGone = (id: string) => !tree.getItemById(id) || tree.isReadOnly()
  // Its maker may have moved an item into a comment, whose text is nobody else's.
  const isClosed = (id: string) => {
    const item = tree.getItemById(id)
    return isGone(id) || (!item?.isRoot && item?.isReadOnly() === true)
  }
  // A push that was repeated may get no answer to its operations: any of them may have been refused.
  const notRun = serverRun?.ops.filter(({ server_data }) => server_data?.was_noop) ?? tree.getInFlightOperationList()
  // What was refused for another reason, such as its size, ends here: as rescued words it was refused again.
  const isHopeless = serverRun !== null && isFailedRescue(notRun)
  const refused = isRefreshed && !isHopeless ? notRun : []
  const toCome = refused.length ? textsToCome(tree).filter(({ data }) => isClosed(data.projectid!)) : []
  const written = [...refused, ...toCome, ...tree.operationRunner.takeDropped()]
  return lostWords(written, ({ id, parentId, record }) => {
    if (parentId ? isGone(parentId) : isClosed(id)) return true
    // The place may be back by the time of the fresh copy, without what was refused meanwhile.
    if (!serverRun) return false
    const item = tree.getItemById(id)
    const has = (text: string, words = "") => plainText(text).includes(plainText(words))
    return !item || (!parentId && (record.ch.length > 0 || !has(item.name, record.nm) || !has(item.note, record.no)))
  })
}

type ItemBelow = { id: string; name: string }
/** For each item with an unsent edit the one below it, as it was before others' changes came. */
const below = new WeakMap<ProjectTree, Map<string, ItemBelow>>()

function noteItemsBelow(tree: ProjectTree) {
  const former = below.get(tree)
  const now = new Map<string, ItemBelow>()
  for (const { type, data } of tree.getUnsavedOperationList()) {
    if (type !== "edit") continue
    const id = data.projectid!
    const next = tree.getItemById(id)?.nextSibling
    const noted = next ? { id: next.id, name: plainText(next.name) } : former?.get(id)
    if (noted) now.set(id, noted)
  }
  below.set(tree, now)
}

/**
 * Others may have joined the item with the one below it. Whoever was writing in it goes on there, with his words. To be
 * asked once that has happened.
 */
function findInJoined(tree: ProjectTree, words: NewItem[]): () => boolean {
  const joined = [...(below.get(tree)?.values() ?? [])]
  const isThere = ({ nm = "", no, ch }: NewItem) => {
    const text = plainText(nm)
    const hasIt = ({ id, name }: ItemBelow) =>
      !name.includes(text) && plainText(tree.getItemById(id)?.name ?? "").includes(text)
    return !no && !ch?.length && joined.some(hasIt)
  }
  return () => words.every(isThere)
}

/** Edits that empty each text that a waiting one replaces: the service hasn't decided on that one yet. */
function textsToCome(tree: ProjectTree): Operation[] {
  return tree.getPendingOperationList().flatMap(operation => {
    if (operation.type !== "edit") return []
    const { projectid, name, description } = operation.data
    return { ...operation, data: { projectid, name: name && "", description: description && "" } }
  })
}

/**
 * The answer to a push is one transaction, though days of work offline may lie in it. Replayed under its one time, all
 * items would have been completed today.
 */
function byTime(transaction: OperationTransaction): OperationTransaction[] {
  const parts: OperationTransaction[] = []
  for (const operation of transaction.ops) {
    const client_timestamp = operation.client_timestamp ?? transaction.client_timestamp
    if (parts.at(-1)?.client_timestamp !== client_timestamp) parts.push({ ...transaction, client_timestamp, ops: [] })
    parts.at(-1)!.ops.push(operation)
  }
  return parts
}

/** The answer's texts as records, or what is wrong with it. */
function read(result: PushPollResult, mustHaveRun: boolean) {
  const newestId = result.new_most_recent_operation_transaction_id
  const remoteTexts = result.concurrent_remote_operation_transactions
  const serverRunText = result.server_run_operation_transaction_json
  if (!newestId) return "no new transaction id"
  if (mustHaveRun && !serverRunText) return "no transaction for the operations sent"
  if (result.need_refreshed_project_tree && !result.refreshed_project_tree) return "no refreshed tree"
  if (!remoteTexts && !result.refreshed_project_tree) return "neither transactions nor a refreshed tree"
  try {
    return {
      newestId,
      remote: (remoteTexts ?? []).map((text): OperationTransaction => JSON.parse(text)),
      serverRun: serverRunText ? (JSON.parse(serverRunText) as OperationTransaction) : null,
    }
  } catch (error) {
    return String(error)
  }
}
