import type { Reference } from "../../doc/classes/reference"
import type { OperationQueue } from "../../doc/operations/operation-queues"
import { definePort } from "../../metal/port"

/** What sync and the runner ask of sharing and the updates feed. */
export interface CollaborationPort {
  /** A fresh copy of the user's outline came with all his read marks. */
  replaceReadStates(states: Record<string, number>): void
  refreshShareDialogFor(item: Reference): void
  refreshShareDialogAfterPush(inFlight: OperationQueue, failed: boolean): void
}

export const collaboration = definePort<CollaborationPort>("collaboration", {
  replaceReadStates: () => {},
  refreshShareDialogFor: () => {},
  refreshShareDialogAfterPush: () => {},
})
