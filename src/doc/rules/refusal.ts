import type { ItemRecord } from "../model/item-record"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { Operation, OperationData } from "../operations/types"
import type { OutlineView } from "./outline-view"

/**
 * Why an operation must not run on this outline, or nothing when it may. Asked before anything changes, so an
 * operation is refused as a whole or not at all. The page and the service ask alike: an operation that only one of them
 * refused would leave two different outlines. Types without a rule of their own always run.
 */
export function refusal({ type, data }: Operation, outline: OutlineView): string | undefined {
  if (!Object.hasOwn(requiredFields, type)) return undefined
  for (const field of requiredFields[type as keyof typeof requiredFields]) {
    if (Reflect.get(data, field) === undefined) return `Expected field '${field}' not found.`
  }

  switch (type) {
    case "edit":
    case "complete":
    case "uncomplete":
    case "share":
      return missing(data.projectid, outline)
    case "unshare": {
      const share = data.unused && outline.shareOf(data.projectid)
      return share && (share.byLink || share.emails.length)
        ? "Somebody has access to the item."
        : missing(data.projectid, outline)
    }
    case "create":
      return creationRefusal([data.projectid], data.parentid, outline)
    case "bulk_create": {
      const ids = recordIds(data.project_trees)
      return ids ? creationRefusal(ids, data.parentid, outline) : "Unreadable field 'project_trees'."
    }
    case "delete":
      if (data.unused && !isUnused(data, outline)) return "Somebody has written in the item."
      return (
        missing(data.projectid, outline, true) ??
        (outline.parentOf(data.projectid) === null ? "Delete operation assumes item has a parent" : undefined)
      )
    case "undelete":
      return undeletionRefusal(data, outline)
    case "move":
      return moveRefusal([data.projectid], data, outline)
    case "bulk_move": {
      const ids = idList(data.projectids_json)
      return ids ? moveRefusal(ids, data, outline) : "Unreadable field 'projectids_json'."
    }
    case "make_shared_subtree_placeholder":
      return placeholderRefusal(data.projectid, data.added_shared_project_share_id, outline)
    default:
      return shareRefusal(type, data, outline)
  }
}

/** Whether an item holds nothing, but for a name that now stands in front of the one below it. */
export function isUnused({ projectid: id, joined }: OperationData["delete"], outline: OutlineView): boolean {
  const { nm, no, metadata } = outline.record(id) ?? {}
  const isJoined = joined && outline.isLive(joined.projectid ?? id)
  // What a mirror shows isn't in it.
  const isLeaf = !outline.isPlaceholder(id) && outline.childrenOf(id).every(isVirtualProjectId)
  return isLeaf && ![isJoined ? "" : nm, no].join("").trim() && !metadata?.s3File
}

/** All ids in the records, children included, in reading order. A loop, since outlines are thousands of levels deep. */
export function idsOfRecords(records: readonly ItemRecord[]): string[] {
  const ids: string[] = []
  const waiting = [...records].reverse()
  for (let record = waiting.pop(); record; record = waiting.pop()) {
    ids.push(record.id)
    const children = record.ch ?? []
    for (let place = children.length - 1; place >= 0; place--) waiting.push(children[place]!)
  }
  return ids
}

const requiredFields = {
  edit: ["projectid"],
  create: ["projectid", "parentid", "priority"],
  bulk_create: ["parentid", "starting_priority", "project_trees"],
  complete: ["projectid"],
  uncomplete: ["projectid"],
  delete: ["projectid"],
  undelete: ["projectid"],
  move: ["projectid", "parentid"],
  bulk_move: ["projectids_json", "parentid"],
  share: ["projectid"],
  unshare: ["projectid"],
  add_shared_url: ["projectid", "permission_level"],
  remove_shared_url: ["projectid"],
  add_shared_email: ["projectid", "shared_email", "permission_level", "access_token"],
  remove_shared_email: ["projectid", "shared_email"],
  register_shared_email_user: ["projectid", "access_token"],
  make_shared_subtree_placeholder: ["projectid", "added_shared_project_share_id"],
}

function missing(id: string, outline: OutlineView, allowPlaceholder = false): string | undefined {
  if (!outline.isLive(id)) return "No project tree object matching projectid"
  if (!allowPlaceholder && outline.isPlaceholder(id)) {
    return `Tried to perform disallowed operation on placeholder with projectid ${id}`
  }
  return undefined
}

