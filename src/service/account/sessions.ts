import { createHash, randomBytes } from "node:crypto"
import type { UserId } from "../../doc/model/item-record"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { storageProblem } from "../storage/storage-problem"

const day = 86_400_000
const lifetime = 90 * day
const pendingLifetime = 600_000
const confirmedFor = 600_000

export interface Session {
  tokenHash: string
  user: UserId
  used: number
  /** The second factor is still missing. */
  isPending: boolean
  /** When the user last proved who they are. */
  confirmed: number
}

/** Log-ins. Only hashes of their tokens are stored: the database alone opens nothing. */
export class Sessions {
  /** Every request asks for its session, and only this object changes sessions. */
  readonly #known = new Map<string, Session>()
  readonly #sql: ReturnType<typeof statementsOf>

  constructor(
    db: Db,
    readonly now: () => number,
  ) {
    this.#sql = statementsOf(db)
  }

  /** Returns the token, which only the browser's cookie keeps. */
  start(user: UserId, isPending = false): string {
    const token = randomBytes(32).toString("base64url")
    this.#sql.add.run(hashOf(token), user, this.now(), Number(isPending), isPending ? 0 : this.now())
    return token
  }

  /** The session of the first token that has one. */
  find(tokens: readonly string[]): Session | undefined {
    for (const token of tokens) {
      const session = this.#findOne(hashOf(token))
      if (session) return session
    }
    return undefined
  }

  #findOne(tokenHash: string): Session | undefined {
    let session = this.#known.get(tokenHash)
    if (!session) {
      const row = this.#sql.find.get(tokenHash) as any
      if (!row) return undefined
      session = { ...row, isPending: row.isPending === 1 } as Session
      if (this.#known.size > 10_000) this.#known.clear()
      this.#known.set(tokenHash, session)
    }
    const age = this.now() - session.used
    return age < (session.isPending ? pendingLifetime : lifetime) ? session : undefined
  }

  /** A session in use doesn't end. True when its cookie needs to be sent again. */
  prolong({ tokenHash, used, isPending }: Session): boolean {
    if (isPending || this.now() - used < day) return false
    try {
      this.#sql.use.run(this.now(), tokenHash)
    } catch (error) {
      // A full disk keeps nobody from reading.
      if (storageProblem(error)) return false
      throw error
    }
    this.#known.delete(tokenHash)
    return true
  }

  confirm({ tokenHash }: Session): void {
    this.#sql.confirm.run(this.now(), tokenHash)
    this.#known.delete(tokenHash)
  }

  isConfirmed({ confirmed }: Session): boolean {
    // A time to come is from a clock that ran ahead, and proves nothing.
    return Math.abs(this.now() - confirmed) < confirmedFor
  }

  end({ tokenHash }: Session): void {
    this.#sql.end.run(tokenHash)
    this.#known.delete(tokenHash)
  }

  removeOld(time: number): void {
    this.#sql.removeOld.run(time - lifetime, time - pendingLifetime)
  }

  endOthers(user: UserId, kept?: Session): void {
    this.#sql.endOthers.run(user, kept?.tokenHash ?? "")
    this.#known.clear()
  }
}

export const hashOf = (secret: string) => createHash("sha256").update(secret).digest("base64url")

const statementsOf = statements(db => ({
  add: db.prepare("INSERT INTO sessions (token_hash, user, used, pending, confirmed) VALUES (?, ?, ?, ?, ?)"),
  removeOld: db.prepare("DELETE FROM sessions WHERE used < ? OR (pending = 1 AND used < ?)"),
  find: db.prepare(`
    SELECT token_hash AS tokenHash, user, used, pending AS isPending, confirmed FROM sessions WHERE token_hash = ?`),
  use: db.prepare("UPDATE sessions SET used = ? WHERE token_hash = ?"),
  confirm: db.prepare("UPDATE sessions SET confirmed = ? WHERE token_hash = ?"),
  end: db.prepare("DELETE FROM sessions WHERE token_hash = ?"),
  endOthers: db.prepare("DELETE FROM sessions WHERE user = ? AND token_hash <> ?"),
}))
