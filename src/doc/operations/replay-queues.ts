import { reportLog } from "../../org/errors/report"
import type { ProjectTree } from "../trees/project-tree"
import { flattenTransactions } from "./transactions"
import type { Operation, OperationTransaction } from "./types"

/**
 * Brings a tree built from its stored base up to date: first what the service has run since, then what it hasn't run
 * yet. `afterServerRun` sees the tree between the two. False when the stored transactions can't be read.
 */
export function replayQueues(
  tree: ProjectTree,
  transactions: OperationTransaction[],
  amend: boolean,
  afterServerRun: (() => void) | null,
): boolean {
  reportLog("reconstructTreeStateFromUserstorageOperations called")
  const runner = tree.operationRunner
  let operations: Operation[]
  try {
    operations = flattenTransactions(transactions, true)
  } catch (error) {
    reportLog(error)
    return false
  }
  reportLog(`num server-run operations: ${operations.length}`)
  let isComplete = true
  if (operations.length) {
    reportLog("applying server-run")
    // The base holds no deleted items, so one that was brought back since can be missing. The outline starts without it
    // until the service gives a fresh copy.
    const applied = runner.applyOperations(operations, false, false, true)
    isComplete = applied.length === operations.filter(operation => !operation.server_data?.was_noop).length
    if (isComplete) afterServerRun?.()
    else tree.needsFreshCopy = true
  }
  // What doesn't apply to an incomplete outline stays in its queue: it will apply to the fresh copy.
  runner.applyInFlightOperations(amend && isComplete, false, true)
  runner.applyPendingOperations(amend && isComplete, false, true)
  return true
}
