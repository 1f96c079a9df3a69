import { reportLog } from "../../../org/errors/report"
import { account } from "../../../org/ports/account"
import { shell } from "../../../org/ports/shell"
import { updateState } from "../../../org/state/store"
import { getCurrentItem } from "../../lookups/current-item"
import type { OutlineView } from "../../rules/outline-view"
import { refusal } from "../../rules/refusal"
import type { ProjectTree } from "../../trees/project-tree"
import { invertOperation } from "../invert"
import { copyOperationWithUndo, requiredField } from "../make-operation"
import { mergeRemoteTransactions, takeOverSharing, undeletesUnknownItem } from "../merge-remote"
import type { OperationQueue } from "../operation-queues"
import { getOperationType } from "../operation-types"
import { loadRefreshedTree, type RefreshedTree } from "../refresh-tree"
import { replayQueues } from "../replay-queues"
import { onCurrentTexts } from "../seen-texts"
import type { Operation, OperationTransaction, OperationType } from "../types"
import type { Apply } from "./apply"
import { applyBulkCreateOperation, applyCreateOperation, noteTakenBack } from "./create"
import { applyDeleteOperation, applyUndeleteOperation } from "./delete"
import { applyCompleteOperation, applyEditOperation, applyUncompleteOperation } from "./edit"
import { isWaiting, keptForService, waiting } from "./kept-for-service"
import { applyBulkMoveOperation, applyMoveOperation } from "./move"
import { fire } from "./notify"
import { applyMakeSharedSubtreePlaceholderOperation, unmakePlaceholder } from "./placeholder"
import {
  applyAddSharedEmailOperation,
  applyAddSharedUrlOperation,
  applyRegisterSharedEmailUserOperation,
  applyRemoveSharedEmailOperation,
  applyRemoveSharedUrlOperation,
  applyShareOperation,
  applyUnshareOperation,
  restoreSharing,
} from "./share"
import { treeView } from "./tree-view"

const builtIn: { [T in OperationType]?: Apply<T> } = {
  edit: applyEditOperation,
  create: applyCreateOperation,
  bulk_create: applyBulkCreateOperation,
  complete: applyCompleteOperation,
  uncomplete: applyUncompleteOperation,
  delete: applyDeleteOperation,
  undelete: applyUndeleteOperation,
  move: applyMoveOperation,
  bulk_move: applyBulkMoveOperation,
  share: applyShareOperation,
  unshare: applyUnshareOperation,
  add_shared_url: applyAddSharedUrlOperation,
  remove_shared_url: applyRemoveSharedUrlOperation,
  add_shared_email: applyAddSharedEmailOperation,
  remove_shared_email: applyRemoveSharedEmailOperation,
  register_shared_email_user: applyRegisterSharedEmailUserOperation,
  make_shared_subtree_placeholder: applyMakeSharedSubtreePlaceholderOperation,
}

/** Changes one tree by operations. Nothing else changes a tree's structure or its items' stored fields. */
export class OperationRunner {
  private view: OutlineView | undefined
  private dropped: Operation[] = []

  constructor(private readonly tree: ProjectTree) {}

  /** Errors end a list, except in the browser extension's page, which rather shows an older outline than none. */
  get throwsErrors(): boolean {
    return !account.isInBrowserExtension()
  }

  /**
   * Applies the operations in order and answers copies that carry the data to undo them. A failing one ends the list
   * with its error; with `throwOnError` off it is left out of the answer.
   */
  applyOperations(operations: readonly Operation[], throwOnError = true, asRedo = false, quiet = false): Operation[] {
    const applied = operations.flatMap(operation => this.tryToApply(operation, throwOnError, asRedo, quiet) ?? [])
    this.finishBatch()
    return applied
  }

  /** Takes applied operations back, the last one first. */
  undoLocalOperations(operations: readonly Operation[]): void {
    for (const operation of operations.toReversed()) {
      if (isWaiting(operation) || restoreSharing(this.tree, operation)) continue
      if (operation.type === "make_shared_subtree_placeholder") unmakePlaceholder(this.tree, operation.data.projectid)
      else for (const inverse of exactInverse(operation)) this.tryToApply(inverse, this.throwsErrors, false, false)
      noteTakenBack(this.tree, operation)
    }
    this.finishBatch()
  }

  /** Brings in what others changed: by their transactions or, where those don't suffice, by a fresh copy of the tree. */
  applyConcurrentRemoteOperationTransactionsOrRefreshProjectTree(
    transactions: OperationTransaction[] | null,
    refreshedTree: RefreshedTree | null,
    needRefreshedProjectTree = false,
    notAppliedOnServerForRedo = false,
  ): { errorEncountered: boolean; loadedRefreshedProjectTree: boolean } {
    if (!refreshedTree && transactions?.length === 0 && !notAppliedOnServerForRedo) {
      return { errorEncountered: false, loadedRefreshedProjectTree: false }
    }
    if (needRefreshedProjectTree || !transactions) {
      if (!refreshedTree) return { errorEncountered: true, loadedRefreshedProjectTree: false }
      return { ...this.loadRefreshedProjectTree(refreshedTree), loadedRefreshedProjectTree: true }
    }
    return {
      ...this.applyConcurrentRemoteOperationTransactions(transactions, notAppliedOnServerForRedo),
      loadedRefreshedProjectTree: false,
    }
  }

