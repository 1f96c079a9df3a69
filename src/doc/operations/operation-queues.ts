import { PersistentQueue } from "../storage/persistent-queue"
import { mergeOperations } from "./merge"
import type { Operation, OperationTransaction } from "./types"

/** Operations on their way to the service. A burst of typing or moving becomes one entry. */
export class OperationQueue extends PersistentQueue<Operation> {
  constructor(namespace: string, queueName: string) {
    super(namespace, queueName, "operation_queue")
  }

  containsOperationType(type: string): boolean {
    return this.getList().some(operation => operation.type === type)
  }

  protected override collapseItemIntoPreviousItemIfApplicable(previous: Operation, operation: Operation) {
    return mergeOperations(previous, operation)
  }
}

/** Transactions that the service has run since the stored outline was written. */
export class OperationTransactionQueue extends PersistentQueue<OperationTransaction> {
  constructor(namespace: string, queueName: string) {
    super(namespace, queueName, "operation_transaction_queue")
  }

  getMostRecentOperationTransactionId(): number | null {
    return this.getList().at(-1)?.id ?? null
  }

  /** Drops every transaction up to the given id and tells how many those were. */
  garbageCollectPastOperationTransactions(id: number): number {
    const list = this.getList()
    const dropped = list.findLastIndex(transaction => transaction.id <= id) + 1
    if (dropped) this.setList(list.slice(dropped))
    return dropped
  }
}
