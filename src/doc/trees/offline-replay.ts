import { reportLog } from "../../org/errors/report"
import { transactionNumber } from "../operations/transactions"
import { InitializationError } from "../storage/initialization-error"
import type { ProjectTree } from "./project-tree"

/** Drops the stored transactions that the tree's base holds already. */
export function dropReflectedTransactions(tree: ProjectTree): void {
  const baseId = transactionNumber(tree.initialMostRecentOperationTransactionId)
  const dropped = tree.serverRunOperationTransactionQueue.garbageCollectPastOperationTransactions(baseId)
  if (dropped) {
    reportLog(`Garbage collected ${dropped} OTs from server-run queue because they are already reflected in base tree.`)
  }
}

/**
 * Brings a tree from its stored base to where the user left it: by what the service has run since, then by what it
 * hasn't run yet. `afterServerRun` sees the tree between the two, when there was anything of the first kind.
 */
export function initializeTreeStateFromUserstorage(tree: ProjectTree, afterServerRun: (() => void) | null): void {
  const baseId = tree.initialMostRecentOperationTransactionId
  const isBaseNewer = transactionNumber(baseId) > transactionNumber(tree.mostRecentOperationTransactionId)
  if (isBaseNewer) tree.mostRecentOperationTransactionId = baseId
  dropReflectedTransactions(tree)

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
