/*
 * Collects functions that become methods of ProjectTree once the scripting provider copies them
 * onto its prototype. Most are written with the tree as first parameter and turned into methods by
 * asMethod; those listed bare take no tree and ignore the one they are called on. The getters for
 * name and note answer from the root item only in a shared tree, and otherwise give "Home" or an
 * empty text. Some entries reach into the tree's expansion state and operation queues, so a
 * script's call there changes what the app itself works with.
 */
import type { Item } from "../../classes/item"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import {
  contentsAreVisible,
  currentlySkippingPushPolls,
  notifyContentsAreVisibleMayHaveChanged,
} from "../../lookups/visible-contents"
import type { Operation, OperationTransaction } from "../../operations/types"
import { getPushPollData } from "../../sync/exchange/tree-exchange"
import type { ProjectTree } from "../../trees/project-tree"
import { makeItemRecord, parseItemDataIntoInitializationDataFormat } from "../../trees/tree-snapshot"

/** A function that takes a tree, as a method of it. */
const asMethod = <Values extends unknown[], Result>(action: (tree: ProjectTree, ...values: Values) => Result) =>
  function (this: ProjectTree, ...values: Values): Result {
    // The tree before the dot becomes the first argument and the script's own values follow:
    // `tree.clientTimestampToString(5)` runs the action with the tree and 5. This needs an
    // ordinary function, since an arrow function would not receive the tree as `this`.
    return action(this, ...values)
  }

/**
 * What only scripts call on a tree. Methods that begin or end an exchange aren't among them, since the next exchange
 * would drop what a script had put on its way.
 */
export const treeMethods = {
  findItemByProjectIdGlobally,
  getMainProjectTreeIfReady,
  parseItemDataIntoInitializationDataFormat,
  getTreeId: asMethod(tree => tree.treeId),
  getOwnerId: asMethod(tree => tree.ownerId),
  getShareType: asMethod(tree => tree.shareType),
  getRootProjectId: asMethod(tree => tree.rootProject.id),
  getName: asMethod(tree => (tree.isShared() ? tree.rootProject.name : "Home")),
  getNameInPlainText: asMethod(tree => (tree.isShared() ? tree.rootProject.nameInPlainText : "Home")),
  getNameFragment: asMethod(tree =>
    tree.isShared() ? tree.rootProject.nameFragment : document.createTextNode("Home"),
  ),
  getNote: asMethod(tree => (tree.isShared() ? tree.rootProject.note : "")),
  getNoteInPlainText: asMethod(tree => (tree.isShared() ? tree.rootProject.noteInPlainText : "")),
  getNoteFragment: asMethod(tree => (tree.isShared() ? tree.rootProject.noteFragment : document.createTextNode(""))),
  getIsDefunct: asMethod(tree => tree.isDefunct),
  applyToProjectSubtree: asMethod((tree, top: Item, action: (item: Item) => void) => {
    // Roots are skipped, so a walk that starts at the tree's root hands the action the items below
    // it but not the root itself. The action's return value is ignored and can't end the walk
    // early.
    for (const item of tree.subtreeOf(top)) if (!item.isRoot) action(item)
  }),
  containsSharedProjectWithShareId: asMethod(
    (tree, shareId: string) => tree.getSharedProjectByShareId(shareId) !== undefined,
  ),
  clientTimestampToString: asMethod((tree, timestamp: number) =>
    tree.clientTimestampToDate(timestamp).toLocaleString(),
  ),
  addSubtreeExpansionsToPendingDelta: asMethod((tree, item: Item) => tree.expansion.addSubtreeToDelta(item)),
  initializeExpandedProjects: asMethod(tree => tree.expansion.initialize()),
  readLocalStorageExpandedProjects: asMethod(tree => tree.expansion.readStored()),
  pushPollIsInProgress: asMethod(tree => tree.pushPollInProgress),
  buildInfoFromTree: asMethod(tree => ({ ...makeItemRecord(tree.rootProject), ch: [] })),
  getDeletedProjectIdToProjectMap: asMethod(tree => tree.deletedIdToItemMap),
  setPendingOperationList: asMethod((tree, list: Operation[]) => tree.pendingOperationQueue.setList(list)),
  setInFlightOperationList: asMethod((tree, list: Operation[]) => tree.inFlightOperationQueue.setList(list)),
  operationTransactionsContainUndeleteOfUnknownProject: asMethod((tree, transactions: OperationTransaction[]) =>
    tree.operationRunner.operationTransactionsContainUndeleteOfUnknownProject(transactions),
  ),
  contentsAreVisible: asMethod(contentsAreVisible),
  currentlySkippingPushPolls: asMethod(currentlySkippingPushPolls),
  notifyContentsAreVisibleMayHaveChanged: asMethod(notifyContentsAreVisibleMayHaveChanged),
  getPushPollData: asMethod(getPushPollData),
}
