import { schedulerPort } from "../../org/ports/scheduler"
import type { ProjectTree } from "../trees/project-tree"
import type { Operation } from "./types"

/** By tree, what the running action has left to be queued. */
let waiting: Map<ProjectTree, Operation[]> | undefined

/** Keeps applied operations for the service, and asks for an exchange. */
export function queueOperations(tree: ProjectTree, operations: Operation[]): void {
  queueTogether(() => {
    const list = waiting!.get(tree)
    if (list) list.push(...operations)
    else waiting!.set(tree, operations)
  })
}

/**
 * Runs an action that may apply thousands of operations. They are stored at its end, all at once: one by one, each would
 * write the last chunk of the queue again.
 */
export function queueTogether<T>(action: () => T): T {
  if (waiting) return action()
  const queued = new Map<ProjectTree, Operation[]>()
  waiting = queued
  try {
    return action()
  } finally {
    waiting = undefined
    for (const [tree, operations] of queued) tree.pendingOperationQueue.appendList(operations)
    if (queued.size) {
      schedulerPort.updateSyncState()
      schedulerPort.schedule()
    }
  }
}