function creationRefusal(ids: string[], parentId: string, outline: OutlineView): string | undefined {
  const seen = new Set<string>()
  for (const id of ids) {
    if (seen.has(id) || outline.isLive(id)) return `Trying to create project with already-existing projectid ${id}`
    seen.add(id)
  }
  return missing(parentId, outline)
}

function undeletionRefusal(data: any, outline: OutlineView): string | undefined {
  const { projectid: id, parentid, priority } = data
  if (parentid === null) {
    if (!outline.isFollowed) return "Encountered parentid of null for undelete operation on main tree."
  } else if (priority === undefined) return "Expected field 'priority' not found."

  const formerParent = outline.parentOf(id)
  if (outline.isLive(id) || formerParent === null) return `No deleted project with projectid ${id}`
  // Brought back alone, it would show twice once the larger item comes back too.
  const deletedWith = outline.deletedWith(id)
  if (deletedWith !== null && deletedWith !== id) return `Deleted as a part of ${deletedWith}: ${id}`
  return parentid === null ? undefined : missing(parentid ?? formerParent, outline)
}

function moveRefusal(ids: string[], { parentid, priority }: any, outline: OutlineView): string | undefined {
  if (parentid === null) {
    if (!outline.isFollowed) return "Encountered parentid of null for move operation on main tree."
  } else {
    if (priority === undefined) return "Expected field 'priority' not found."
    const problem = missing(parentid, outline)
    if (problem) return problem
  }
  const moved = new Set(ids)
  if (moved.size < ids.length) return "Move names an item twice"
  for (const id of ids) {
    const problem = missing(id, outline, true)
    if (problem) return problem
    if (outline.parentOf(id) === null) return "moveData assumes items have parents"
  }
  // Two people's crossing moves would each put one item into the other and cut both off from the root.
  const path = parentid === null ? undefined : outline.pathOf(parentid)
  const around = path && ids.find(id => path.has(id))
  return around && `Trying to move ${around} into itself`
}

function shareRefusal(type: string, data: any, outline: OutlineView): string | undefined {
  const problem = missing(data.projectid, outline)
  if (problem) return problem
  const share = outline.shareOf(data.projectid)
  switch (type) {
    case "add_shared_url":
    case "add_shared_email":
      // Followers who may not share see no settings at the root: there it only tells them their new level.
      if (!share && !(outline.isFollowed && data.projectid === "None")) {
        return `'${type}' applied to an item that isn't shared.`
      }
      return undefined
    case "remove_shared_url":
      return share?.byLink ? undefined : `'${type}' applied to an item that isn't shared by url.`
    default:
      if (!share?.emails.length) return `'${type}' applied to an item that isn't shared by email.`
      if (type === "remove_shared_email" && !share.emails.includes(data.shared_email)) {
        return `'${type}' applied to item that isn't shared for the given email.`
      }
      return undefined
  }
}

function placeholderRefusal(id: string, shareId: string, outline: OutlineView): string | undefined {
  if (outline.isFollowed) return "Trying to run make_shared_subtree_placeholder in a shared tree."
  const problem = missing(id, outline)
  if (problem) return problem
  for (const above of outline.pathOf(id)) {
    if (above !== id && outline.shareOf(above)) {
      return "Trying to run make_shared_subtree_placeholder on a project with a shared ancestor."
    }
  }
  if (outline.childrenOf(id).length) {
    return "Trying to run make_shared_subtree_placeholder on a project with children."
  }
  const shown = outline.standsFor(shareId)
  if (shown === null) return undefined
  return outline.isPlaceholder(shown)
    ? "Trying to add a shared subtree that's already been added."
    : "Trying to add the user's own shared subtree to their account."
}

function recordIds(json: unknown): string[] | undefined {
  const records = parsedList(json)
  return records?.every(record => typeof record === "object" && record !== null)
    ? idsOfRecords(records as ItemRecord[])
    : undefined
}

function idList(json: unknown): string[] | undefined {
  const ids = parsedList(json)
  return ids?.every(id => typeof id === "string") ? (ids as string[]) : undefined
}

function parsedList(json: unknown): unknown[] | undefined {
  try {
    const list = JSON.parse(json as string)
    return Array.isArray(list) ? list : undefined
  } catch {
    return undefined
  }
}
