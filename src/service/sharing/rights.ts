import type { PermissionLevel, UserId } from "../../doc/model/item-record"
import type { Documents } from "../outline/documents"
import { levelIn, type Share, VISITOR } from "../outline/share-table"
import { rootId } from "../outline/stored-outline"
import type { OpenRequest } from "../web/routes"

/**
 * What the sender of a request may do with a live item of `owner`'s outline: 0 nothing, 1 read, 2 edit, 3 also share.
 * That is the best of what the session's user has and what the link of a visitor's page gives.
 */
export function levelAt(
  documents: Documents,
  request: Pick<OpenRequest, "session" | "linkToken">,
  owner: UserId,
  item: string,
): PermissionLevel | 0 {
  const user = userOf(request)
  if (user === owner) return item === rootId || documents.outline(owner).isLive(item) ? 3 : 0
  if (user === undefined && !request.linkToken) return 0
  const outline = documents.outline(owner)
  if (!outline.isLive(item)) return 0
  let level: PermissionLevel | 0 = 0
  for (const share of outline.sharesOver(item)) {
    level = Math.max(level, levelBy(share, request)) as PermissionLevel | 0
  }
  return level
}

/** The same for one share alone, whose item must live. */
export function levelBy(share: Share, request: Pick<OpenRequest, "session" | "linkToken">): number {
  const user = userOf(request)
  const own = user === undefined ? 0 : levelIn(share, user)
  return Math.max(own, share.linkToken === request.linkToken ? levelIn(share, VISITOR) : 0)
}

/** Who is logged in. Somebody who still owes the second factor is not. */
export function userOf({ session }: Pick<OpenRequest, "session">): UserId | undefined {
  return session && !session.isPending ? session.user : undefined
}
