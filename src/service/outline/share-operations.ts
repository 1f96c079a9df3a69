import type { Operation } from "../../doc/operations/types"
import { generateRandomId } from "../../org/util/random-id"
import type { OutlineTransaction } from "./outline-transaction"
import { type Invitation, isInvited, type Share } from "./share-table"

const shareOperations = new Set([
  "share",
  "unshare",
  "add_shared_url",
  "remove_shared_url",
  "add_shared_email",
  "remove_shared_email",
  "register_shared_email_user",
  "enable_team_space",
  "disable_team_space",
  "add_user_to_team_space",
  "remove_user_from_team_space",
])

/** For one item. Every operation on its share reads all of them. */
const mostInvitations = 1000

export const isShareOperation = (type: string) => shareOperations.has(type)

/** Runs an operation on an item's share settings. False when it can't run: then nothing has changed. */
export function applyShareOperation(transaction: OutlineTransaction, operation: Operation): boolean {
  const { shares } = transaction.outline
  const { type, data } = operation
  const share = shares.at(data.projectid!)

  if (type === "share") {
    const opened = share ?? shares.create(data.projectid)
    if (!opened.isOpen) {
      opened.isOpen = true
      opened.logFrom = transaction.id
      shares.save(opened)
      transaction.outline.forgetOrigins([data.projectid!])
    }
    operation.data = { ...data, share_id: opened.id }
    return true
  }
  if (!share) return type === "unshare"

  switch (type) {
    case "unshare":
      // Ends the team space explicitly: followers of a list around this one only get "unshare" if they may share.
      if (share.isTeamSpace) transaction.later("disable_team_space", { projectid: share.item })
      close(transaction, share)
      break
    case "add_shared_url": {
      const token: string = data.access_token ?? share.linkToken ?? generateRandomId(16)
      if (token !== share.linkToken && !shares.takeToken(share, token)) return false
      Object.assign(share, { linkOn: true, linkLevel: data.permission_level })
      shares.setLinkToken(share, token)
      operation.data = { ...data, access_token: token }
      break
    }
    case "remove_shared_url":
      share.linkOn = false
      break
    case "add_shared_email":
      if (!invite(transaction, share, data)) return false
      break
    case "remove_shared_email":
      remove(transaction, share, share.invitations.find(entry => entry.email === data.shared_email && entry.isOn)!)
      break
    case "register_shared_email_user":
      return register(transaction, share, data)
    case "enable_team_space":
    case "disable_team_space":
      share.isTeamSpace = type === "enable_team_space"
      break
  }
  shares.save(share)
  return true
}

/** New items may take the ids of deleted ones, but not the people with whom those were shared. */
export function endFormerShares(transaction: OutlineTransaction, ids: readonly string[]): void {
  const { shares } = transaction.outline
  for (const id of ids) {
    const share = shares.at(id)
    if (!share?.isOpen) continue
    share.isTeamSpace = false
    close(transaction, share)
    shares.save(share)
  }
}

function close(transaction: OutlineTransaction, share: Share) {
  for (const invitation of share.invitations) if (invitation.isOn) remove(transaction, share, invitation)
  Object.assign(share, { isOpen: false, linkOn: false, byEmail: false, isTeamSpace: false })
}

function invite(transaction: OutlineTransaction, share: Share, data: any): boolean {
  const { shares } = transaction.outline
  const { shared_email: email, permission_level: level, access_token: token } = data
  const known = share.invitations.find(entry => entry.email === email)
  if (known?.isOn) {
    known.level = level
    shares.saveInvitation(share, known)
    return true
  }
  if (!known && share.invitations.length >= mostInvitations) return false
  const isSame = known?.token === token
  // Only an undo brings a removed person back, and it mails nothing. Else a page that doesn't know of the removal yet
  // has changed his level.
  if (isSame ? data.send_email_if_new !== false : !shares.takeToken(share, token)) return false
  const invitation = known ?? ({ email, user: null } as Invitation)
  Object.assign(invitation, { token, level, isOn: true, formerUser: isSame ? known!.formerUser : null })
  share.byEmail = true
  shares.saveInvitation(share, invitation)
  if (data.send_email_if_new !== false) {
    transaction.effects.invitations.push({
      document: transaction.document,
      item: share.item,
      from: transaction.author.user,
      email,
      token,
    })
  }
  return true
}

function remove(transaction: OutlineTransaction, share: Share, invitation: Invitation) {
  const { user } = invitation
  Object.assign(invitation, { isOn: false, user: null, formerUser: user ?? invitation.formerUser })
  transaction.outline.shares.saveInvitation(share, invitation)
  leaveTeamSpace(transaction, share, user)
}

/** Somebody who was invited under two addresses stays a member by the other one. */
function leaveTeamSpace(transaction: OutlineTransaction, share: Share, user: number | null) {
  if (user === null || !share.isTeamSpace || isInvited(share, user)) return
  transaction.later("remove_user_from_team_space", { projectid: share.item, user_id: user })
}

/** A page may only give an invitation back to whom it belonged, or take it away; a new owner comes by the token. */
function register(transaction: OutlineTransaction, share: Share, data: any): boolean {
  const invitation = share.invitations.find(entry => entry.token === data.access_token && entry.isOn)
  if (!invitation) return false
  const user = data.user_id ?? null
  if (user === null) {
    const former = invitation.user
    invitation.formerUser = former ?? invitation.formerUser
    invitation.user = null
    leaveTeamSpace(transaction, share, former)
  } else if (invitation.user === null) {
    if (!transaction.author.isService && invitation.formerUser !== user) return false
    invitation.user = user
    if (share.isTeamSpace) transaction.later("add_user_to_team_space", { projectid: share.item, user_id: user })
  }
  transaction.outline.shares.saveInvitation(share, invitation)
  return true
}
