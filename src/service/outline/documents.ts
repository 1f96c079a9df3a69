import { randomInt } from "node:crypto"
import type { UserId } from "../../doc/model/item-record"
import { getOrMake } from "../../org/util/get-or-make"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { Effects } from "./effects"
import { followersOf, levelIn, type Share, VISITOR } from "./share-table"
import { StoredOutline } from "./stored-outline"

export interface Access {
  document: UserId
  share: Share
  level: 1 | 2 | 3
}

/** A user, or a visitor with the token of the link that was opened. */
export interface Reader {
  user: UserId
  linkToken?: string | undefined
}

const keptOutlines = 100
/** In bytes, its trash included: a hundred times a large outline. */
const mostWithOthers = 200_000_000

/** All users' outlines, and the only way to change them. */
export class Documents {
  readonly #outlines = new Map<UserId, StoredOutline>()
  readonly #sql: ReturnType<typeof statementsOf>
  readonly #started: number
  readonly #firstNumbers = new Map<UserId, number>()
  readonly #brought = new Map<UserId, number>()

  /** `publish` hears of every change once it is safely stored. */
  constructor(
    readonly db: Db,
    readonly now: () => number,
    readonly publish: (effects: Effects, client: string | undefined) => void,
  ) {
    this.#sql = statementsOf(db)
    this.#started = now()
  }

  outline(document: UserId): StoredOutline {
    return getOrMake(this.#outlines, document, () => new StoredOutline(this.db, document))
  }

  /** Everything that `action` changes is stored together or not at all, before this returns. */
  change<T>(client: string | undefined, action: (effects: Effects) => T): T {
    // Never in the middle of a change: two objects for one outline would each remember another order.
    if (this.#outlines.size > keptOutlines) this.#outlines.clear()
    const effects = new Effects()
    let result: T
    try {
      result = this.db.transaction(() => action(effects)).immediate()
    } catch (error) {
      this.#outlines.clear()
      throw error
    }
    this.publish(effects, client)
    return result
  }

  /** What a user may do in another user's shared list; nothing when it isn't open to them. */
  access(user: UserId, shareId: string): Access | undefined {
    const access = this.pageAccess({ user }, shareId)
    return access?.document === user ? undefined : access
  }

  /** The same for the list's own page, which its owner and visitors may open too. */
  pageAccess({ user, linkToken }: Reader, shareId: string): Access | undefined {
    const { document, share } = this.shareById(shareId) ?? {}
    if (document === undefined || !share?.isOpen || !this.outline(document).isLive(share.item)) return undefined
    if (user === VISITOR && linkToken !== share.linkToken) return undefined
    const level = user === document ? 3 : levelIn(share, user)
    return level ? { document, share, level } : undefined
  }

  shareById(shareId: string): { document: UserId; share: Share } | undefined {
    const document = this.#sql.documentOfShare.get(shareId) as UserId | undefined
    const share = document === undefined ? undefined : this.outline(document).shares.byId(shareId)
    return share && { document: document!, share }
  }

  /**
   * Whether others may add so many characters. No page could open what they can fill without end, not even to delete it.
   * A few words always have room.
   */
  hasRoom(document: UserId, length: number): boolean {
    if (length < 5000) return true
    const brought = (this.#brought.get(document) ?? 0) + length
    // To measure takes a moment.
    const isMeasured = brought > 2 ** 20
    const isFull = isMeasured && this.size(document) + length > mostWithOthers
    this.#brought.set(document, isMeasured && !isFull ? 0 : brought)
    return !isFull
  }

  /** In bytes. */
  size(document: UserId): number {
    return this.#sql.size.get(document) as number
  }

  newest(document: UserId): number {
    return (this.#sql.newest.get(document) as number | null) ?? 0
  }

  /**
   * The number of a document's next transaction. The database may be an older copy, put back once or several times, and
   * pages know what came after it: so each start of the service goes on with numbers that no other has given.
   */
  next(document: UserId): number {
    const newest = this.newest(document)
    const first = this.#firstNumber(document)
    if (newest >= first) return newest + 1
    this.#sql.addGap.run(document, newest, first)
    return first
  }

  /** The first that this start gives. */
  #firstNumber(document: UserId): number {
    return getOrMake(this.#firstNumbers, document, () => {
      const newest = this.newest(document)
      // A clock that was set back doesn't tell one start from another.
      return this.#started > newest ? this.#started : newest + randomInt(1, 2 ** 32)
    })
  }

  /** Whether the log ends before this transaction and will skip it. */
  willSkip(document: UserId, transaction: number): boolean {
    return transaction > this.newest(document) && transaction < this.#firstNumber(document)
  }

  /**
   * Keeps in mind that the log has lost this transaction, which one of the owner's pages has named, if so. True when that
   * loss is new.
   */
  noteLoss(document: UserId, transaction: number): boolean {
    return this.#sql.noteLoss.run({ document, transaction }).changes > 0
  }

  /**
   * Whether the log can lead a page on from this transaction. Its old part is dropped, and after a copy of the database
   * was restored it lacks the newest.
   */
  knows(document: UserId, transaction: number): boolean {
    if (transaction < (this.#sql.logFrom.get(document) as number)) return false
    return transaction === 0 || this.#sql.transaction.get(document, transaction) !== undefined
  }

  /** The second that all times of a document count from. */
  epoch(document: UserId): number {
    return Math.floor((this.#sql.joined.get(document) as number) / 1000)
  }

  timeIn(document: UserId): number {
    return Math.floor(this.now() / 1000) - this.epoch(document)
  }

  /** Removes an account with its outline. Whoever followed its lists loses them. */
  deleteUser(user: UserId, effects: Effects): void {
    for (const share of this.outline(user).shares.all) {
      for (const follower of [...followersOf(share), VISITOR]) {
        effects.lostShares.push({ user: follower, share: share.id })
      }
    }
    this.#sql.freeInvitations.run({ user })
    this.#sql.deleteUser.run(user)
    this.#outlines.clear()
  }
}

const statementsOf = statements(db => ({
  documentOfShare: db.prepare("SELECT document FROM shares WHERE id = ?").pluck(),
  newest: db.prepare("SELECT max(id) FROM transactions WHERE document = ?").pluck(),
  size: db.prepare("SELECT sum(octet_length(record)) FROM items WHERE document = ?").pluck(),
  addGap: db.prepare("INSERT OR IGNORE INTO gaps (document, newest, next) VALUES (?, ?, ?)"),
  noteLoss: db.prepare(`
    UPDATE gaps SET told = 2
    WHERE document = @document AND newest < @transaction AND next > @transaction AND told < 2`),
  logFrom: db.prepare("SELECT log_from FROM documents WHERE owner = ?").pluck(),
  transaction: db.prepare("SELECT 1 FROM transactions WHERE document = ? AND id = ?"),
  freeInvitations: db.prepare(`
    UPDATE invitations SET user = nullif(user, @user), former_user = nullif(former_user, @user)
    WHERE user = @user OR former_user = @user`),
  deleteUser: db.prepare("DELETE FROM users WHERE id = ?"),
  joined: db.prepare("SELECT joined FROM users WHERE id = ?").pluck(),
}))
