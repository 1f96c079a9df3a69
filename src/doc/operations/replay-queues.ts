import { reportLog } from "../../org/errors/report"
import type { ProjectTree } from "../trees/project-tree"
import { flattenTransactions } from "./transactions"
import type { OperationTransaction } from "./types"

/**
 * Brings a tree built from its stored base up to date: first what the service has run since, then what it hasn't run
 * yet. `afterServerRun` sees the tree between the two. False when it failed.
 */
export function replayQueues(
  tree: ProjectTree,
  transactions: OperationTransaction[],
  amend: boolean,
  afterServerRun: (() => void) | null,
): boolean {
  reportLog("reconstructTreeStateFromUserstorageOperations called")
  const runner = tree.operationRunner
  try {
    const operations = flattenTransactions(transactions, true)
    reportLog(`num server-run operations: ${operations.length}`)
    if (operations.length) {
      reportLog("applying server-run")
      runner.applyOperations(operations, runner.throwsErrors, false, true)
      afterServerRun?.()
    }
  } catch (error) {
    reportLog(error)
    return false
  }
  runner.applyInFlightOperations(amend, false, true)
  runner.applyPendingOperations(amend, false, true)
  return true
}
