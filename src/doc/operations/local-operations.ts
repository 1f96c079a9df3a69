import { LogLine } from "../../org/errors/log-line"
import { reportLog } from "../../org/errors/report"
import { account } from "../../org/ports/account"
import { guides } from "../../org/ports/guides"
import { ProjectTreeReference } from "../lookups/open-trees"
import { isUnused } from "../rules/refusal"
import type { ProjectTree } from "../trees/project-tree"
import { addOperationToCurrentBatch } from "./current-batch"
import { makeOperation, makeOperationWithUndo } from "./make-operation"
import { isLocalOperationType } from "./operation-types"
import { queueOperations } from "./outbox"
import { guarded } from "./runner/notify"
import { treeView } from "./runner/tree-view"
import type { Operation, OperationData, OperationType } from "./types"

/**
 * The one entry of every change that the user makes: applies it, keeps it for undo and queues it for the service.
 *
 * With undo data it is a step of undo or redo, which the undo stacks keep already; false when such a step failed.
 */
export function applyLocalOperation<T extends OperationType>(
  tree: ProjectTree,
  type: T,
  data: OperationData[T],
  undoData: unknown = null,
): boolean {
  const clientTimestamp = tree.getCurrentClientTimestamp()
  const executedBy = tree.userId === tree.ownerId ? null : tree.userId
  const operation = undoData
    ? makeOperationWithUndo(type, data, undoData, clientTimestamp, executedBy)
    : makeOperation(type, data, clientTimestamp, executedBy)
  if (operation.type === "delete" && isUnused(operation.data, treeView(tree))) {
    operation.data = { ...operation.data, unused: true }
  }

  let applied: Operation | undefined
  if (undoData) {
    reportLog(new LogLine("Applying local undo/redo operation: ", operation))
    try {
      applied = apply(tree, operation)
    } catch (error) {
      reportLog(error)
    }
    if (!applied) return false
  } else {
    applied = apply(tree, operation)
    if (!applied) return true
    addOperationToCurrentBatch(applied, new ProjectTreeReference(tree.treeId))
  }

  queueOperations(tree, isLocalOperationType(type) ? [] : [applied])
  guarded(() => guides.fireTrackerEvent(`operation--${type}`))
  const { projectid } = applied.data
  const item = projectid ? tree.getItemById(projectid) : undefined
  if (item?.gid) item.gid = undefined
  return true
}

/** Nothing when the browser extension's page has skipped a failing operation. */
function apply(tree: ProjectTree, operation: Operation): Operation | undefined {
  return tree.operationRunner.applyOperations([operation], !account.isInBrowserExtension())[0]
}
