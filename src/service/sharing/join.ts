import type { UserId } from "../../doc/model/item-record"
import type { Documents } from "../outline/documents"
import { OutlineTransaction, showAgain } from "../outline/outline-transaction"
import { type Invitation, levelIn, mailedToken, type Share, shareOfToken, tokenOfMailed } from "../outline/share-table"
import { liveInside } from "../outline/stored-outline"
import { statements } from "../storage/statements"

export type Joined = { shareId: string } | { ownItem: string } | undefined

/**
 * Lets a user into the share that a token opens. A link lets everybody in while it is on; an invitation only one account.
 * Nothing comes back for a token that opens nothing for this user.
 */
export function join(documents: Documents, user: UserId, token: string, client?: string): Joined {
  const found = findToken(documents, token)
  if (!found) return undefined
  const { document, share, invitation } = found
  const outline = documents.outline(document)
  if (document === user) return { ownItem: share.item }

  const hadAccess = documents.access(user, share.id) !== undefined
  if (!invitation) {
    if (!share.linkOn) return undefined
    if (!share.linkFollowers.includes(user)) {
      documents.change(client, effects => {
        const before = levelIn(share, user)
        if (before && (share.linkLevel ?? 0) > before) {
          // Whoever was invited before has followed the log so far. A transaction tells those pages of the new level.
          const transaction = new OutlineTransaction(documents, effects, document, { user: document, isService: true })
          transaction.watch(share)
          outline.shares.addLinkFollower(share, user)
          transaction.finish()
          effects.alsoForAuthor.add(share.id)
          return
        }
        outline.shares.addLinkFollower(share, user)
        const level = levelIn(share, user)
        // The log up to here is closed to this user: it holds text that has been overwritten or deleted since.
        if (!before) statementsOf(documents.db).noteJoin.run(share.id, user, documents.newest(document), level)
        if (!hadAccess) showAgain(documents, effects, user, share.id)
      })
    }
  } else {
    if (!mayAccept(documents, user, share, invitation, token)) return undefined
    if (invitation.user !== user) {
      documents.change(client, effects => {
        const transaction = new OutlineTransaction(documents, effects, document, { user: document, isService: true })
        const data = { projectid: share.item, access_token: invitation.token }
        if (invitation.user !== null) transaction.run({ type: "register_shared_email_user", data })
        transaction.run({ type: "register_shared_email_user", data: { ...data, user_id: user } })
        transaction.finish()
      })
    }
  }
  if (!hadAccess) takeOverExpansions(documents, user, document, share.id, share.item)
  return { shareId: share.id }
}

/**
 * Whether an invitation is for this user: for the account of its address, and if there is none, for the first that uses
 * the mailed link. Until that one has added the list by it, it may just be whoever was logged in on the invited person's
 * computer. Somebody who was removed before still has the list's place, and may have used another's invitation.
 */
export function mayAccept(
  documents: Documents,
  user: UserId,
  share: Share,
  invitation: Invitation,
  token: string,
): boolean {
  const { email, user: holder } = invitation
  if (holder === user) return true
  const invited = statementsOf(documents.db).userOf.get(email)
  const others = share.invitations.filter(other => other !== invitation)
  const needsIt = holder !== null && !levelIn({ ...share, invitations: others }, holder)
  const givesWay = invited === user && others.some(({ isOn, formerUser }) => !isOn && formerUser === holder)
  if (needsIt && !givesWay && documents.outline(holder).placeholderOf(share.id)) return false
  return invited === undefined ? mailedToken(documents.db, invitation.token) === token : invited === user
}

/** The open share that has this token for its link, which may be off, or for one of its invitations or their mails. */
export function findToken(
  documents: Documents,
  given: string,
): { document: UserId; share: Share; invitation: Invitation | undefined } | undefined {
  const token = tokenOfMailed(documents.db, given) ?? given
  const shareId = shareOfToken(documents.db, token)
  const place = shareId === undefined ? undefined : documents.shareById(shareId)
  if (!place?.share.isOpen || !documents.outline(place.document).isLive(place.share.item)) return undefined
  const invitation = place.share.invitations.find(entry => entry.isOn && entry.token === token)
  return invitation || place.share.linkToken === token ? { ...place, invitation } : undefined
}

/** A new follower first sees the list as its owner has it open. */
function takeOverExpansions(documents: Documents, user: UserId, owner: UserId, shareId: string, item: string) {
  const sql = statementsOf(documents.db)
  if (sql.hasExpansions.get(user, shareId) === undefined) {
    sql.copyExpansions.run({ user, document: owner, share: shareId, top: item })
  }
}

const statementsOf = statements(db => ({
  userOf: db.prepare("SELECT id FROM users WHERE email = ?").pluck(),
  noteJoin: db.prepare(
    "INSERT OR REPLACE INTO level_log (share, user, id, old_level, new_level) VALUES (?, ?, ?, 0, ?)",
  ),
  hasExpansions: db.prepare("SELECT 1 FROM expansions WHERE user = ? AND tree = ? LIMIT 1"),
  copyExpansions: db.prepare(`
    ${liveInside}
    INSERT OR IGNORE INTO expansions (user, tree, key)
    SELECT @user, @share, key FROM expansions
    WHERE user = @document AND tree = '' AND key IN (SELECT substr(id, 1, 8) FROM inside)`),
}))
