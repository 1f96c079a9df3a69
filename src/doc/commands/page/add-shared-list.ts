/*
 * Brings shared lists into the user's own outline in two ways. One asks the server to add the list
 * that the page shows, and answers an address or throws. The other trades an access token for an
 * id, loads that list's tree if it isn't open yet, and then puts a placeholder where the link
 * stood, or deletes the link when the list already has a place. Each request leaves the user time
 * to edit, so the link's item is checked again afterwards.
 */
import { getCurrentlyFocusedContent } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { ajax } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { view } from "../../../org/ports/view"
import type { Reference } from "../../classes/reference"
import { getSharedProjectTreeByShareId } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import type { ProjectTreeInfo } from "../../model/item-record"
import { truncateProjectId } from "../../model/project-ids"
import { addAuxiliaryProjectTree } from "../../trees/build-trees"
import { changeOutline } from "../../undo/change-outline"
import { beforeTypingGoesOn } from "../caret"
import { addChild } from "../items"

interface AddedReply {
  success?: boolean
  error?: string
  placeholder_projectid?: string
}

interface ShareReply {
  share_id?: string
  error?: string
  own_project_id?: string
}

const NOTICE_MS = 8000
const FAILURE = "Could not add to your account"
const GENERIC = "There was an error communicating with the server. Please try again."
const TOO_MANY_DEAD = "Too many links led to no list. Please paste this one again in a quarter of an hour."
const ALREADY_ADDED = "This list is already in your account."
const messages: Record<string, string> = {
  no_shared_project: "This list is no longer shared.",
  adding_own_shared_project: "This is your own list. It's already in your account!",
}

const post = <T>(path: string, fields: Record<string, string>) =>
  ajax<T>(path, { method: "POST", body: new URLSearchParams(fields) })

/** Adds the shared list that the page shows to the user's own outline, and answers its address there. */
export async function addSharedSubtreeToRootProject(): Promise<string> {
  const shareId = getMainProjectTree().getShareId()
  if (!shareId) throw new Error("main_project_is_not_shared")
  const reply = await post<AddedReply>("/add_shared_subtree", { share_id: shareId }).catch(error => {
    reportLog(error)
    ioc("dialogs").showAlert(GENERIC, FAILURE)
    throw error
  })
  // A list that was added before counts as success. That reply needs `placeholder_projectid` too,
  // since the address is built from it.
  if (!reply.success && reply.error !== "already_added_shared_project") {
    ioc("dialogs").showAlert(messages[reply.error ?? ""] ?? GENERIC, FAILURE)
    throw new Error(reply.error)
  }
  const { protocol, host } = window.location
  return `${protocol}//${host}/#/${truncateProjectId(reply.placeholder_projectid!)}`
}

/** Turns an item whose whole text is a share link into the shared list itself. */
export async function addSharedSubtreeToProject(accessToken: string, link: Reference): Promise<void> {
  const address = link.getNameInPlainText()
  // The requests take time. If the item has got other text or children meanwhile, they would be lost, so it stays.
  const findBare = () => {
    // What is still in the editor is saved first, so that the comparison sees the latest text.
    view.saveEditingContent()
    const item = link.getItem()
    return item?.nameInPlainText === address && !item.hasNote && !item.children.length ? item : undefined
  }
  const reply = await post<ShareReply>("/get-share-id/", { access_token: accessToken }).catch((error): ShareReply => {
    reportLog(error)
    if (error.status === 429) ioc("messages").failure(TOO_MANY_DEAD, NOTICE_MS)
    // An empty reply has neither id, so the check below logs it and leaves the link as it is.
    return {}
  })
  const { share_id: shareId, own_project_id: ownId } = reply
  if (!shareId && !ownId) {
    reportLog("link can not be replaced by embedded project.")
    return
  }
  if (!findBare()) return
  // Looked up anew at each call, because the list may get a place during the requests. Without a
  // `share_id`, the user's own list counts as its own place and gets no placeholder.
  const findPlace = () => (shareId ? getMainProjectTree().getSharedSubtreePlaceholder(shareId)?.id : ownId)
  if (!findPlace() && link.hasSharedAncestor()) {
    ioc("messages").failure("A list that others share with you can't be shown inside one that you share.", NOTICE_MS)
    return
  }
  const isOpen = () => !shareId || getSharedProjectTreeByShareId(shareId) !== null
  // A failed load is only logged there. `showList` asks `isOpen` again, so the link stays when the
  // list has a place but didn't load.
  if (!isOpen()) await openSharedTree(shareId!, accessToken)
  const item = findBare()
  if (!item) return
  const showList = () => {
    // The same link may have been pasted again meanwhile, here or on another device.
    if (!findPlace()) item.projectTreeOrThrow.applyLocalMakeSharedSubtreePlaceholder(item.id, shareId!)
    else if (isOpen()) item.applyLocalDelete()
  }
  changeOutline(showList, { undoStep: "none", behindUser: true })
  // No item under the link means that it was deleted because the list already had a place, and the
  // user is told why it vanished.
  if (!link.getItem()) ioc("messages").success(ownId ? messages.adding_own_shared_project! : ALREADY_ADDED, NOTICE_MS)
  // What is typed next would change the list's title, for everybody. It goes into a new item instead.
  if (getCurrentlyFocusedContent()?.editor?.item?.projectReference.equals(link))
    beforeTypingGoesOn(() => addItemAfter(link))
}

function addItemAfter(link: Reference) {
  const item = link.getItem()
  // With the link at priority 2, the new item is added at 3. Without a parent nothing is added.
  if (item?.parent) addChild(item.parent.projectReference, item.priority + 1)
}

async function openSharedTree(shareId: string, accessToken: string): Promise<void> {
  try {
    const fields = { share_id: shareId, access_token: accessToken }
    const info = await post<ProjectTreeInfo>("/get-auxiliary-tree-info/", fields)
    addAuxiliaryProjectTree(getMainProjectTree().userId, info)
  } catch (error) {
    reportLog(error)
  }
}
