import { hooks, ioc } from "../../../metal/registries"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import {
  CHANGE_GROUPS,
  type FeatureTs,
  featureTime,
  getSubtreeReadState,
  getSubtreeThreshold,
  readStates,
  storedParent,
  subtreeReadStateKey,
} from "../../collaboration"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree, getProjectTrees, ROOT_PROJECTID } from "../../lookups/open-trees"
import { makeOperationWithUndo } from "../../operations/make-operation"
import type { OperationData, OperationTypeHandler } from "../../operations/types"
import { DocumentSettings } from "../../trees/document-settings"
import { changeOutline } from "../../undo/change-outline"
import { counterOfAll, countSubtree, invalidateCounts, latestOf, refreshUnreadState } from "./counters"

/** Read-state key → time, or null to remove the mark. */
type ReadStateChanges = Record<string, FeatureTs | null>

declare module "../../../metal/keys" {
  interface HookValues {
    "operation:markReadUnread": ReadStateChanges
  }
}

/** In seconds. Changes bear the time of writing: what is written offline, or by a slow clock, comes that much later. */
const LONGEST_DELAY = 3 * 86_400

/** The rest is covered by the subtree's mark: thousands would make an operation large. */
const MOST_SINGLE_MARKS = 1000

/** Marks the items themselves read, not what is below them. */
export function markRead(items: Item[]): void {
  setReadStates(new Map(items.map(item => markOf(item.toDestination())).filter(([, ts]) => ts)))
}

/** The subtree's mark stays behind, or it would hide what comes late. Items that changed since get their own. */
export function markSubtreesRead(items: Item[]): void {
  const now = featureTime.toFeatureTimestamp()
  const marks = new Map<string, FeatureTs | null>()
  for (const item of items) {
    const unread = counterOfAll(item)
      .allUnread()
      .flatMap(id => findItemByProjectIdGlobally(id) ?? [])
    const single = unread.map(markOf).sort(([, a], [, b]) => b - a)
    const latestWithoutMark = Math.min(now, single[MOST_SINGLE_MARKS]?.[1] ?? 0)
    const until = Math.max(getSubtreeReadState(item), now - LONGEST_DELAY, latestWithoutMark)
    // Else each start would bring all marks of former years.
    for (const [key, ts] of readStates) if (ts <= until && isInside(item, key)) marks.set(key, null)
    marks.set(subtreeReadStateKey(item.id), until)
    for (const [id, ts] of single) if (ts > until) marks.set(id, ts)
  }
  setReadStates(marks)
}

/** Whether the key marks the item, or something below it. */
function isInside(top: Item, key: string): boolean {
  if (top.isMainDocumentRoot) return true
  let item: Item | null | undefined = findItemByProjectIdGlobally(key.replace(/\.all$/, ""))
  while (item && item !== top) item = storedParent(item)
  return item === top
}

/** Up to the latest change by others that has come. */
function markOf(item: Item): [id: string, FeatureTs] {
  const changes = CHANGE_GROUPS.all.flatMap(kind => kind.changesFromItem(item))
  const latest = latestOf(changes.filter(change => change.madeBySomeoneElse()))
  return [item.id, Math.max(readStates.get(item.id) ?? 0, latest)]
}

/** Read marks travel with the main tree, whatever tree their items live in. */
function setReadStates(marks: Map<string, FeatureTs | null>) {
  if (!marks.size) return
  const data = { read_state_changes: Object.fromEntries(marks) }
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
  const changed = Object.entries(changes).filter(([key, ts]) => (ts || undefined) !== readStates.get(key))
  for (const [key, ts] of changed) {
    if (ts) readStates.set(key, ts)
    else readStates.delete(key)
  }
  for (const [key] of changed) {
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
  const marks = new Map<string, FeatureTs>()
  for (const [item, { from, threshold }] of moved) {
    const destination = item.toDestination()
    if (!item.valid || item.pa === from || getSubtreeReadState(destination) >= threshold) continue
    if (threshold !== getSubtreeThreshold(storedParent(item))) marks.set(subtreeReadStateKey(destination.id), threshold)
  }
  moved.clear()
  if (marks.size) changeOutline(() => setReadStates(marks), { undoStep: "none" })
}
