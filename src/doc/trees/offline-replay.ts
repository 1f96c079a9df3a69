import { reportLog } from "../../org/errors/report"
import { transactionNumber } from "../operations/transactions"
import { InitializationError } from "../storage/initialization-error"
import type { ProjectTree } from "./project-tree"

/**
 * Brings the queue of transactions in line with the tree's base: what the base holds already is dropped. A base that is
 * older than the queue's start (the newer one couldn't be written, on a full disk say) can't be continued by it. The
 * outline then starts as it was, and the service gives a fresh copy.
 */
export function alignServerRunQueue(tree: ProjectTree): void {
  const queue = tree.serverRunOperationTransactionQueue
  const baseId = tree.initialMostRecentOperationTransactionId
  if (transactionNumber(baseId) < transactionNumber(tree.serverRunQueueStart)) {
    reportLog("The stored outline is older than what the server-run queue continues.")
    queue.clear()
    tree.mostRecentOperationTransactionId = baseId
    tree.needsFreshCopy = true
  } else {
    const dropped = queue.garbageCollectPastOperationTransactions(transactionNumber(baseId))
    if (dropped) {
      reportLog(
        `Garbage collected ${dropped} OTs from server-run queue because they are already reflected in base tree.`,
      )
    }
  }
  tree.serverRunQueueStart = baseId
}

/**
 * Brings a tree from its stored base to where the user left it: by what the service has run since, then by what it
 * hasn't run yet. `afterServerRun` sees the tree between the two, when there was anything of the first kind.
 */
export function initializeTreeStateFromUserstorage(tree: ProjectTree, afterServerRun: (() => void) | null): void {
  const baseId = tree.initialMostRecentOperationTransactionId
  const isBaseNewer = transactionNumber(baseId) > transactionNumber(tree.mostRecentOperationTransactionId)
  if (isBaseNewer) tree.mostRecentOperationTransactionId = baseId
  alignServerRunQueue(tree)

  const queue = tree.serverRunOperationTransactionQueue
  const newestId = queue.getMostRecentOperationTransactionId()
  if (newestId !== null) tree.mostRecentOperationTransactionId = String(newestId)
  const { errorEncountered } = tree.operationRunner.reconstructTreeStateFromUserstorageOperations(
    queue.getList(),
    isBaseNewer,
    afterServerRun,
  )
  if (errorEncountered) {
    fail("Error encountered running operations in userstorage queues during initialization.")
  }
  if (tree.hasInFlightOperations() && !tree.pushPollInProgress) {
    fail("Data consistency check failed: in-flight operations without a push-and-poll in progress.")
  }
}

function fail(message: string): never {
  reportLog(message)
  throw new InitializationError(message)
}
