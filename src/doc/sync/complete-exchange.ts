import { reportLog, reportWarn } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import { tagging } from "../../org/ports/tagging"
import { getAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { withoutTokens } from "../../org/util/link-token"
import { toJson } from "../../org/util/to-json"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import { getMainProjectTree, getProjectTrees } from "../lookups/open-trees"
import { OperationQueue } from "../operations/operation-queues"
import { unsentQueueKey } from "../storage/userstorage"
import { addAuxiliaryProjectTree } from "../trees/build-trees"
import type { ProjectTree } from "../trees/project-tree"
import { changeBehindUser } from "../undo/behind-user"
import { clearStacks } from "../undo/undo"
import { lostWords } from "./exchange/lost-words"
import { hasMoreToSend } from "./exchange/portions"
import { completePushAndPoll, resetPushAndPoll } from "./exchange/tree-exchange"
import type { CompletedExchange, PushPollResponse, PushPollResult } from "./exchange/types"
import { readSnapshot, SNAPSHOT_KEY } from "./offline-snapshot"
import { treeOfResult } from "./prepare-reply"
import { isFailedRescue, rescue } from "./rescued-words"

export interface CompletedExchanges {
  /** The worst that has become of a tree, for the user to know. */
  problem: "invalid" | "refused" | "unmergeable" | undefined
  /** Words that would have been lost are on their way to the trash. */
  rescued: boolean
  /** Words that somebody has replaced are there already. */
  overwritten: CompletedExchange["overwritten"]
  /** When to ask again: at once if something is to be sent that needn't wait, soon if something isn't settled. */
  next: "at once" | "soon" | "as usual"
}

/**
 * Lets every tree take over its part of the reply. All that they write reaches the disk as one, together with what
 * `onCompleted` writes.
 */
export function completePushAndPollForAllTrees(
  reply: PushPollResponse,
  isRedo: boolean,
  onCompleted: () => void,
): CompletedExchanges {
  const run = () => completeForAllTrees(reply, isRedo, onCompleted)
  // Not by `changeOutline`: that would store what is queued here only after the transaction.
  return changesStructure(reply) ? changeBehindUser(run) : run()
}

function completeForAllTrees(reply: PushPollResponse, isRedo: boolean, onCompleted: () => void): CompletedExchanges {
  const newTrees = addNewTrees(reply)
  let rescued = false
  const outcomes = localStore.runInTransaction(() => {
    const completed = (reply.results ?? []).map(result => completeTree(result, isRedo))
    for (const tree of getProjectTrees()) {
      // The reply forgot it: what it sent stays in the exchange and is sent again, a mere question isn't.
      if (tree.pushPollInProgress && !tree.hasInFlightOperations()) resetPushAndPoll(tree)
    }
    onCompleted()
    if (reply.results) completed.push(...closeUnopenedLists())
    const found = new Set<string>()
    const words = completed.flatMap(({ lostWords, wordsNotServed }) => wordsNotServed?.(found) ?? lostWords ?? [])
    const losses = completed.filter(({ lostWords, wordsNotServed }) => wordsNotServed || lostWords?.length)
    rescued = rescue(words, () => losses.every(({ areWordsThere }) => areWordsThere?.()))
    return completed
  })
  if (!reply.results) reportWarn("No results in pushPollData")
  // A new list may hold a push that the end of a page has cut off. The next exchange repeats it.
  const stillOpen = getProjectTrees().filter(tree => tree.pushPollInProgress && !newTrees.includes(tree))
  if (stillOpen.length) {
    const ids = stillOpen.map(tree => tree.treeId).join(", ")
    reportWarn(`Push/poll is still in progress after completion. Trees in progress: ${ids}`)
  }

  const has = (outcome: CompletedExchange["outcome"]) => outcomes.some(tree => tree.outcome === outcome)
  const isRefreshed = outcomes.some(tree => tree.isRefreshed)
  if (isRefreshed || newTrees.length || has("closed")) {
    letMirrorsCatchUp()
    tagging.initializeGlobalDescendantTagCounts(getMainProjectTree().getRootProject())
    const zoomedTo = getAppState().currentItem?.projectReference
    if (search.isSearchActive() && zoomedTo?.isValid()) search.rerunSearch(zoomedTo)
    // No operation tells of a list that has closed.
    void shell.rerenderApp()
  }
  if (isRefreshed) clearStacks()
  const isInvalid = !reply.results || stillOpen.length > 0 || has("invalid")
  const problem = has("unmergeable") ? "unmergeable" : isInvalid ? "invalid" : has("refused") ? "refused" : undefined
  // A closed list may have been opened again, or its place brought back, while the service answered.
  const isOpen = isInvalid || has("postponed") || has("closed") || getProjectTrees().some(tree => tree.needsFreshCopy)
  const overwritten = outcomes.find(tree => tree.overwritten)?.overwritten
  const canSend = rescued || getProjectTrees().some(hasMoreToSend)
  return { problem, rescued, overwritten, next: canSend ? "at once" : isOpen ? "soon" : "as usual" }
}

function changesStructure({ results = [], newly_added_shared_project_trees }: PushPollResponse): boolean {
  return (
    Boolean(newly_added_shared_project_trees) ||
    results.some(
      result =>
        result.concurrent_remote_operation_transactions?.length ||
        result.refreshed_project_tree ||
        result.error === "shared_project_does_not_exist",
    )
  )
}

/** Also opens a list anew that was closed before: the service names it when its owner has let the user in again. */
function addNewTrees({ newly_added_shared_project_trees: infos = [] }: PushPollResponse): ProjectTree[] {
  return infos.map(info => addAuxiliaryProjectTree(getAppState().user.id, info))
}

const invalid: CompletedExchange = { outcome: "invalid" }

function completeTree(result: PushPollResult, isRedo: boolean): CompletedExchange {
  const tree = treeOfResult(result)
  if (!tree?.pushPollInProgress) {
    const problem = tree ? "No push/poll in progress for tree" : "No tree found for share ID"
    reportLog(`${problem} ${tree ? tree.treeId : result.share_id}`)
    reportWarn(problem)
    return invalid
  }
  const completed = tryToComplete(tree, result, isRedo)
  const { outcome } = completed
  if (outcome === "invalid" || outcome === "unmergeable") {
    reportLog(`Push/poll returned invalid result for tree ${tree.treeId}`)
    reportWarn('Push/poll returned "invalidResult"')
  }
  if (completed.dropped?.length) {
    const dropped = withoutTokens(JSON.stringify(completed.dropped))
    reportWarn(new Error(`Operations refused by the service: ${dropped}`))
    if (isFailedRescue(completed.dropped)) completed.lostWords = []
  }
  if (outcome === "closed") {
    tree.makeDefunct()
    void forgetSharedList(tree.getShareId()!)
  }
  return completed
}

/** A list may have closed while no page was open. What waits for it is in storage, and no tree sends that any more. */
function closeUnopenedLists(): CompletedExchange[] {
  try {
    const open = new Set(getProjectTrees().map(tree => tree.namespace))
    // Sorted, what was in flight comes before what was pending.
    const stored = localStore
      .keys()
      .flatMap(key => unsentQueueKey.exec(key)?.[1] ?? [])
      .sort()
    const queues = stored.flatMap(name => {
      const [namespace = "", queue = ""] = name.split(".operation_queue.")
      return open.has(namespace) ? [] : new OperationQueue(namespace, queue)
    })
    const written = queues.flatMap(queue => queue.getList())
    if (!written.length) return []
    const closed: CompletedExchange = { outcome: "closed", lostWords: lostWords(written, () => true) }
    for (const queue of queues) queue.clear()
    return [closed]
  } catch (error) {
    reportWarn(error)
    return []
  }
}

/** A fault in one tree neither keeps the others from completing nor comes back with every exchange. */
function tryToComplete(tree: ProjectTree, result: PushPollResult, isRedo: boolean): CompletedExchange {
  try {
    return completePushAndPoll(tree, result, isRedo)
  } catch (error) {
    reportWarn(error)
    tree.needsFreshCopy = true
    return invalid
  }
}

/** Takes a list that the user may no longer see out of what the next start without the service would show. */
async function forgetSharedList(shareId: string): Promise<void> {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return
  try {
    const { data } = (await readSnapshot()) ?? {}
    if (!data) return
    const { projectTreeData } = data
    projectTreeData.auxiliaryProjectTreeInfos = projectTreeData.auxiliaryProjectTreeInfos.filter(
      info => info.shareId !== shareId,
    )
    await initializationDataStore.setItem(SNAPSHOT_KEY, toJson(data))
  } catch (error) {
    reportLog(error)
  }
}
