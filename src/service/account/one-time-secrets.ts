/*
 * Keeps short-lived secrets in the `codes` table, looked up by kind and subject, and stores their
 * hash instead of the secret itself. Making one returns the plain text once, for the caller to
 * pass on. Codes are checked against their subject and count wrong tries, while a link's token is
 * itself the key that finds the subject. Expiry is compared with the injected clock at each
 * lookup, so old rows count for nothing even before `removeOld` deletes them.
 */
import { randomBytes, randomInt } from "node:crypto"
import type { UserId } from "../../doc/model/item-record"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { hashOf } from "./sessions"

const quarter = 900_000
export const linkLifetime = 86_400_000
const mostTries = 5

export type SecretKind = "log-in" | "sign-up" | "access" | "password" | "address" | "deletion" | "restore"

/** Codes to type and links to open: each for one purpose, for a while, and once. */
export class OneTimeSecrets {
  readonly #sql: ReturnType<typeof statementsOf>

  constructor(
    db: Db,
    readonly now: () => number,
  ) {
    this.#sql = statementsOf(db)
  }

  makeCode(kind: SecretKind, subject: string): string {
    // Padding keeps six digits: 42 becomes `000042`.
    const code = String(randomInt(1_000_000)).padStart(6, "0")
    this.#put(kind, subject, code, quarter)
    return code
  }

  makeLink(kind: SecretKind, subject: string): string {
    const token = randomBytes(32).toString("base64url")
    this.#put(kind, subject, token, linkLifetime)
    return token
  }

  /**
   * A new secret replaces the one of the same kind and subject and sets its tries back to 0, so
   * the earlier code or link stops working.
   */
  #put(kind: SecretKind, subject: string, secret: string, lifetime: number) {
    this.#sql.put.run(kind, subject, hashOf(secret), this.now() + lifetime)
  }

  /** Uses the code up, also a wrong one after its fifth try. */
  takeCode(kind: SecretKind, subject: string, code: string): boolean {
    const row = this.#sql.get.get(kind, subject) as { hash: string; expires: number; tries: number } | undefined
    // After five wrong tries even the right code is refused, until a new one is made.
    if (!row || row.expires < this.now() || row.tries >= mostTries) return false
    // Spaces are dropped, so `123 456` matches `123456`.
    const isRight = row.hash === hashOf(code.replace(/\s/g, ""))
    if (isRight) this.#sql.remove.run(kind, subject)
    else this.#sql.countTry.run(kind, subject)
    return isRight
  }

  /**
   * Only looks: the link keeps working until it expires or the caller removes it.
   */
  subjectOfLink(kind: SecretKind, token: string): string | undefined {
    return this.#sql.subject.get(kind, hashOf(token), this.now()) as string | undefined
  }

  /** Whether the subject was given this permission lately. */
  has(kind: SecretKind, subject: string): boolean {
    return ((this.#sql.get.get(kind, subject) as { expires: number } | undefined)?.expires ?? 0) > this.now()
  }

  removeOld(time: number): void {
    this.#sql.removeOld.run(time)
  }

  remove(kind: SecretKind, subject: string): void {
    this.#sql.remove.run(kind, subject)
  }

  /** Ends all links that were mailed to the user. Once the password or the address is new, others may still have them. */
  removeLinks(user: UserId): void {
    // Reaches rows of every kind filed under the user's number; those filed under an email address
    // stay.
    this.#sql.removeAll.run(String(user))
  }
}

const statementsOf = statements(db => ({
  put: db.prepare(`
    INSERT INTO codes (kind, subject, secret_hash, expires) VALUES (?, ?, ?, ?)
    ON CONFLICT DO UPDATE SET secret_hash = excluded.secret_hash, expires = excluded.expires, tries = 0`),
  removeOld: db.prepare("DELETE FROM codes WHERE expires < ?"),
  get: db.prepare("SELECT secret_hash AS hash, expires, tries FROM codes WHERE kind = ? AND subject = ?"),
  countTry: db.prepare("UPDATE codes SET tries = tries + 1 WHERE kind = ? AND subject = ?"),
  remove: db.prepare("DELETE FROM codes WHERE kind = ? AND subject = ?"),
  removeAll: db.prepare("DELETE FROM codes WHERE subject = ?"),
  subject: db.prepare("SELECT subject FROM codes WHERE kind = ? AND secret_hash = ? AND expires > ?").pluck(),
}))
