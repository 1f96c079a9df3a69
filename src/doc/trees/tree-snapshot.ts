import type { Item } from "../classes/item"
import type { ItemRecord, ProjectTreeInfo } from "../model/item-record"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { ProjectTree } from "./project-tree"

/** A tree as it stands, for a start without the service. */
export interface ProjectTreeSnapshot {
  /** The root's record; the children stand beside it. */
  tree: ItemRecord
  rootProjectChildren: ItemRecord[]
  dateJoinedTimestampInSeconds: number
  initialMostRecentOperationTransactionId: string
  initialPollingIntervalInMs: number
  isReadOnly: boolean
  expandedProjects: string[]
  shareId: string | null
  shareType: "url" | "email" | null
}

const DEFAULT_POLLING_INTERVAL_IN_MS = 36_000_000

export function takeSnapshot(tree: ProjectTree): ProjectTreeSnapshot {
  return {
    tree: { ...makeItemRecord(tree.rootProject), ch: [] },
    rootProjectChildren: parseItemDataIntoInitializationDataFormat(tree.rootProject).ch ?? [],
    dateJoinedTimestampInSeconds: tree.dateJoinedTimestampInSeconds,
    initialMostRecentOperationTransactionId: tree.mostRecentOperationTransactionId,
    initialPollingIntervalInMs: tree.pollingIntervalInMs || DEFAULT_POLLING_INTERVAL_IN_MS,
    isReadOnly: tree.readOnly,
    expandedProjects: [...tree.expansion.expandedProjects.keys()],
    shareId: tree.getShareId(),
    shareType: tree.shareType as ProjectTreeSnapshot["shareType"],
  }
}

/** Writes a snapshot back into what a tree is built from. */
export function applySnapshotToTreeInfo(info: ProjectTreeInfo, snapshot: ProjectTreeSnapshot): void {
  const { tree, expandedProjects, shareId, shareType, ...rest } = snapshot
  const isOwnDocument = tree.id === "None" && tree.nm === "Home"
  Object.assign(info, rest)
  info.rootProject = isOwnDocument ? null : tree
  info.serverExpandedProjectsList = expandedProjects
  if (shareId) info.shareId = shareId
  else delete info.shareId
  if (shareType) info.shareType = shareType
  else delete (info as Partial<ProjectTreeInfo>).shareType
}

/** An item's record with the records of everything below it, or with an empty list in place of its children. */
export function parseItemDataIntoInitializationDataFormat(top: Item, withoutChildren = false): ItemRecord {
  const record = makeItemRecord(top)
  if (top.ch) record.ch = []
  if (withoutChildren) return record
  const waiting = [{ item: top, record }]
  for (let pair = waiting.pop(); pair; pair = waiting.pop()) {
    for (const child of storedChildren(pair.item)) {
      const childRecord = makeItemRecord(child)
      if (child.ch) childRecord.ch = []
      pair.record.ch!.push(childRecord)
      if (child.ch?.length) waiting.push({ item: child, record: childRecord })
    }
  }
  return record
}

/** The children that the item's record has. Items shown inside a mirror are made by the page. */
export function storedChildren(item: Item): readonly Item[] {
  const [first] = item.ch ?? []
  return first && !isVirtualProjectId(first.id) ? item.ch : []
}

/** What is stored of an item itself. */
export function makeItemRecord(item: Item): ItemRecord {
  const { id, nm, no, cp, ct, lm, lmb, as, archived_count, shared_info } = item
  const own = item.identity
  const values: Record<string, unknown> = { id, nm, no, cp, ct, cb: own.cb, lm, lmb, as, archived_count }
  const record: Record<string, unknown> = {}
  for (const key in values) if (values[key] != null) record[key] = values[key]

  const metadata = own.ownMetadata.toJSON()
  if (Object.keys(metadata).length) record.metadata = metadata
  // A copy: the settings change in place, while the record may wait to be written.
  if (shared_info) record.shared = structuredClone(shared_info.rawItemSharedInfo)
  return record as unknown as ItemRecord
}
