import { ioc, reactor } from "../../metal/registries"
import { GUIDE_ITEM_REFERENCES } from "../../org/ports/guides"
import { search } from "../../org/ports/search"
import { plainText } from "../../org/text/plain-text"
import { generateGuid } from "../../org/util/guid"
import { generateRandomId } from "../../org/util/random-id"
import { toJson } from "../../org/util/to-json"
import type { Item, NewItem } from "../classes/item"
import type { Reference } from "../classes/reference"
import { getProjectTrees } from "../lookups/open-trees"
import type { ItemRecord, PermissionLevel } from "../model/item-record"
import type { MetadataPatch } from "../model/metadata-patch"
import { isVirtualProjectId } from "../model/virtual-ids"
import { type JoinedText, mostBetween } from "../rules/join-text"
import { describeSplit } from "../rules/split-text"
import { partsToStore } from "../text/parts-to-store"
import type { ProjectTree } from "../trees/project-tree"
import { getCurrentBatch } from "./current-batch"
import { applyLocalOperation } from "./local-operations"
import { guarded } from "./runner/notify"
import type { OperationData } from "./types"

declare module "../../metal/keys" {
  interface ReactorEvents {
    /** The user has changed an item's name, note or metadata. */
    "Item/applyLocalEdit": { item: Item }
  }
}

const LINK_TOKEN_LENGTH = 16
const EMAIL_TOKEN_LENGTH = 10

const TOO_LONG = "A name or a note holds up to a million characters."

/** Of a text that is too long, the service would refuse all. What doesn't fit becomes new items below. */
export function edit(
  tree: ProjectTree,
  item: Item,
  name: string | null,
  note: string | null,
  metadataPatches: MetadataPatch[],
  metadataInversePatches: MetadataPatch[],
): void {
  const [ownName = null, ...restOfName] = name === null ? [] : partsToStore(name)
  const [ownNote = null, ...restOfNote] = note === null ? [] : partsToStore(note)
  const rest = [...restOfName.map(nm => ({ nm })), ...restOfNote.map(no => ({ nm: "…", no }))]
  if (rest.length) {
    const isDivided = item.createUnder(rest, 0).length > 0
    const fate = isDivided ? "The end of this one is now in a new item below it." : "This one was not changed."
    ioc.maybe("messages")?.showMessage(`${TOO_LONG} ${fate}`)
    if (!isDivided) return
    item.isExpanded = true
  }
  const projectid = item.isSharedRoot && item.id === "None" ? (item.rootProjectId ?? item.id) : item.id
  applyLocalOperation(tree, "edit", {
    projectid,
    metadataPatches,
    metadataInversePatches,
    ...(ownName !== null && { name: ownName }),
    ...(ownNote !== null && { description: ownNote }),
  })
  guarded(() => reactor.fire("Item", "applyLocalEdit", { item }))
}

export function createChild(parent: Item, priority: number): Reference | undefined {
  return ioc("undo").batch.sync(() => parent.createUnder([{ id: generateGuid() }], priority)[0])?.projectReference
}

/** Creates items with everything below them. An id that some item has already is replaced by a new one. */
export function createChildren(
  tree: ProjectTree,
  parent: Item,
  priority: number,
  newItems: (ItemRecord | NewItem | Item)[],
): Reference[] {
  if (!newItems.length) return []
  const open: OpenItems = { always: [], inSearch: [] }
  const guided: ItemRecord[] = []
  const records = recordsToCreate(tree, newItems, open, guided)
  // Operations don't carry what is open, so the tree has to know it before the new items are first looked at. The empty
  // context keeps it apart from a running search.
  tree.setExpandedForProjectIds(open.always, true, [])
  const data: OperationData["bulk_create"] = {
    parentid: parent.id,
    starting_priority: priority,
    project_trees: toJson(records),
  }
  const after = siblingAbove(parent, priority)
  if (after) data.after = after
  const [first] = newItems
  const below = parent.ch[priority]
  if (below && first && "rest" in first && first.rest !== undefined) {
    const split = describeSplit(below.id, below.nm ?? "", first.nm ?? "", first.rest)
    if (split) data.split = split
  }
  if (search.isSearchActive()) data.isForSearch = true
  applyLocalOperation(tree, "bulk_create", data)
  if (data.isForSearch) for (const id of open.inSearch) tree.getItemById(id)!.isExpanded = true
  for (const { id, gid } of guided) GUIDE_ITEM_REFERENCES.set(gid!, tree.getProjectReferenceById(id))
  return records.map(({ id }) => tree.getProjectReferenceById(id))
}

export function remove(tree: ProjectTree, item: Item): void {
  const joined = joinedText(item)
  applyLocalOperation(tree, "delete", { projectid: item.id, ...(joined && { joined }) })
}

