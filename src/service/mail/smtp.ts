import { randomBytes } from "node:crypto"
import { connect as connectPlain, type Socket } from "node:net"
import { hostname } from "node:os"
import { connect as connectSecure } from "node:tls"
import { StartError } from "../storage/data-folder"
import type { Mail } from "./mail"

export interface SmtpSettings {
  host: string
  port: number
  /** Encrypted from the start (port 465). Else encryption begins when the server offers it. */
  secure: boolean
  user?: string | undefined
  password?: string | undefined
  from: string
}

/** "smtp://user:password@mail.example.org:587?from=plorin@example.org"; "smtps://" for a connection secure from the start. */
export function smtpSettings(address: string): SmtpSettings {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (url?.protocol !== "smtp:" && url?.protocol !== "smtps:") {
    throw new StartError("The mail server's address must begin with smtp:// or smtps://.")
  }
  const secure = url.protocol === "smtps:"
  const user = decodeURIComponent(url.username)
  return {
    host: url.hostname,
    port: Number(url.port) || (secure ? 465 : 587),
    secure,
    ...(user && { user, password: decodeURIComponent(url.password) }),
    from: url.searchParams.get("from") ?? (user.includes("@") ? user : `plorin@${url.hostname}`),
  }
}

const patience = 30_000

export async function sendBySmtp(settings: SmtpSettings, mail: Mail): Promise<void> {
  const { host, port, secure, user, password, from } = settings
  let talk = new Conversation(secure ? connectSecure({ host, port, servername: host }) : connectPlain({ host, port }))
  try {
    await talk.expect(220)
    let offers = await talk.say(`EHLO ${hostname()}`, 250)
    if (!secure && /^250.STARTTLS/im.test(offers)) {
      await talk.say("STARTTLS", 220)
      talk = new Conversation(connectSecure({ socket: talk.release(), servername: host }))
      offers = await talk.say(`EHLO ${hostname()}`, 250)
    }
    if (user) {
      // A password never travels in the clear, except within this machine.
      if (!talk.isSecure && !["localhost", "127.0.0.1", "::1"].includes(host)) {
        throw new Error("The mail server offers no encryption.")
      }
      await talk.say(`AUTH PLAIN ${Buffer.from(`\0${user}\0${password}`).toString("base64")}`, 235)
    }
    await talk.say(`MAIL FROM:<${address(from)}>`, 250)
    await talk.say(`RCPT TO:<${address(mail.to)}>`, 250)
    await talk.say("DATA", 354)
    await talk.say(message(from, mail), 250)
    await talk.say("QUIT", 221).catch(() => undefined)
  } finally {
    talk.end()
  }
}

/** Line breaks or brackets in an address would begin a command of their own. */
function address(text: string): string {
  if (/[\s<>]/.test(text)) throw new Error("This is no mail address.")
  return text
}

export function message(from: string, { to, subject, text }: Mail): string {
  const body = Buffer.from(text.replace(/\r?\n/g, "\r\n")).toString("base64").replace(/.{76}/g, "$&\r\n")
  return [
    `From: Plorin <${address(from)}>`,
    `To: <${address(to)}>`,
    `Subject: ${encodedWords(subject)}`,
    `Date: ${new Date().toUTCString().replace("GMT", "+0000")}`,
    `Message-ID: <${randomBytes(16).toString("hex")}@${from.split("@").at(-1)}>`,
    "MIME-Version: 1.0",
    "Content-Type: text/plain; charset=utf-8",
    "Content-Transfer-Encoding: base64",
    "",
    body,
    ".",
  ].join("\r\n")
}

/** Headers hold plain letters only, in words of at most 75 characters. */
function encodedWords(text: string): string {
  const words: string[] = []
  let word = ""
  for (const character of text) {
    if (Buffer.byteLength(word + character) > 42) {
      words.push(word)
      word = ""
    }
    word += character
  }
  return [...words, word].map(part => `=?utf-8?B?${Buffer.from(part).toString("base64")}?=`).join("\r\n ")
}

class Conversation {
  #received = ""
  #failure: Error | undefined
  #wake: (() => void) | undefined

  constructor(readonly socket: Socket) {
    socket.setTimeout(patience, () => socket.destroy(new Error("The mail server doesn't answer.")))
    socket.on("data", this.#hear)
    socket.on("error", error => this.#fail(error))
    socket.on("close", () => this.#fail(new Error("The mail server ended the conversation.")))
  }

  get isSecure(): boolean {
    return "encrypted" in this.socket
  }

  say(line: string, expected: number): Promise<string> {
    this.socket.write(`${line}\r\n`)
    return this.expect(expected)
  }

  /** An answer may have many lines; only its last has a blank after the number. */
  async expect(code: number): Promise<string> {
    while (true) {
      const end = /^\d{3} .*\r?\n/m.exec(this.#received)
      if (end) {
        const length = end.index + end[0].length
        const answer = this.#received.slice(0, length)
        this.#received = this.#received.slice(length)
        if (!end[0].startsWith(String(code))) throw new Error(`The mail server answered: ${end[0].trim()}`)
        return answer
      }
      if (this.#failure) throw this.#failure
      await new Promise<void>(resolve => {
        this.#wake = resolve
      })
    }
  }

  /** Hands the connection on, to be encrypted. */
  release(): Socket {
    this.socket.removeAllListeners("data")
    return this.socket
  }

  end(): void {
    this.socket.destroy()
  }

  #hear = (data: unknown) => {
    this.#received += data
    this.#wake?.()
  }

  #fail(error: Error) {
    this.#failure ??= error
    this.#wake?.()
  }
}
