import type { ItemRecord, UserId } from "../../doc/model/item-record"
import { marksComment } from "../../doc/rules/comment-mark"
import { makesMirror } from "../../doc/rules/item-maker"
import { hasOwnContent } from "../../doc/rules/own-content"
import { patched } from "../../doc/rules/patched"
import { idsOfRecords } from "../../doc/rules/refusal"
import type { Access } from "../outline/documents"
import { isShareOperation } from "../outline/share-operations"
import { rootId, type StoredOutline } from "../outline/stored-outline"
import type { PushedOperation } from "./push-schema"

/** The operation with the shared item's own id wherever the follower's page names the root of its tree. */
export function named(data: any, root: string): any {
  const result = { ...data }
  if (result.projectid === rootId) result.projectid = root
  if (result.parentid === rootId) result.parentid = root
  return result
}

/**
 * Whether somebody may run this operation, as the outline stands now: every rule about it is asked here, for owners and
 * followers alike. `access` is "owner" in the user's own outline, and undefined for a follower who has lost the list.
 * `cameAt` tells since when the follower has it.
 */
export function mayRun(
  { type, data, isTooLarge }: PushedOperation,
  user: UserId,
  access: Access | "owner" | undefined,
  outline: StoredOutline,
  cameAt: () => number,
): boolean {
  const isForService = type.endsWith("_team_space")
  if (isTooLarge || isForService || !access) return false
  if (access !== "owner" && !isWithinList(type, data, access, outline, cameAt)) return false
  return !rewritesComment(type, data, user, outline)
}

/** Whether the operation stays inside the follower's list, and their level allows it there. */
function isWithinList(
  type: string,
  data: any,
  { share, level }: Access,
  outline: StoredOutline,
  cameAt: () => number,
): boolean {
  const isInside = (id: unknown) => typeof id === "string" && outline.isInside(id, share.item)
  // What went before somebody came is none of his business.
  const wasThere = (deleted: string) =>
    outline.deletedFrom(deleted).includes(share.id) && outline.deletedAt(deleted) > cameAt()
  // A new item takes the place of a deleted one with its id, which the owner could then never restore. With the same short
  // id as another one it would take its address, and get what the owner writes there.
  const mayTake = (id: string) => {
    if (outline.hasNamesake(id)) return false
    const deletedWith = outline.deletedWith(id)
    // The header above an item's comments has the same id whoever makes it, and no words.
    return deletedWith === null || wasThere(deletedWith) || outline.record(id)?.metadata?.layoutMode === "cmnt-c"
  }
  const isBelow = (id: unknown) => id !== share.item && isInside(id)
  // Pages put what is written in a mirror below its original. Whatever lies below the mirror itself, they don't show.
  const mayHold = (id: unknown) =>
    isInside(id) && (outline.childrenOf(id as string).length > 0 || !isMirror(outline.record(id as string)))
  if (isShareOperation(type)) return level === 3 && isInside(data.projectid)
  if (level < 2) return false

  switch (type) {
    case "edit":
      if (data.projectid === share.item && changesKind(data)) return false
      // Replies become comments right after they were made. Of any other row, only its maker could change the text again.
      return isInside(data.projectid) && (!makesComment(data) || isInComment(data.projectid, outline))
    case "complete":
    case "uncomplete":
      return isInside(data.projectid)
    case "create":
      return mayHold(data.parentid) && mayTake(data.projectid)
    case "bulk_create":
      return mayHold(data.parentid) && idsOfRecords(JSON.parse(data.project_trees)).every(mayTake)
    case "delete":
      return isBelow(data.projectid)
    case "undelete":
      // Where it was deleted from counts: its former parent may have moved since.
      return wasThere(data.projectid) && mayHold(data.parentid ?? outline.parentOf(data.projectid))
    case "move":
      return isBelow(data.projectid) && mayHold(data.parentid)
    case "bulk_move": {
      const nearest = outline.nearestOf([share.item])
      const isMovable = (id: unknown) => typeof id === "string" && id !== share.item && nearest(id) !== undefined
      return mayHold(data.parentid) && idsIn(data.projectids_json).every(isMovable)
    }
    default:
      return false
  }
}

/**
 * Whether this would change the text, the note or the type of a comment that somebody else wrote, or of an item in its
 * text. Not even the list's owner may: only delete it. All else in the metadata is open, since pages note there what
 * links to an item or has moved it.
 */
function rewritesComment(type: string, data: any, user: UserId, outline: StoredOutline): boolean {
  if (type !== "edit" || !changesWords(data)) return false
  const item = outline.record(data.projectid)
  return item !== undefined && (item.cb ?? outline.document) !== user && isInComment(data.projectid, outline)
}

function isInComment(id: string, outline: StoredOutline): boolean {
  for (const above of outline.pathOf(id)) if (marksComment(outline.record(above)?.metadata ?? {})) return true
  return false
}

const makesComment = ({ metadataPatches = [] }: any) => marksComment(patched({}, metadataPatches))

/** As a mirror, or as the place of comments or backlinks, the list would hide from its owner. */
const changesKind = ({ metadataPatches = [] }: any) =>
  /"(originalId|isMirrorRoot|isVirtualRoot|isReferencesRoot|backlink|cmnt|cmnt-c)"/.test(
    JSON.stringify(metadataPatches),
  )

const isMirror = (item: ItemRecord | undefined) =>
  /"(originalId|isMirrorRoot|backlink)":/.test(JSON.stringify(item?.metadata ?? {})) &&
  !hasOwnContent(item!, item!.metadata)

const typeKeys = new Set<unknown>(["layoutMode", "fmt", "cmnt", undefined])

const changesWords = ({ name, description, metadataPatches = [] }: any) =>
  name !== undefined ||
  description !== undefined ||
  makesMirror(metadataPatches) ||
  metadataPatches.some(({ path }: any) => typeKeys.has(path[0]))

function idsIn(json: string): unknown[] {
  try {
    const ids = JSON.parse(json)
    return Array.isArray(ids) ? ids : [null]
  } catch {
    return [null]
  }
}
