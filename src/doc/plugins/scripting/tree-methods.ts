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
import { parseItemDataIntoInitializationDataFormat } from "../../trees/tree-snapshot"

/** A function that takes a tree, as a method of it. */
const asMethod = <Values extends unknown[], Result>(action: (tree: ProjectTree, ...values: Values) => Result) =>
  function (this: ProjectTree, ...values: Values): Result {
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
  getIsDefunct: asMethod(tree => tree.isDefunct),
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
