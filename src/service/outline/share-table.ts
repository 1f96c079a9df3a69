import type { PermissionLevel, SharedRecord, UserId } from "../../doc/model/item-record"
import type { Operation } from "../../doc/operations/types"
import { generateRandomId } from "../../org/util/random-id"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"

/** The user id of everybody who opens a link without an account. */
export const VISITOR: UserId = -1

export interface Invitation {
  email: string
  token: string
  level: PermissionLevel
  isOn: boolean
  /** The account that has accepted it. */
  user: UserId | null
  /** Whose it was before it was removed: undoing the removal gives it back. */
  formerUser: UserId | null
}

/** How one item is shared. The id stays with the item for life, so old links work again after an undo. */
export interface Share {
  id: string
  item: string
  isOpen: boolean
  linkOn: boolean
  linkLevel: PermissionLevel | null
  linkToken: string | null
  byEmail: boolean
  /** Followers whose copy is older than this transaction need a fresh one. */
  logFrom: number
  isTeamSpace: boolean
  invitations: Invitation[]
  /** Who joined by `linkToken`. */
  linkFollowers: UserId[]
}

/** The shares of one document, read once and then kept. Callers change a share and save it. */
export class ShareTable {
  readonly #sql: ReturnType<typeof statementsOf>
  #byItem: Map<string, Share> | undefined
  readonly #byId = new Map<string, Share>()

  constructor(
    db: Db,
    readonly document: UserId,
  ) {
    this.#sql = statementsOf(db)
  }

