import { LogLine } from "../../org/errors/log-line"
import { reportLog } from "../../org/errors/report"
import type { ProjectTreeInfo } from "../model/item-record"
import type { Operation, OperationTransaction } from "./types"

/**
 * The operations of the transactions in one list. A transaction's time and executor replace those of its operations,
 * which are changed in place.
 */
export function flattenTransactions(transactions: readonly OperationTransaction[], log = false): Operation[] {
  const operations: Operation[] = []
  for (const transaction of transactions) {
    if (log) reportLog(new LogLine("remote operation transaction: ", transaction))
    for (const operation of transaction.ops) {
      operation.client_timestamp = transaction.client_timestamp
      if (transaction.ex != null) operation.executed_by = transaction.ex
      operations.push(operation)
    }
  }
  return operations
}

/** Transaction ids travel as texts and compare as numbers; "None" comes before the first. */
export function transactionNumber(id: string | number | null | undefined): number {
  return id == null || id === "None" ? -1 : Number(id)
}

/** Whether the service has lost this transaction, because an older copy of its data was put back. */
export function isLost(id: string | number, info: ProjectTreeInfo): boolean {
  const { restorations = [], initialMostRecentOperationTransactionId } = info
  const number = transactionNumber(id)
  if (number > transactionNumber(initialMostRecentOperationTransactionId)) return true
  return restorations.some(([newest, next]) => number > newest && number < next)
}