/** What the open step has done if it has just put the item's name in front of the one below it. */
function joinedText({ nm }: Item): JoinedText | undefined {
  // What the service has refused may be anything.
  if (typeof nm !== "string" || !nm.trim()) return undefined
  for (const { operation } of getCurrentBatch()?.operationInfos.slice(-mostBetween).reverse() ?? []) {
    const { type, data, undo_data } = operation
    if (type !== "edit" || data.name === undefined) continue
    const below: string = undo_data.previous_name
    const { name, projectid } = data
    return plainText(name) === plainText(nm) + plainText(below) ? { name: nm, below, projectid } : undefined
  }
  return undefined
}

/** Answers the priority that was sent: it counts the siblings without the item itself. */
export function move(tree: ProjectTree, item: Item, parent: Item, priority: number): number {
  if (search.isSearchActive()) item.isCreatedForSearch = true
  const isBefore = item.pa?.id === parent.id && item.priority < priority
  const place = isBefore ? priority - 1 : priority
  const after = siblingAbove(parent, priority, new Set([item.id]))
  applyLocalOperation(tree, "move", { projectid: item.id, parentid: parent.id, priority: place, after })
  return place
}

export function moveTogether(tree: ProjectTree, items: Item[], parent: Item, priority: number): number {
  if (search.isSearchActive()) for (const item of items) item.isCreatedForSearch = true
  const ids = items.map(({ id }) => id)
  const moved = new Set(ids)
  const place = priority - parent.ch.slice(0, priority).filter(({ id }) => moved.has(id)).length
  const after = siblingAbove(parent, priority, moved)
  const projectids_json = JSON.stringify(ids)
  applyLocalOperation(tree, "bulk_move", { projectids_json, parentid: parent.id, priority: place, after })
  return place
}

/** The child that items will stand below when they are put at this place, not counting those that are `moved` there. */
export function siblingAbove(parent: Item, priority: number, moved?: ReadonlySet<string>): string | undefined {
  let place = Math.min(priority, parent.ch.length) - 1
  while (moved?.has(parent.ch[place]?.id ?? "")) place -= 1
  return parent.ch[place]?.id
}

export function addSharedUrl(tree: ProjectTree, item: Item, permissionLevel: PermissionLevel): void {
  const info = item.sharedInfo
  if (!info) throw new Error("'add_shared_url' applied to an item that isn't shared.")
  applyLocalOperation(tree, "add_shared_url", {
    projectid: item.id,
    permission_level: permissionLevel,
    access_token: info.getUrlAccessToken() ?? generateRandomId(LINK_TOKEN_LENGTH),
  })
}

export function addSharedEmail(tree: ProjectTree, item: Item, email: string, permissionLevel: PermissionLevel): void {
  const info = item.sharedInfo
  if (!info) throw new Error("'add_shared_email' applied to an item that isn't shared.")
  applyLocalOperation(tree, "add_shared_email", {
    projectid: item.id,
    shared_email: email,
    permission_level: permissionLevel,
    access_token: info.getInfoForEmail(email)?.access_token ?? generateRandomId(EMAIL_TOKEN_LENGTH),
  })
}

/** The ids of new items that show their children: whenever no search runs, and in the running one. */
interface OpenItems {
  always: string[]
  inSearch: string[]
}

/**
 * The records that a creation carries; `open` takes the ids of those that show their children, `guided` those with a
 * guide id. A loop: a pasted subtree may be thousands of levels deep.
 */
function recordsToCreate(
  tree: ProjectTree,
  newItems: readonly (ItemRecord | NewItem | Item)[],
  open: OpenItems,
  guided: ItemRecord[],
): ItemRecord[] {
  const ct = tree.getCurrentClientTimestamp()
  const taken = new Set<string>()
  const toRecord = (source: any): ItemRecord => {
    const isFree = source.id && !taken.has(source.id) && !isKnown(source.id)
    const id: string = isFree ? source.id : generateGuid()
    taken.add(id)
    const record: ItemRecord = { id, ct, cb: tree.userId }
    if (source.nm != null) record.nm = source.nm
    if (source.no != null) record.no = source.no
    if (typeof source.cp === "number") record.cp = source.cp
    if (source.gid) {
      record.gid = source.gid
      guided.push(record)
    }
    // Of an item, what its own record has: a mirror shows another one's metadata.
    const metadata = source.identity?.ownMetadata ?? source.metadata
    if (metadata && Object.keys(metadata).length) record.metadata = metadata
    const isOpen = Boolean(source.isExpanded || source.expanded)
    if (source.identity?.isExpandedOutsideSearch ?? isOpen) open.always.push(id)
    if (isOpen) open.inSearch.push(id)
    return record
  }
  const records = newItems.map(toRecord)
  const waiting = newItems.map((source, place) => ({ source: source as any, record: records[place]! }))
  for (let pair = waiting.pop(); pair; pair = waiting.pop()) {
    const children: any[] = pair.source.ch ?? []
    if (!children.length) continue
    const childRecords = children.map(toRecord)
    pair.record.ch = childRecords
    for (const [place, source] of children.entries()) waiting.push({ source, record: childRecords[place]! })
  }
  return records
}

function isKnown(id: string): boolean {
  return isVirtualProjectId(id) || getProjectTrees().some(tree => tree.knowAboutProjectId(id))
}
