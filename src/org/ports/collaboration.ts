import type { Reference } from "../../doc/classes/reference"
import type { OperationQueueApi } from "../../doc/trees/tree-api"
import { definePort } from "../../metal/port"

/** What sync and the runner ask of sharing and the updates feed. */
export interface CollaborationPort {
  applyReadStateChanges(changes: Record<string, number | null>): void
  refreshShareDialogFor(item: Reference): void
  refreshShareDialogAfterPush(inFlight: OperationQueueApi, failed: boolean): void
}

export const collaboration = definePort<CollaborationPort>("collaboration", {
  applyReadStateChanges: () => {},
  refreshShareDialogFor: () => {},
  refreshShareDialogAfterPush: () => {},
})
