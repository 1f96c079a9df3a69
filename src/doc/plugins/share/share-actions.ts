import { hooks } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { isValidEmail } from "../../../org/util/is-valid-email"
import type { Item } from "../../classes/item"
import type { PermissionLevel } from "../../model/item-record"
import { scheduleImmediatePushAndPoll } from "../../sync/driver"
import { changeOutline } from "../../undo/change-outline"

/** The addresses in what the user typed, or what to tell the user when there is anything else in it. */
export function parseInvites(text: string): { emails: string[] } | { error: string } {
  const parts = text.split(/[\s,;]/).filter(Boolean)
  const invalid = parts.filter(part => !isValidEmail(part))
  if (parts.length && !invalid.length) return { emails: parts }
  if (parts.length <= 1) return { error: "Please include a valid email address" }
  if (invalid.length === 1) {
    return { error: `One of emails is invalid:\n ${invalid[0]}\nPlease include a valid email address` }
  }
  return { error: `Several emails are invalid: \n${invalid.join("\n")}\nPlease include a valid email addresses` }
}

/** Somebody who is invited already only gets the new level. */
export function invite(item: Item, emails: string[], level: PermissionLevel): void {
  change(() => {
    const shared = item.applyLocalShare()
    for (const email of emails) shared.projectTreeOrThrow.applyLocalAddSharedEmail(shared, email, level)
    for (const email of emails) hooks("sharing:email:added", { item, email }, undefined)
  })
  trackAppEvent("Sharing>Email: Enabled")
  trackAppEvent("Sharing: Shared")
}

/** Whether the service has the invitation. Only then is it mailed. */
export function isSent(item: Item, email: string): boolean {
  const { id, projectTree, sharedInfo } = item.toDestination()
  if (!projectTree || sharedInfo?.getShareId() == null) return false
  const waiting = projectTree.getUnsavedOperationList()
  return !waiting.some(
    ({ type, data, undo_data }) =>
      type === "add_shared_email" &&
      data.projectid === id &&
      data.shared_email === email &&
      // With a former level, the operation only changes what somebody who was invited before may do.
      undo_data?.previous_permission_level === undefined,
  )
}

export function changeLevel(item: Item, email: string, level: PermissionLevel): void {
  if (item.sharedInfo?.getInfoForEmail(email)) change(() => item.applyLocalAddSharedEmail(email, level))
}

export function removePerson(item: Item, email: string): void {
  const info = item.sharedInfo
  const invitation = info?.getInfoForEmail(email)
  if (!info || !invitation) return
  change(() => {
    item.applyLocalRemoveSharedEmail(email)
    hooks("sharing:email:removed", { item, email, userId: invitation.user_id }, undefined)
    if (!info.getEmailInfos().length && !info.isSharedViaUrl()) item.applyLocalUnshare()
  })
  trackAppEvent("Sharing>Email: Disabled")
}

/** Turns the link on, or gives it another level. It keeps its address while it is on. */
export function shareByLink(item: Item, level: PermissionLevel): void {
  change(() => {
    const shared = item.applyLocalShare()
    shared.projectTreeOrThrow.applyLocalAddSharedUrl(shared, level)
  })
  trackAppEvent("Sharing>Link: Enabled")
  trackAppEvent("Sharing: Shared")
}

export function removeLink(item: Item): void {
  const info = item.sharedInfo
  if (!info?.isSharedViaUrl()) return
  change(() => {
    item.applyLocalRemoveSharedUrl()
    if (!info.getEmailInfos().length) item.applyLocalUnshare()
  })
  trackAppEvent("Sharing>Link: Disabled")
}

/** One step of undo, sent at once: the user is about to pass the link on. */
function change(action: () => void) {
  changeOutline(action)
  scheduleImmediatePushAndPoll()
}
