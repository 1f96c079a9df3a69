/*
 * Applies the operations that share an item, by link or by address, and takes them back. An apply
 * function finds the item, has before note its stamp and sharing, then changes sharedInfo and lets
 * finish stamp the item and refresh the share dialog. The notes must be taken first, since the
 * change overwrites what they hold. Later restoreSharing puts previous_shared back whole, while
 * the other undo fields describe just the step itself. A follower's own level takes a shorter
 * path: tellsOwnLevel adapts the tree, and the operation has no undo data.
 */
import { collaboration } from "../../../org/ports/collaboration"
import type { Item } from "../../classes/item"
import { AccessLevel } from "../../model/access-level"
import { ItemSharedInfo } from "../../model/item-shared-info"
import type { ProjectTree } from "../../trees/project-tree"
import { setLastModified } from "../item-data"
import type { Operation } from "../types"
import { type Application, type Apply, previousStamp } from "./apply"
import { getItemByIdOrThrow } from "./find-item"
import { guarded, runHook } from "./notify"
import { stamp } from "./stamp"

export const applyShareOperation: Apply<"share"> = (data, by) => {
  const item = getItemByIdOrThrow(by.tree, data.projectid)
  const undoData = before(item)
  item.sharedInfo ??= new ItemSharedInfo()
  if (data.share_id) item.sharedInfo.setShareId(data.share_id)
  by.tree.registerAddedSharedProject(item)
  finish(item, by)
  return undoData
}

export const applyUnshareOperation: Apply<"unshare"> = (data, by) => {
  const item = getItemByIdOrThrow(by.tree, data.projectid)
  const undoData = before(item)
  item.sharedInfo = null
  by.tree.registerRemovedSharedProject(item)
  finish(item, by)
  // The hook runs last, so its listeners get an item whose sharedInfo is already null.
  runHook("operation:unshare", { item })
  return undoData
}

export const applyAddSharedUrlOperation: Apply<"add_shared_url"> = (data, by) => {
  if (tellsOwnLevel(data, by)) return null
  const { item, info } = sharedItem(data, by)
  const undoData: Record<string, unknown> = before(item)
  // Set only if a link existed: a first link leaves the field out, which sets it apart from a
  // change of level.
  if (info.isSharedViaUrl()) undoData.previous_permission_level = info.getUrlSharingPermissionLevel()
  // The inverse of a new level brings no token: the link's present one stays.
  info.shareViaUrl(data.permission_level, data.access_token ?? info.getUrlAccessToken() ?? undefined)
  finish(item, by)
  return undoData
}

export const applyRemoveSharedUrlOperation: Apply<"remove_shared_url"> = (data, by) => {
  const { item, info } = sharedItem(data, by)
  const undoData = {
    ...before(item),
    permission_level: info.getUrlSharingPermissionLevel(),
    access_token: info.getUrlAccessToken(),
  }
  info.removeSharedUrl()
  finish(item, by)
  return undoData
}

export const applyAddSharedEmailOperation: Apply<"add_shared_email"> = (data, by) => {
  if (tellsOwnLevel(data, by)) return null
  const { item, info } = sharedItem(data, by)
  const undoData: Record<string, unknown> = before(item)
  const former = info.getInfoForEmail(data.shared_email)
  if (former) undoData.previous_permission_level = former.permission_level
  info.shareViaEmail()
  info.addSharedEmail(data.shared_email, data.permission_level, data.access_token)
  finish(item, by)
  return undoData
}

export const applyRemoveSharedEmailOperation: Apply<"remove_shared_email"> = (data, by) => {
  const { item, info } = sharedItem(data, by)
  // The address must have an entry: without one this line throws, before anything has changed.
  const { permission_level, access_token, user_id } = info.getInfoForEmail(data.shared_email)!
  const undoData: Record<string, unknown> = { ...before(item), permission_level, access_token }
  if (user_id != null) undoData.user_id = user_id
  info.removeSharedEmail(data.shared_email)
  finish(item, by)
  return undoData
}

export const applyRegisterSharedEmailUserOperation: Apply<"register_shared_email_user"> = (data, by) => {
  const { item, info } = sharedItem(data, by)
  const undoData: Record<string, unknown> = before(item)
  const former = info.getSharedEmailUserId(data.access_token)
  if (former !== null) undoData.previous_user_id = former
  info.registerSharedEmailUser(data.access_token, data.user_id ?? null)
  finish(item, by)
  return undoData
}

/** An inverse brings back only part of the settings, so a merge restores them as they were. */
function before(item: Item) {
  const { sharedInfo } = item
  // The copy keeps later changes to the live sharing out of the undo data. An unshared item gets
  // null and not undefined, because restoreSharing reads undefined as an operation that isn't
  // about sharing.
  return { ...previousStamp(item), previous_shared: sharedInfo ? structuredClone(sharedInfo.rawItemSharedInfo) : null }
}

/** Takes back what an unsent operation changed in an item's sharing. False for other operations. */
export function restoreSharing(tree: ProjectTree, { data, undo_data: undo }: Operation): boolean {
  if (undo?.previous_shared === undefined) return false
  const item = getItemByIdOrThrow(tree, data.projectid!)
  // Copied once more, so that changes to the item don't reach the undo data. Null stays null and
  // leaves the item unshared.
  item.sharedInfo = undo.previous_shared && new ItemSharedInfo(structuredClone(undo.previous_shared))
  if (item.sharedInfo) tree.registerAddedSharedProject(item)
  else tree.registerRemovedSharedProject(item)
  setLastModified(item, undo.previous_last_modified, undo.previous_last_modified_by)
  return true
}

/** Followers who may not share hear of their new level by an operation on the root. */
function tellsOwnLevel(data: any, { tree }: Application): boolean {
  if (data.projectid !== "None" || tree.rootProject.hasAdminAccessPermission) return false
  // Works in both directions: a read level locks the tree, and any other level opens it for
  // writing.
  tree.readOnly = data.permission_level === AccessLevel.READ_ACCESS
  // What a browser has translated while it could only be read would be saved from now on.
  for (const item of [tree.rootProject, ...tree.idToItemMap.values()]) item.markChanged()
  return true
}

function sharedItem(data: any, { tree }: Application): { item: Item; info: ItemSharedInfo } {
  const item = getItemByIdOrThrow(tree, data.projectid)
  // Callers count on the item being shared already: nothing is created here, unlike in
  // applyShareOperation.
  return { item, info: item.sharedInfo! }
}

function finish(item: Item, by: Application) {
  stamp(item, by)
  // A quiet application still stamps the item and only leaves the dialog alone.
  if (!by.quiet) guarded(() => collaboration.refreshShareDialogFor(item.projectReference))
}
