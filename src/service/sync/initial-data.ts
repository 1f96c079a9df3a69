import type { Context } from "hono"
import type { ProjectTreeInfo, UserId } from "../../doc/model/item-record"
import { linkPageUserData, userData } from "../account/user-data"
import type { User } from "../account/users"
import type { Access, Documents } from "../outline/documents"
import { itemsBelow } from "../outline/outline-text"
import { isInvited, sharedRecord, VISITOR } from "../outline/share-table"
import { liveInside, rootId } from "../outline/stored-outline"
import type { ServiceContext } from "../service-context"
import { statements } from "../storage/statements"

const pollingInterval = 3_600_000
/** In characters, of lists that lie in others. */
const mostRepeated = 16 * 2 ** 20
/** In characters. No page could read an answer of half a gigabyte, and others may fill their lists until it is one. */
const mostOfOthers = 400_000_000
/** In milliseconds. Others have their turn after it. */
const slice = 100

/** Everything that a page starts from, in pieces of JSON: the outlines are too large to be built as objects first. */
export async function initialData(
  context: ServiceContext,
  user: User,
  withoutChildren: boolean,
  pause: () => Promise<void>,
): Promise<string[]> {
  let started = performance.now()
  const { documents } = context
  const outline = documents.outline(user.id)
  const main = treeInfo(documents, user.id, undefined, withoutChildren)
  const rest = JSON.stringify({ rootProjectMetadata: outline.rootMetadata, ...userData(context, user) })
  const lists = outline.shownShares().flatMap(shareId => documents.access(user.id, shareId) ?? [])
  const tops = new Set(lists.map(({ document, share }) => `${document} ${share.item}`))

  // A list inside another one is a tree of its own, too. Where a hundred lie one in the other, no page could hold the
  // innermost texts a hundred times. Then it gets only the outer ones, in which everything stands. Lists that lie in one
  // other at most are always sent, and first.
  const known = new Map<string, number>()
  const depths = new Map(lists.map(access => [access, depthBelow(documents, access, tops, known)]))
  const isDeep = (access: Access) => depths.get(access)! > 1
  lists.sort((a, b) => Number(isDeep(a)) - Number(isDeep(b)))
  let repeated = 0
  let sent = 0
  const others: string[][] = []
  for (const list of lists) {
    if (performance.now() - started > slice) {
      await pause()
      started = performance.now()
    }
    if (isDeep(list) && repeated > mostRepeated) continue
    // Asked anew: the owner may have closed it meanwhile.
    const access = documents.access(user.id, list.share.id)
    if (!access) continue
    const tree = treeInfo(documents, user.id, access, withoutChildren)
    const length = lengthOf(tree)
    if (sent + length > mostOfOthers) continue
    sent += length
    if (depths.get(list)) repeated += length
    others.push(others.length ? [",", ...tree] : tree)
  }
  return startData(main, others.flat(), rest)
}

const startData = (main: string[], others: string[], rest: string): string[] => [
  '{"projectTreeData":{"mainProjectTreeInfo":',
  ...main,
  ',"auxiliaryProjectTreeInfos":[',
  ...others,
  `]},${rest.slice(1)}`,
]

const lengthOf = (pieces: string[]) => pieces.reduce((length, piece) => length + piece.length, 0)

/** Answers a long JSON text. Put together as a text first, it would take as long again, and twice the memory. */
export function answerJson(c: Context, pieces: string[]): Response {
  const bytes = Buffer.allocUnsafeSlow(pieces.reduce((length, piece) => length + Buffer.byteLength(piece), 0))
  let at = 0
  for (const piece of pieces) at += bytes.write(piece, at)
  return c.body(bytes, 200, { "content-type": "application/json" })
}

/**
 * In how many others of the same document, which begin at `tops`, the list lies. `known` keeps the answer for each item
 * above it: a thousand lists may stand thousands of levels down.
 */
