import { localStore } from "../../../org/storage/local-store"
import { formatTimeAgo } from "../../../org/time/format-time-ago"
import { getProjectTrees } from "../../lookups/open-trees"
import type { ProjectTree } from "../../trees/project-tree"
import { isHeld } from "./held-texts"
import { beginPushAndPoll, getPushPollData, resetPushAndPoll } from "./tree-exchange"
import type { PushPollData } from "./types"

/** Enters the trees that take part into an exchange. */
export function beginPushAndPollForAllTrees(takesPart: (tree: ProjectTree) => boolean): PushPollData[] {
  return localStore.runInTransaction(() => getProjectTrees().filter(takesPart).map(beginPushAndPoll))
}

/** What the exchange in progress sends: the very same whenever it is sent again. */
export function getPushPollDataForAllTrees(): PushPollData[] {
  return getProjectTrees().flatMap(tree => getPushPollData(tree) ?? [])
}

export function resetPushAndPollForAllTrees(): void {
  localStore.runInTransaction(() => {
    for (const tree of getProjectTrees()) if (tree.pushPollInProgress) resetPushAndPoll(tree)
  })
}

export function anyPushPollInProgress(): boolean {
  return getProjectTrees().some(tree => tree.pushPollInProgress)
}

/** Whether there is anything that the next exchange can send. */
export function anyProjectTreeHasPendingOperations(): boolean {
  return getProjectTrees().some(tree => tree.getPendingOperationList().some(operation => !isHeld(operation)))
}

export function anyProjectTreeHasInFlightOperations(): boolean {
  return getProjectTrees().some(tree => tree.hasInFlightOperations())
}

/** Whether the service lacks anything but texts that are held back. */
export const isAnythingToSend = (): boolean =>
  anyProjectTreeHasInFlightOperations() || anyProjectTreeHasPendingOperations()

/** When an exchange last succeeded; null without trees. */
export function getLastPushPollCompleteTimestampForAllTrees(): number | null {
  const times = getProjectTrees().map(tree => tree.getLastPushPollCompleteTimestamp())
  return times.length ? Math.max(...times) : null
}

export const getTimeSinceLastSave = (): string =>
  formatTimeAgo(Date.now() - getLastPushPollCompleteTimestampForAllTrees()!)
