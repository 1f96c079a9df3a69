import { randomBytes, scrypt, timingSafeEqual } from "node:crypto"
import type { UserId } from "../../doc/model/item-record"
import { shortestPassword } from "../../org/util/shortest-password"
import { Refusal } from "../web/routes"
import { Turns } from "../web/turns"
import type { User } from "./users"

export const tooShort = `Please choose a password with at least ${shortestPassword} characters.`

/** Of one account, and of accounts. Each hash takes about half a second. */
const mostWaiting = 8

/** Whose password it is. All who have no account yet are one. */
type Owner = UserId | "stranger"

/**
 * Hashes and checks passwords. `cost` is the power of two that makes guessing slow; a stored hash keeps its own, so it
 * can be raised later.
 *
 * Each account has one hash made at a time, so that its own flood of log-ins keeps only itself waiting. Strangers have
 * places apart from all accounts, so that made-up addresses keep nobody out.
 */
export class Passwords {
  readonly #unknown: string
  readonly #accounts = new Turns()
  readonly #strangers = new Turns(mostWaiting)
  /** Files are read by the same four threads. Without a free one, a flood of log-ins keeps pages from opening. */
  readonly #threads = new Turns(3)

  constructor(readonly cost = 17) {
    this.#unknown = [cost, randomBytes(16).toString("base64url"), randomBytes(32).toString("base64url")].join("$")
  }

  async hash(password: string, owner: Owner): Promise<string> {
    const salt = randomBytes(16)
    const key = await this.#derive(owner, password, salt, this.cost)
    return [this.cost, salt.toString("base64url"), key.toString("base64url")].join("$")
  }

  /** Takes as long without a stored hash, so that timing doesn't tell which addresses have accounts. */
  async isRight(password: string, user: User | undefined): Promise<boolean> {
    const stored = user?.password
    const [cost, salt, key] = (stored ?? this.#unknown).split("$") as [string, string, string]
    const derived = await this.#derive(ownerOf(user), password, Buffer.from(salt, "base64url"), Number(cost))
    return timingSafeEqual(derived, Buffer.from(key, "base64url")) && !!stored
  }

  /** A flood of guesses is turned away at once. In a queue it would keep a true log-in waiting for minutes. */
  refuseWhenBusy(owner: Owner): void {
    const turns = this.#turnsOf(owner)
    if ((turns.waiting(owner) || turns.accounts) >= mostWaiting) throw new Refusal(429)
  }

  async #derive(owner: Owner, password: string, salt: Buffer, cost: number): Promise<Buffer> {
    this.refuseWhenBusy(owner)
    const make = () => derive(password, salt, cost)
    return this.#turnsOf(owner).take(owner, () => this.#threads.take(this, make))
  }

  readonly #turnsOf = (owner: Owner) => (owner === "stranger" ? this.#strangers : this.#accounts)
}

export const ownerOf = (user: User | undefined): Owner => user?.id ?? "stranger"

function derive(password: string, salt: Buffer, cost: number): Promise<Buffer> {
  const options = { N: 2 ** cost, r: 8, p: 1, maxmem: 2 ** (cost + 11) }
  return new Promise((resolve, reject) => {
    scrypt(password.normalize("NFKC"), salt, 32, options, (error, key) => (error ? reject(error) : resolve(key)))
  })
}