function depthBelow(
  documents: Documents,
  { document, share }: Access,
  tops: ReadonlySet<string>,
  known: Map<string, number>,
): number {
  const outline = documents.outline(document)
  const path: string[] = []
  let depth = 0
  for (let above = outline.parentOf(share.item); above !== null; above = outline.parentOf(above)) {
    const key = `${document} ${above}`
    depth = known.get(key) ?? 0
    if (known.has(key)) break
    path.push(key)
  }
  for (const key of path.reverse()) {
    if (tops.has(key)) depth++
    known.set(key, depth)
  }
  return depth
}

/** The same for the page of a link, whose main tree is the shared list. */
export function linkPageData(context: ServiceContext, user: UserId, access: Access): string[] {
  const main = treeInfo(context.documents, user, access, false, true)
  const rest = JSON.stringify(linkPageUserData(context, context.users.byId(user)))
  return startData(main, [], rest)
}

/** One tree in pieces of JSON: the user's own outline, or a shared item with all that lies in it. */
export function treeInfo(
  documents: Documents,
  user: UserId,
  access: Access | undefined,
  withoutChildren = false,
  isMainTree = false,
): string[] {
  const document = access?.document ?? user
  const outline = documents.outline(document)
  const newest = documents.newest(document)
  const restorations = statementsOf(documents.db).restorations.all(document) as [number, number][]
  const info: Omit<ProjectTreeInfo, "rootProjectChildren"> = {
    rootProject: access ? rootRecord(documents, access, isMainTree) : null,
    initialMostRecentOperationTransactionId: newest ? String(newest) : "None",
    ...(restorations.length && { restorations }),
    initialPollingIntervalInMs: pollingInterval,
    serverExpandedProjectsList: expandedKeys(documents, user, access),
    isReadOnly: access?.level === 1,
    ownerId: document,
    dateJoinedTimestampInSeconds: documents.epoch(document),
    ...(access && { shareId: access.share.id }),
    shareType: access ? shareType(access, user) : null,
    sharedData: teamSpaces(documents, document, user, access),
  }
  const withShares = !access || access.level === 3
  const children = withoutChildren
    ? ["[]"]
    : itemsBelow(documents.db, outline, access?.share.item ?? rootId, withShares)
  return [`${JSON.stringify(info).slice(0, -1)},"rootProjectChildren":`, ...children, "}"]
}

function rootRecord(documents: Documents, { document, share, level }: Access, isMainTree: boolean) {
  const record = documents.outline(document).record(share.item)!
  if (level === 3) record.shared = sharedRecord(share)
  return isMainTree ? { ...record, id: rootId, rootProjectId: share.item } : record
}

/** Visitors have none of their own, and see the list as its owner has it open. */
function expandedKeys(documents: Documents, user: UserId, access: Access | undefined): string[] {
  const sql = statementsOf(documents.db)
  if (access && (user === VISITOR || user === access.document)) {
    return sql.ownersExpansions.all({ document: access.document, top: access.share.item }) as string[]
  }
  return sql.expansions.all(user, access?.share.id ?? "") as string[]
}

function shareType({ share, level }: Access, user: UserId) {
  const invitation = share.invitations.find(entry => entry.isOn && entry.user === user)
  return invitation && invitation.level >= level ? "email" : "url"
}

function teamSpaces(documents: Documents, document: UserId, user: UserId, access: Access | undefined) {
  const outline = documents.outline(document)
  const data: NonNullable<ProjectTreeInfo["sharedData"]> = {}
  for (const share of outline.sharesIn([access?.share.item ?? rootId])) {
    data[share.item] = {
      team_space: {
        is_team_space: share.isTeamSpace,
        is_member: share.isTeamSpace && (user === document || isInvited(share, user)),
      },
    }
  }
  return data
}

const statementsOf = statements(db => ({
  restorations: db.prepare("SELECT newest, next FROM gaps WHERE document = ?").raw(),
  expansions: db.prepare("SELECT key FROM expansions WHERE user = ? AND tree = ?").pluck(),
  ownersExpansions: db
    .prepare(`
      ${liveInside}
      SELECT key FROM expansions WHERE user = @document AND tree = '' AND key IN (SELECT substr(id, 1, 8) FROM inside)`)
    .pluck(),
}))
