import { randomBytes, scrypt, timingSafeEqual } from "node:crypto"
import { Refusal } from "../web/routes"

/** Node makes four hashes at a time, each in about half a second. */
const mostWaiting = 8

/** Owners of a password wait apart from all others, so that a flood of made-up addresses keeps nobody out. */
type Line = "owners" | "strangers"

/**
 * Hashes and checks passwords. `cost` is the power of two that makes guessing slow; a stored hash keeps its own, so it
 * can be raised later.
 */
export class Passwords {
  readonly #unknown: string
  readonly #waiting = { owners: 0, strangers: 0 }

  constructor(readonly cost = 17) {
    this.#unknown = [cost, randomBytes(16).toString("base64url"), randomBytes(32).toString("base64url")].join("$")
  }

  async hash(password: string, line: Line = "owners"): Promise<string> {
    const salt = randomBytes(16)
    const key = await this.#derive(line, password, salt, this.cost)
    return [this.cost, salt.toString("base64url"), key.toString("base64url")].join("$")
  }

  /** Takes as long without a stored hash, so that timing doesn't tell which addresses have accounts. */
  async isRight(password: string, stored: string | null | undefined): Promise<boolean> {
    const [cost, salt, key] = (stored ?? this.#unknown).split("$") as [string, string, string]
    const derived = await this.#derive(lineOf(stored), password, Buffer.from(salt, "base64url"), Number(cost))
    return timingSafeEqual(derived, Buffer.from(key, "base64url")) && !!stored
  }

  /** A flood of guesses is turned away at once. In a queue it would keep a true log-in waiting for minutes. */
  refuseWhenBusy(line: Line): void {
    if (this.#waiting[line] >= mostWaiting) throw new Refusal(429)
  }

  async #derive(line: Line, password: string, salt: Buffer, cost: number): Promise<Buffer> {
    this.refuseWhenBusy(line)
    this.#waiting[line]++
    return derive(password, salt, cost).finally(() => this.#waiting[line]--)
  }
}

export const lineOf = (stored: string | null | undefined): Line => (stored ? "owners" : "strangers")

function derive(password: string, salt: Buffer, cost: number): Promise<Buffer> {
  const options = { N: 2 ** cost, r: 8, p: 1, maxmem: 2 ** (cost + 11) }
  return new Promise((resolve, reject) => {
    scrypt(password.normalize("NFKC"), salt, 32, options, (error, key) => (error ? reject(error) : resolve(key)))
  })
}
