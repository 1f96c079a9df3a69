import { mergeOperations } from "../operations/merge"
import type { Operation } from "../operations/types"
import type { OperationQueueApi } from "../trees/tree-api"
import { PersistentQueue } from "./persistent-queue"

/** Operations on their way to the service. A burst of typing or moving becomes one entry. */
export class OperationQueue extends PersistentQueue<Operation> implements OperationQueueApi {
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
