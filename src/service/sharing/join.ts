import type { UserId } from "../../doc/model/item-record"
import type { Documents } from "../outline/documents"
import { OutlineTransaction, showAgain } from "../outline/outline-transaction"
import { liveInside } from "../outline/stored-outline"
import { statements } from "../storage/statements"

export type Joined = { shareId: string } | { ownItem: string } | undefined

/**
 * Lets a user into the share that a token opens. A link lets everybody in while it is on; an invitation only the first
 * account that uses it. Nothing comes back for a token that opens nothing for this user.
 */
export function join(documents: Documents, user: UserId, token: string, client?: string): Joined {
  const found = statementsOf(documents.db).byToken.get(token, token) as { id: string; byLink: number } | undefined
  const place = found && documents.shareById(found.id)
  if (!place) return undefined
  const { document, share } = place
  const outline = documents.outline(document)
  if (!share.isOpen || !outline.isLive(share.item)) return undefined
  if (document === user) return { ownItem: share.item }

  const hadAccess = documents.access(user, share.id) !== undefined
  const invitation = share.invitations.find(entry => entry.isOn && entry.token === token)
  if (found!.byLink) {
    if (!share.linkOn) return undefined
    if (!share.linkFollowers.includes(user)) {
      documents.change(client, effects => {
        outline.shares.addLinkFollower(share, user)
        if (!hadAccess) showAgain(documents, effects, user, share.id)
      })
    }
  } else {
    if (!invitation || (invitation.user !== null && invitation.user !== user)) return undefined
    if (invitation.user === null) {
      documents.change(client, effects => {
        const transaction = new OutlineTransaction(documents, effects, document, { user: document, isService: true })
        const data = { projectid: share.item, access_token: token, user_id: user }
        transaction.run({ type: "register_shared_email_user", data })
        transaction.finish()
      })
    }
  }
  if (!hadAccess) takeOverExpansions(documents, user, document, share.id, share.item)
  return { shareId: share.id }
}

/** A new follower first sees the list as its owner has it open. */
function takeOverExpansions(documents: Documents, user: UserId, owner: UserId, shareId: string, item: string) {
  const sql = statementsOf(documents.db)
  if (sql.hasExpansions.get(user, shareId) === undefined) {
    sql.copyExpansions.run({ user, document: owner, share: shareId, top: item })
  }
}

const statementsOf = statements(db => ({
  byToken: db.prepare(`
    SELECT id, 1 AS byLink FROM shares WHERE link_token = ?
    UNION ALL SELECT share, 0 FROM invitations WHERE token = ?`),
  hasExpansions: db.prepare("SELECT 1 FROM expansions WHERE user = ? AND tree = ? LIMIT 1"),
  copyExpansions: db.prepare(`
    ${liveInside}
    INSERT OR IGNORE INTO expansions (user, tree, key)
    SELECT @user, @share, key FROM expansions
    WHERE user = @document AND tree = '' AND key IN (SELECT substr(id, 1, 8) FROM inside)`),
}))
