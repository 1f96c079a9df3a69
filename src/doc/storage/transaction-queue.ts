import type { OperationTransaction } from "../operations/types"
import { PersistentQueue } from "./persistent-queue"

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
