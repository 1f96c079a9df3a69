import { randomBytes } from "node:crypto"
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { timeInName } from "../storage/bounded-folder"
import type { Mail } from "./mailer"
import { type SmtpSettings, smtpSender } from "./smtp"

interface MailQueueOptions {
  folder: string
  smtp: SmtpSettings
  now: () => number
  log: (message: string) => void
  /** Takes a mail that will never be sent. */
  giveUp: (mail: Mail) => void
}

interface Entry {
  mail: Mail
  made: number
  tries: number
  /** Runs while the mail waits for its next try. */
  pause?: NodeJS.Timeout | undefined
  /** Where it is stored. Urgent mails aren't: after a restart nobody waits for them. */
  file?: string
  answer?: (wasSent: boolean) => void
}

const hour = 3_600_000
const keptFor = 72 * hour
const firstPause = 500
const urgentTries = 2
const urgentPatience = 15_000

/**
 * Hands mails to the mail server one at a time, since servers turn away many connections at once, and tries again. Urgent
 * mails have a connection of their own: a server may take minutes to check a text.
 */
export class MailQueue {
  readonly #entries = new Set<Entry>()
  readonly #send: ReturnType<typeof smtpSender>
  readonly #sendUrgent: ReturnType<typeof smtpSender>
  /** What is on its way: an urgent mail, another one, or both. */
  readonly #sending = new Map<boolean, Promise<void>>()
  #isClosed = false
  #hasSent = false

  constructor(readonly options: MailQueueOptions) {
    const { folder, smtp, log } = options
    this.#send = smtpSender(smtp)
    this.#sendUrgent = smtpSender(smtp, urgentPatience)
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    for (const name of readdirSync(folder).sort()) {
      if (!name.endsWith(".json")) continue
      const file = join(folder, name)
      try {
        const { mail, made } = JSON.parse(readFileSync(file, "utf8"))
        this.#entries.add({ mail, made, tries: 0, file })
      } catch {
        log(`The waiting mail ${name} can't be read.`)
      }
    }
    this.#sendNext(false)
  }

  add(mail: Mail): void {
    const made = this.options.now()
    const file = join(this.options.folder, `${timeInName(made)}-${randomBytes(4).toString("hex")}.json`)
    writeFileSync(`${file}.new`, JSON.stringify({ mail, made }), { mode: 0o600, flush: true })
    renameSync(`${file}.new`, file)
    this.#entries.add({ mail, made, tries: 0, file })
    this.#sendNext(false)
  }

  /** Doesn't wait for the others, and tells whether the server took it. */
  async addUrgent(mail: Mail): Promise<boolean> {
    const entry: Entry = { mail, made: this.options.now(), tries: 0 }
    const answered = new Promise<boolean>(resolve => {
      entry.answer = resolve
    })
    this.#entries.add(entry)
    this.#sendNext(true)
    const wasSent = await Promise.race([answered, delay(urgentPatience, false, { ref: false })])
    this.#entries.delete(entry)
    return wasSent
  }

  filesOf(concerns: (mail: Mail) => boolean): string[] {
    return [...this.#entries].flatMap(({ mail, file }) => (file && concerns(mail) ? [file] : []))
  }

  /** Gives the mails on their way a moment. The others stay stored. */
  async close(): Promise<void> {
    this.#isClosed = true
    for (const { pause } of this.#entries) clearTimeout(pause)
    await Promise.race([Promise.all(this.#sending.values()), delay(3000, undefined, { ref: false })])
    for (const { answer } of this.#entries) answer?.(false)
  }

  #sendNext(isUrgent: boolean) {
    if (this.#sending.has(isUrgent) || this.#isClosed) return
    const entry = [...this.#entries].find(({ pause, answer }) => !pause && !!answer === isUrgent)
    if (!entry) return
    const sending = this.#try(entry)
      .catch(error => this.options.log(`The mail queue can't be written: ${error.message}`))
      .finally(() => {
        this.#sending.delete(isUrgent)
        this.#sendNext(isUrgent)
      })
    this.#sending.set(isUrgent, sending)
  }

  async #try(entry: Entry) {
    const { now, log, giveUp } = this.options
    const { mail, file, answer } = entry
    if (file && !existsSync(file)) {
      // Its sender's account was deleted, or the operator took it away.
      this.#entries.delete(entry)
      return
    }
    const send = answer ? this.#sendUrgent : this.#send
    const failure: Failure | undefined = await send(mail).then(undefined, error => error)
    entry.tries++
    if (!failure) this.#hasSent = true
    const hasTime = answer ? entry.tries < urgentTries : now() - entry.made < keptFor
    if (failure && hasTime && !(this.#hasSent && isFinal(failure))) {
      if (entry.tries === 1) log(`A mail (${mail.kind}) could not be sent and is tried again: ${reasonOf(failure)}`)
      const resume = () => {
        entry.pause = undefined
        this.#sendNext(!!answer)
      }
      entry.pause = setTimeout(resume, Math.min(firstPause * 3 ** (entry.tries - 1), hour)).unref()
      return
    }
    this.#entries.delete(entry)
    answer?.(!failure)
    if (failure)
      log(`A mail (${mail.kind}) could not be sent${file ? " and lies in the outbox" : ""}: ${reasonOf(failure)}`)
    if (!file) return
    if (failure) giveUp(mail)
    rmSync(file, { force: true })
  }
}

type Failure = Error & { responseCode?: number; command?: string; code?: string }

/** A host with several addresses that all refuse has no message of its own. */
const reasonOf = ({ message, code, errors }: Failure & { errors?: Error[] }) =>
  code === "EAUTH"
    ? `${message}. PLORIN_SMTP is taken as it is written: "@" is "@" there, not "%40".`
    : message || errors?.map(error => error.message).join(", ") || code

/**
 * The server refuses this very mail, if it has taken others. Else it may mean the sender, whom many servers refuse only
 * with the recipient. That and a refused log-in pass when the operator mends the setting.
 */
const isFinal = ({ responseCode = 0, command }: Failure) =>
  responseCode >= 500 && (command === "RCPT TO" || command === "DATA")
