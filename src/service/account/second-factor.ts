import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"
import { Secret, TOTP } from "otpauth"
import { generateRandomId } from "../../org/util/random-id"
import { secretKey } from "../storage/secret-key"
import type { User } from "./users"

const codeCount = 10
const period = 30

interface Factor {
  isOn: boolean
  secret: string
  recoveryCodes: string[]
  /** The time step of the last code, which doesn't work twice. */
  lastStep: number
}

/** What an account's second factor needs is shown to its user again, so it is encrypted, not hashed. */
export class SecondFactors {
  constructor(
    readonly dataFolder: string,
    readonly now: () => number,
  ) {}

  read(user: User): Factor | undefined {
    return user.secondFactor === null ? undefined : JSON.parse(this.#decrypt(JSON.parse(user.secondFactor).sealed))
  }

  seal(factor: Factor): string {
    return JSON.stringify({ isOn: factor.isOn, sealed: this.#encrypt(JSON.stringify(factor)) })
  }

  create(): Factor {
    return { isOn: false, secret: new Secret({ size: 20 }).base32, recoveryCodes: newRecoveryCodes(), lastStep: 0 }
  }

  address({ secret }: Factor, email: string): string {
    return new TOTP({ issuer: "Plorin", label: email, secret, period }).toString()
  }

  /** Uses a code from the user's device. The step before and after count too: clocks differ. */
  take(factor: Factor, code: string): boolean {
    const timestamp = this.now()
    const token = code.replace(/\s/g, "")
    const delta = new TOTP({ secret: factor.secret, period }).validate({ token, window: 1, timestamp })
    if (delta === null) return false
    const present = Math.floor(timestamp / 1000 / period)
    const step = present + delta
    // A later step was noted while the clock ran ahead. It would refuse every code until that time.
    const wasPossible = factor.lastStep <= present + 1
    if (wasPossible && step <= factor.lastStep) return false
    factor.lastStep = step
    return true
  }

  #encrypt(text: string): string {
    const nonce = randomBytes(12)
    const cipher = createCipheriv("aes-256-gcm", secretKey(this.dataFolder), nonce)
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString("base64")
  }

  #decrypt(text: string): string {
    const bytes = Buffer.from(text, "base64")
    const decipher = createDecipheriv("aes-256-gcm", secretKey(this.dataFolder), bytes.subarray(0, 12))
    decipher.setAuthTag(bytes.subarray(12, 28))
    return decipher.update(bytes.subarray(28), undefined, "utf8") + decipher.final("utf8")
  }
}

export const newRecoveryCodes = () =>
  Array.from({ length: codeCount }, () => generateRandomId(10).toLowerCase().replace(/^.{5}/, "$&-"))