  get all(): Share[] {
    return [...this.#shares.values()]
  }

  get anyOpen(): boolean {
    for (const share of this.#shares.values()) if (share.isOpen) return true
    return false
  }

  at(item: string): Share | undefined {
    return this.#shares.get(item)
  }

  byId(id: string): Share | undefined {
    return this.#shares.size ? this.#byId.get(id) : undefined
  }

  create(item: string): Share {
    const share: Share = {
      id: generateRandomId(22),
      item,
      isOpen: false,
      linkOn: false,
      linkLevel: null,
      linkToken: null,
      byEmail: false,
      logFrom: 0,
      isTeamSpace: false,
      invitations: [],
      linkFollowers: [],
    }
    this.#sql.create.run(share.id, this.document, item)
    this.#shares.set(item, share)
    this.#byId.set(share.id, share)
    return share
  }

  save(share: Share): void {
    this.#sql.save.run(
      Number(share.isOpen),
      Number(share.linkOn),
      share.linkLevel,
      share.linkToken,
      Number(share.byEmail),
      share.logFrom,
      Number(share.isTeamSpace),
      share.id,
    )
  }

  saveInvitation(share: Share, invitation: Invitation): void {
    let place = share.invitations.indexOf(invitation)
    if (place < 0) place = share.invitations.push(invitation) - 1
    this.#sql.saveInvitation.run({
      share: share.id,
      ...invitation,
      isOn: Number(invitation.isOn),
      number: place,
    })
  }

  /** Another token shuts out those who had the old one, and lets in again those who once joined by this one. */
  setLinkToken(share: Share, token: string): void {
    share.linkToken = token
    share.linkFollowers = this.#sql.linkFollowers.all(share.id, token) as UserId[]
  }

  addLinkFollower(share: Share, user: UserId): void {
    if (share.linkFollowers.includes(user)) return
    share.linkFollowers.push(user)
    this.#sql.addLinkFollower.run(share.id, share.linkToken, user)
  }

  /**
   * Keeps a token for the share, for good. False when it opens something already, or when it was once another share's:
   * whoever knows an old link must not lead its followers into a list of his own.
   */
  takeToken(share: Share, token: string): boolean {
    if (this.#sql.ofToken.get(token, token) !== undefined || this.#sql.ofMailed.get(token) !== undefined) return false
    const isNew = this.#sql.keepToken.run(token, share.id).changes > 0
    if (isNew) this.#sql.addMailed.run(`${token}-${generateRandomId(16)}`, token)
    return this.#sql.keeperOfToken.get(token) === share.id
  }

  get #shares(): Map<string, Share> {
    if (this.#byItem) return this.#byItem
    this.#byItem = new Map()
    for (const row of this.#sql.shares.all(this.document) as any[]) {
      const share: Share = {
        ...row,
        isOpen: row.isOpen === 1,
        linkOn: row.linkOn === 1,
        byEmail: row.byEmail === 1,
        isTeamSpace: row.isTeamSpace === 1,
        invitations: (this.#sql.invitations.all(row.id) as any[]).map(entry => ({ ...entry, isOn: entry.isOn === 1 })),
        linkFollowers: this.#sql.linkFollowers.all(row.id, row.linkToken) as UserId[],
      }
      this.#byItem.set(share.item, share)
      this.#byId.set(share.id, share)
    }
    return this.#byItem
  }
}

/**
 * The level that a share gives a user, 0 for none. It says nothing about whether the item still lives, nor whether a
 * visitor has the link's token.
 */
export function levelIn(share: Share, user: UserId): PermissionLevel | 0 {
  if (!share.isOpen) return 0
  if (user === VISITOR) return share.linkOn ? (Math.min(share.linkLevel ?? 0, 2) as PermissionLevel | 0) : 0
  let level: PermissionLevel | 0 = 0
  if (share.linkOn && share.linkLevel && share.linkFollowers.includes(user)) level = share.linkLevel
  for (const invitation of share.invitations) {
    if (invitation.isOn && invitation.user === user && invitation.level > level) level = invitation.level
  }
  return level
}

/** Everybody who joined by the present link or an invitation: whoever a change of levels may concern. */
export function followersOf(share: Share): Set<UserId> {
  const users = new Set(share.linkFollowers)
  for (const { user } of share.invitations) if (user !== null) users.add(user)
  return users
}

/** Everybody with an account whom the share lets in, apart from its owner. */
export function readersOf({ isOpen, linkOn, linkLevel, linkFollowers, invitations }: Share): Set<UserId> {
  if (!isOpen) return new Set()
  const users = new Set(linkOn && linkLevel ? linkFollowers : [])
  for (const { isOn, user } of invitations) if (isOn && user !== null) users.add(user)
  return users
}

/** The members of a team space are its owner and those who accepted an invitation. */
export function isInvited(share: Share, user: UserId): boolean {
  return share.invitations.some(entry => entry.isOn && entry.user === user)
}

/** The id of the share that has this token now, for its link or for an invitation. */
export const shareOfToken = (db: Db, token: string) => statementsOf(db).ofToken.get(token, token) as string | undefined

/**
 * What the mailed link of an invitation ends with. The token alone is known to all who may share the list, also after
 * they were removed from it.
 */
export const mailedToken = (db: Db, token: string) =>
  (statementsOf(db).mailed.get(token) as string | undefined) ?? token

export const tokenOfMailed = (db: Db, mailed: string) => statementsOf(db).ofMailed.get(mailed) as string | undefined

/** The settings as the owner and those who may share see them. They hold the tokens. */
export function sharedRecord(share: Share): SharedRecord {
  const record: SharedRecord = { share_id: share.id }
  if (share.linkOn) record.url_shared_info = { permission_level: share.linkLevel!, access_token: share.linkToken! }
  if (share.byEmail) {
    const emails = share.invitations
      .filter(entry => entry.isOn)
      .map(({ email, token, level, user }) => ({
        email,
        access_token: token,
        permission_level: level,
        ...(user !== null && { user_id: user }),
      }))
    record.email_shared_info = { emails }
  }
  return record
}

/** The same for a page that has the item without them. */
export function settingOperations(share: Share, client_timestamp: number | null): Operation[] {
  const projectid = share.item
  const operations: [string, object][] = [["share", { projectid, share_id: share.id }]]
  if (share.linkOn) {
    const data = { projectid, permission_level: share.linkLevel, access_token: share.linkToken }
    operations.push(["add_shared_url", data])
  }
  for (const { email, token, level: permission_level, user, isOn } of share.invitations) {
    if (!isOn) continue
    const entry = { projectid, access_token: token }
    operations.push(["add_shared_email", { ...entry, shared_email: email, permission_level }])
    if (user !== null) operations.push(["register_shared_email_user", { ...entry, user_id: user }])
  }
  return operations.map(([type, data]) => ({ type, data, client_timestamp }) as Operation)
}

const statementsOf = statements(db => ({
  shares: db.prepare(`
    SELECT id, item, is_open AS isOpen, link_on AS linkOn, link_level AS linkLevel, link_token AS linkToken,
      by_email AS byEmail, log_from AS logFrom, is_team_space AS isTeamSpace
    FROM shares WHERE document = ? ORDER BY rowid`),
  invitations: db.prepare(`
    SELECT email, token, level, is_on AS isOn, user, former_user AS formerUser
    FROM invitations WHERE share = ? ORDER BY number`),
  linkFollowers: db.prepare("SELECT user FROM link_followers WHERE share = ? AND token = ?").pluck(),
  create: db.prepare("INSERT INTO shares (id, document, item) VALUES (?, ?, ?)"),
  save: db.prepare(`
    UPDATE shares SET is_open = ?, link_on = ?, link_level = ?, link_token = ?, by_email = ?, log_from = ?,
      is_team_space = ?
    WHERE id = ?`),
  saveInvitation: db.prepare(`
    INSERT INTO invitations (share, email, token, level, is_on, user, former_user, number)
    VALUES (@share, @email, @token, @level, @isOn, @user, @formerUser, @number)
    ON CONFLICT (share, email) DO UPDATE SET token = @token, level = @level, is_on = @isOn, user = @user,
      former_user = @formerUser`),
  addLinkFollower: db.prepare("INSERT OR IGNORE INTO link_followers (share, token, user) VALUES (?, ?, ?)"),
  ofToken: db
    .prepare("SELECT id FROM shares WHERE link_token = ? UNION ALL SELECT share FROM invitations WHERE token = ?")
    .pluck(),
  keepToken: db.prepare("INSERT OR IGNORE INTO share_tokens (token, share) VALUES (?, ?)"),
  addMailed: db.prepare("INSERT INTO mailed_tokens (mailed, token) VALUES (?, ?)"),
  mailed: db.prepare("SELECT mailed FROM mailed_tokens WHERE token = ?").pluck(),
  ofMailed: db.prepare("SELECT token FROM mailed_tokens WHERE mailed = ?").pluck(),
  keeperOfToken: db.prepare("SELECT share FROM share_tokens WHERE token = ?").pluck(),
}))
