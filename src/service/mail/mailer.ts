import { mkdirSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { Mail } from "./mail"
import { type SmtpSettings, sendBySmtp } from "./smtp"

export interface MailerOptions {
  dataFolder: string
  smtp: SmtpSettings | undefined
  now: () => number
  log: (message: string) => void
}

/** Sends mail by SMTP, or leaves one readable file per mail in the outbox. */
export class Mailer {
  readonly #pending = new Set<Promise<void>>()
  #count = 0

  constructor(readonly options: MailerOptions) {}

  /** Whether mail reaches people by itself. Without that nobody should wait for a code. */
  get reachesPeople(): boolean {
    return this.options.smtp !== undefined
  }

  send(mail: Mail): void {
    const { smtp, log } = this.options
    // The process may end before the mail server has taken it.
    const file = this.keep(mail)
    if (!smtp) return
    const sending = sendBySmtp(smtp, mail)
      .then(() => rmSync(file))
      .catch(error => log(`A mail (${mail.kind}) could not be sent and lies in the outbox: ${error.message}`))
      .finally(() => this.#pending.delete(sending))
    this.#pending.add(sending)
  }

  /** Writes the mail to the outbox, whether or not there is a mail server, and returns its file. */
  keep({ kind, to, subject, text }: Mail): string {
    const folder = join(this.options.dataFolder, "outbox")
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const time = new Date(this.options.now()).toISOString().replaceAll(":", "-").slice(0, -1)
    const file = join(folder, `${time}-${String(this.#count++).padStart(4, "0")}-${kind}.txt`)
    writeFileSync(file, `To: ${to}\nSubject: ${subject}\n\n${text}\n`, { mode: 0o600, flush: true })
    return file
  }

  async close(): Promise<void> {
    await Promise.all(this.#pending)
  }
}
