import { hooks, ioc } from "../../../metal/registries"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import {
  type FeatureTs,
  featureTime,
  getSubtreeReadState,
  getSubtreeThreshold,
  readStates,
  storedParent,
  subtreeReadStateKey,
} from "../../collaboration"
import { getMainProjectTree, getProjectTrees, ROOT_PROJECTID } from "../../lookups/open-trees"
import { makeOperationWithUndo } from "../../operations/make-operation"
import type { OperationData, OperationTypeHandler } from "../../operations/types"
import { DocumentSettings } from "../../trees/document-settings"
import { changeOutline } from "../../undo/change-outline"
import {
  changesAfter,
  countSubtree,
  invalidateCounts,
  latestOf,
  refreshUnreadState,
  unreadAnnotationsOf,
} from "./counters"

/** Read-state key → time, or null to remove the mark. */
type ReadStateChanges = Record<string, FeatureTs | null>

declare module "../../../metal/keys" {
  interface HookValues {
    "operation:markReadUnread": ReadStateChanges
  }
}

/** Marks the items themselves read, not what is below them. */
export function markRead(items: Item[]): void {
  const now = featureTime.toFeatureTimestamp()
  setReadStates(items.map(item => [item.toDestination().id, Math.max(now, latestOf(unreadAnnotationsOf(item)))]))
}

/**
 * Up to the given time, or all that there is. A change from a device whose clock runs ahead gets a mark of its own: a
 * later mark for the whole subtree would hide what the others do until then.
 */
export function markSubtreesRead(items: Item[], until?: FeatureTs): void {
  const ts = until ?? featureTime.toFeatureTimestamp()
  const ahead = until === undefined ? items.flatMap(item => changesAfter(item, ts)) : []
  setReadStates([...items.map((item): [string, FeatureTs] => [subtreeReadStateKey(item.id), ts]), ...ahead])
}

/** Read marks travel with the main tree, whatever tree their items live in. */
function setReadStates(entries: [key: string, ts: FeatureTs][]) {
  if (!entries.length) return
  const data = { read_state_changes: Object.fromEntries(entries) }
  getMainProjectTree().applyLocalOperationAndAddToPendingQueue("set_read_state", data)
}

export const SetReadStateOperationType: OperationTypeHandler<"set_read_state", OperationData["set_read_state"]> = {
  type: "set_read_state",

  do({ read_state_changes: changes }) {
    const former = Object.keys(changes).map(key => [key, readStates.get(key) ?? null])
    applyReadStateChanges(changes)
    hooks("operation:markReadUnread", changes, undefined)
    return { read_state_changes: Object.fromEntries(former) }
  },

  undo: (data, undoData, clientTimestamp, executedBy) => [
    makeOperationWithUndo("set_read_state", undoData, data, clientTimestamp, executedBy),
  ],
}

/** A mark is kept also when no tree has its item yet: the item's list may come in the same reply. */
export function applyReadStateChanges(changes: ReadStateChanges): void {
  const trees = getProjectTrees()
  for (const [key, ts] of Object.entries(changes)) {
    if ((ts || undefined) === readStates.get(key)) continue
    if (ts) readStates.set(key, ts)
    else readStates.delete(key)
    const id = key.replace(/\.all$/, "")
    // Of two lists that lie in each other, both have the item.
    for (const tree of trees) {
      const item = id !== ROOT_PROJECTID || tree.isMainProjectTree ? tree.getItemById(id) : undefined
      if (item && id === key) refreshUnreadState(item, { isReadMark: true })
      else if (item) countSubtree(item, { isReadMark: true })
    }
  }
  void shell.rerenderApp()
}

export function replaceReadStates(states: Record<string, FeatureTs> = {}): void {
  readStates.clear()
  for (const [key, ts] of Object.entries(states)) if (ts) readStates.set(key, ts)
  invalidateCounts()
}

/** Notes since when the user's own outline tracks changes, unless it knows already. */
export function startChangeTracking(): void {
  const tree = getMainProjectTree()
  if (tree.isShared() || tree.isReadOnly()) return
  const now = tree.getCurrentClientTimestamp()
  const since = DocumentSettings.i.read("searchForChangesAfter")
  if (typeof since === "number" && since <= now) return
  changeOutline(() => DocumentSettings.i.write("searchForChangesAfter", now), { undoStep: "none" })
}

/** Where the items that were moved in this task stood at its beginning. */
const moved = new Map<Item, { from: Item; threshold: FeatureTs }>()

/**
 * Keeps an item read that is moved out of a subtree which was marked as read. The mark is made after the task: a merge
 * takes the user's moves back and does them again, and would drop or double an operation made in its midst.
 */
export function keepReadThroughMove(item: Item, from: Item): void {
  if (!readStates.size || moved.has(item) || isMirror(item) || !ioc.maybe("app:is-initialized")?.()) return
  if (!moved.size) queueMicrotask(markMovedSubtrees)
  moved.set(item, { from, threshold: getSubtreeThreshold(from) })
}

function markMovedSubtrees() {
  const entries: [string, FeatureTs][] = []
  for (const [item, { from, threshold }] of moved) {
    const destination = item.toDestination()
    if (!item.valid || item.pa === from || getSubtreeReadState(destination) >= threshold) continue
    if (threshold !== getSubtreeThreshold(storedParent(item)))
      entries.push([subtreeReadStateKey(destination.id), threshold])
  }
  moved.clear()
  if (entries.length) changeOutline(() => setReadStates(entries), { undoStep: "none" })
}
