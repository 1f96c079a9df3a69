/*
 * Answers the requests by which a user opens somebody else's list with a token, gives it a place
 * in the own outline, or turns a shared item into a team space and back. Tokens go through `open`,
 * which joins the user and counts failures. Adding a list and changing a team space each write one
 * transaction inside `documents.change`, the first in the user's outline and the second in the
 * owner's. Both check the right before they write anything.
 */
import { z } from "zod"
import type { UserId } from "../../doc/model/item-record"
import { generateGuid } from "../../org/util/guid"
import { OutlineTransaction } from "../outline/outline-transaction"
import type { Share } from "../outline/share-table"
import { rootId } from "../outline/stored-outline"
import { answerJson, treeInfo } from "../sync/initial-data"
import { Refusal, type Routes, type UserRequest } from "../web/routes"
import { join } from "./join"
import { joinByPage } from "./link-page"
import { levelAt } from "./rights"

const text = z.string().max(200)
const token = z.object({ access_token: text })
const shareAndToken = z.object({ share_id: text, access_token: text.optional() })
const sharedItem = z.object({ project_id: text, owner_id: z.coerce.number().int() })

/** Opening other people's lists, adding them to the own outline, and team spaces. */
export function addSharingRoutes(routes: Routes): void {
  const { documents, failures } = routes.context

  routes.user("post", "/get-share-id", ({ form, user, client }) => {
    const joined = open(user.id, token.parse(form).access_token, client)
    if (!joined) return { error: "no_shared_project" }
    if ("ownItem" in joined) return { error: "own_shared_project", own_project_id: joined.ownItem }
    return { share_id: joined.shareId }
  })

  routes.user("post", "/get-auxiliary-tree-info", ({ c, form, user, client }) => {
    const { share_id, access_token } = shareAndToken.parse(form)
    // The token is tried just for somebody without access, so a follower who sends a stale one
    // loses nothing and adds no failure. Access is asked for again below because `open` may have
    // changed it.
    if (access_token && !documents.access(user.id, share_id)) open(user.id, access_token, client)
    const access = documents.access(user.id, share_id)
    if (!access) throw new Refusal(404)
    return answerJson(c, treeInfo(documents, user.id, access))
  })

  routes.user("post", "/add_shared_subtree", ({ form, user, linkToken }) => {
    const { share_id } = shareAndToken.parse(form)
    const outline = documents.outline(user.id)
    if (outline.shares.byId(share_id)?.isOpen) return { error: "adding_own_shared_project" }
    // A user who has just logged in on the list's page has not joined it yet.
    joinByPage(documents, user.id, linkToken, share_id)
    if (!documents.access(user.id, share_id)) return { error: "no_shared_project" }
    // One list has one place in an outline. A second request gets the id of the place that exists
    // and writes nothing.
    const shown = outline.placeholderOf(share_id)
    if (shown) return { error: "already_added_shared_project", placeholder_projectid: shown }

    const projectid = generateGuid()
    documents.change(undefined, effects => {
      const author = { user: user.id, isService: true }
      const transaction = new OutlineTransaction(documents, effects, user.id, author)
      transaction.run({ type: "create", data: { projectid, parentid: rootId, priority: 0 } })
      const data = { projectid, added_shared_project_share_id: share_id }
      transaction.run({ type: "make_shared_subtree_placeholder", data })
      transaction.finish()
    })
    return { success: true, placeholder_projectid: projectid }
  })

  routes.user("post", "/api/team-spaces/enable", request =>
    changeTeamSpace(request, (transaction, { item: projectid, invitations }) => {
      transaction.run({ type: "enable_team_space", data: { projectid } })
      const members = invitations.filter(entry => entry.isOn && entry.user !== null).map(entry => entry.user!)
      // The owner comes first, then those who have used an invitation that is on. The Set keeps an
      // owner who is also among them from being added twice. Followers by link are not made
      // members.
      for (const user_id of new Set([transaction.document, ...members])) {
        transaction.run({ type: "add_user_to_team_space", data: { projectid, user_id } })
      }
    }),
  )

  routes.user("post", "/api/team-spaces/disable", request =>
    changeTeamSpace(request, (transaction, { item: projectid }) => {
      transaction.run({ type: "disable_team_space", data: { projectid } })
    }),
  )

  function open(user: UserId, token: string, client: string | undefined) {
    const subject = `token ${user}`
    // Checked before the token is looked at, so once the limit is reached even a right token gets
    // 429. Failures are counted for each user, not for each token.
    if (failures.isReached(subject)) throw new Refusal(429)
    const joined = join(documents, user, token, client)
    if (!joined) failures.count(subject)
    return joined
  }

  /** For users who may decide whether a shared item is a team space. */
  function changeTeamSpace(request: UserRequest, change: (transaction: OutlineTransaction, share: Share) => void) {
    const { project_id, owner_id: owner } = sharedItem.parse(request.form)
    const share = documents.outline(owner).shares.at(project_id)
    // The caller names the owner, so that name proves nothing: the item must be an open share in
    // that outline and the sender must have level 3 there.
    if (!share?.isOpen || levelAt(documents, request, owner, share.item) < 3) throw new Refusal(403)
    documents.change(undefined, effects => {
      // The transaction belongs to the owner's document but carries the sender as its author.
      const transaction = new OutlineTransaction(documents, effects, owner, { user: request.user.id, isService: true })
      change(transaction, share)
      transaction.finish()
    })
    return {}
  }
}