  applyConcurrentRemoteOperationTransactions(
    transactions: OperationTransaction[],
    notAppliedOnServerForRedo = false,
  ): { errorEncountered: boolean } {
    return { errorEncountered: !mergeRemoteTransactions(this.tree, transactions, notAppliedOnServerForRedo) }
  }

  loadRefreshedProjectTree(refreshedTree: RefreshedTree): { errorEncountered: boolean } {
    loadRefreshedTree(this.tree, refreshedTree)
    return { errorEncountered: false }
  }

  /** Does the operations that are being sent again. With `amend` the queue takes over the copies made now. */
  applyInFlightOperations(amend: boolean, asRedo = false, quiet = false): void {
    this.applyQueue("in-flight", this.tree.inFlightOperationQueue, amend, asRedo, quiet)
  }

  applyPendingOperations(amend: boolean, asRedo = false, quiet = false): void {
    this.applyQueue("pending", this.tree.pendingOperationQueue, amend, asRedo, quiet)
  }

  reconstructTreeStateFromUserstorageOperations(
    transactions: OperationTransaction[],
    amend = false,
    afterServerRun: (() => void) | null = null,
  ): { errorEncountered: boolean } {
    return { errorEncountered: !replayQueues(this.tree, transactions, amend, afterServerRun) }
  }

  updateShareIdsFromServerRunOperationsIfApplicable(transaction: OperationTransaction): void {
    takeOverSharing(this.tree, transaction)
  }

  operationTransactionsContainUndeleteOfUnknownProject(transactions: OperationTransaction[]): boolean {
    return undeletesUnknownItem(this.tree, transactions)
  }

  /** The unsent operations that have left their queue since the last call, because they no longer apply. */
  takeDropped(): Operation[] {
    const { dropped } = this
    this.dropped = []
    return dropped
  }

  private applyQueue(name: string, queue: OperationQueue, amend: boolean, asRedo: boolean, quiet: boolean) {
    reportLog(`applying ${name}`)
    let isWhole = true
    const applied = queue.getList().flatMap(operation => {
      const done = this.tryToApply(onCurrentTexts(operation, this.tree), false, asRedo, quiet)
      if (done) return done
      isWhole = false
      if (!amend) return waiting(operation)
      const kept = keptForService(operation, this.tree)
      if (!kept.length) this.dropped.push(operation)
      return kept
    })
    this.finishBatch()
    // The queue stays unless an operation has failed: the next merge mustn't try to take back what isn't there.
    if (!amend && isWhole) return
    if (amend) reportLog(`(amending ${name} operations because they were run over a new baseline tree)`)
    queue.setList(applied)
  }

  private tryToApply(operation: Operation, throwOnError: boolean, asRedo: boolean, quiet: boolean): Operation | null {
    if (operation.server_data?.was_noop) return null
    try {
      return copyOperationWithUndo(operation, this.apply(operation, asRedo, quiet))
    } catch (error) {
      if (throwOnError) throw error
      reportLog(error)
      return null
    }
  }

  private apply(operation: Operation, asRedo: boolean, quiet: boolean): unknown {
    const type: OperationType = requiredField(operation, "type")
    const data = requiredField(operation, "data")
    const clientTimestamp: number | null = requiredField(operation, "client_timestamp")
    const executedBy = operation.executed_by ?? null

    const apply = Object.hasOwn(builtIn, type) ? builtIn[type] : undefined
    if (apply) {
      // The service asks the same rules, so that both refuse the same operations and end with the same outline.
      this.view ??= treeView(this.tree)
      const reason = refusal(operation, this.view)
      if (reason) throw new Error(reason)
      return apply(data, { tree: this.tree, clientTimestamp, executedBy, quiet, asRedo })
    }
    const handler = getOperationType(type)
    // Never undefined: that marks an operation that hasn't been applied.
    if (handler) return handler.do(data, clientTimestamp, executedBy, quiet) ?? null
    reportLog(`Unrecognized operation type: '${type}'`)
    return null
  }

  private finishBatch() {
    followZoomedItem()
    fire("batchApplied", {})
    shell.rerenderApp()
  }
}

/**
 * Operations may put a new object in an item's place: an own creation comes back as the service's, say, when the answer
 * to its push was lost. A page that went on drawing the old one would never show a change again.
 */
function followZoomedItem() {
  const zoomed = getCurrentItem()
  const held = zoomed?.projectTree?.getItemById(zoomed.id)
  if (held && held !== zoomed) updateState({ currentItem: held })
}

/** The inverse that restores the very state before the operation, as a merge needs it. */
function exactInverse(operation: Operation): Operation[] {
  reportLog(`inverting: ${operation.type}`)
  const inverses = invertOperation(operation)
  const { exactPatches } = operation.undo_data ?? {}
  const [first] = inverses
  if (exactPatches && first?.type === "edit") first.data.metadataPatches = exactPatches
  return inverses
}
