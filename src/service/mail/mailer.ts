import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { UserId } from "../../doc/model/item-record"
import { RateLimit } from "../account/rate-limit"
import { keepFile, timeInName } from "../storage/bounded-folder"
import { MailQueue } from "./mail-queue"
import type { SmtpSettings } from "./smtp"

export interface Mail {
  kind: "code" | "invitation" | "password" | "address" | "deletion" | "report" | "push" | "summary"
  to: string
  subject: string
  text: string
}

/**
 * Whose budget pays for a mail: a user who writes to somebody else, a "stranger" who isn't logged in, or the "service"
 * when it writes to the confirmed address of an account.
 */
export type Sender = UserId | "stranger" | "service"

export interface MailerOptions {
  dataFolder: string
  smtp: SmtpSettings | undefined
  now: () => number
  log: (message: string) => void
}

const hour = 3_600_000
const largestOutbox = 10 * 2 ** 20
const longestText = 100_000

const kindOf = (fileName: string) => /-\d{4,}-([a-z]{1,20})\.txt$/.exec(fileName)?.[1] as Mail["kind"] | undefined

/** Sends mail by SMTP, or leaves one readable file per mail in the outbox. */
export class Mailer {
  readonly #outbox: string
  readonly #queue: MailQueue | undefined
  readonly #budgets: Record<"address" | "newcomer" | "stranger" | "user" | "all", RateLimit>
  #count = 0

  constructor(readonly options: MailerOptions) {
    const { dataFolder, smtp, now, log } = options
    this.#budgets = {
      address: new RateLimit(now, 5, hour / 4),
      // A club may sign up in one evening.
      newcomer: new RateLimit(now, 60, hour),
      stranger: new RateLimit(now, 20, hour),
      user: new RateLimit(now, 50, hour),
      all: new RateLimit(now, 300, hour),
    }
    this.#outbox = join(dataFolder, "outbox")
    const folder = join(dataFolder, "mail-queue")
    this.#queue = smtp && new MailQueue({ folder, smtp, now, log, giveUp: mail => this.keep(mail) })
  }

  /** Whether mail reaches people by itself. Without that nobody should wait for a code. */
  get reachesPeople(): boolean {
    return this.#queue !== undefined
  }

  /**
   * Takes one mail from the sender's budget; false when that is used up. Ask before making the mail's link or code,
   * which ends the one that was mailed before.
   */
  allows(sender: Sender, kind: Mail["kind"], to: string): boolean {
    const { address, newcomer, stranger, user, all } = this.#budgets
    const charges: [RateLimit, string][] = []
    // Somebody may well share a dozen lists with one colleague.
    if (!["invitation", "push", "report"].includes(kind)) charges.push([address, `${kind} ${to}`])
    if (sender === "stranger") charges.push([kind === "code" ? newcomer : stranger, ""])
    else if (sender !== "service") charges.push([user, `${kind} ${sender}`])
    // The service's own mails don't count: a flood must not keep people from logging in.
    if (sender !== "service") charges.push([all, ""])
    if (charges.some(([budget, subject]) => budget.isReached(subject))) return false
    for (const [budget, subject] of charges) budget.count(subject)
    return true
  }

  /** Stores the mail and sends it when the mail server takes it, also after a restart. */
  send(mail: Mail): void {
    if (this.#queue) this.#queue.add(mail)
    else this.keep(mail)
  }

  /** For a mail that somebody waits for. False when the mail server didn't take it: it won't be sent later. */
  async sendNow(mail: Mail): Promise<boolean> {
    if (this.#queue) return this.#queue.addUrgent(mail)
    this.keep(mail)
    return true
  }

  /** Writes the mail to the outbox, whether or not there is a mail server. */
  keep({ kind, to, subject, text }: Mail): void {
    const name = `${timeInName(this.options.now())}-${String(this.#count++).padStart(4, "0")}-${kind}.txt`
    const content = `To: ${to}\nSubject: ${subject}\n\n${text}`.slice(0, longestText)
    keepFile({ path: this.#outbox, largest: largestOutbox, groupOf: kindOf }, name, `${content}\n`)
  }

  /** The files of the mails to these addresses, and of the invitations that lead to one of these tokens. */
  filesOf(addresses: readonly string[], tokens: readonly string[]): string[] {
    const concerns = ({ kind, to, text }: Pick<Mail, "kind" | "to" | "text">) =>
      addresses.some(address => address.toLowerCase() === to.toLowerCase()) ||
      (kind === "invitation" && tokens.includes(text.slice(text.lastIndexOf("/") + 1)))
    const kept = existsSync(this.#outbox) ? readdirSync(this.#outbox) : []
    const found = kept.filter(name => {
      const kind = kindOf(name)
      if (!kind) return false
      const text = readFileSync(join(this.#outbox, name), "utf8").trimEnd()
      return concerns({ kind, to: /^To: (.*)/.exec(text)?.[1] ?? "", text })
    })
    return [...found.map(name => join(this.#outbox, name)), ...(this.#queue?.filesOf(concerns) ?? [])]
  }

  async close(): Promise<void> {
    await this.#queue?.close()
  }
}
