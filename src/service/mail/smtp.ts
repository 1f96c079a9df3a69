import { createTransport } from "nodemailer"
import { StartError } from "../storage/data-folder"
import type { Mail } from "./mailer"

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
    host: url.hostname.replace(/^\[|\]$/g, ""),
    port: Number(url.port) || (secure ? 465 : 587),
    secure,
    ...(user && { user, password: decodeURIComponent(url.password) }),
    from: url.searchParams.get("from") ?? (user.includes("@") ? user : `plorin@${url.hostname}`),
  }
}

const patience = 30_000

/** Gives the function that hands one mail to the server. It fails with the server's answer. */
export function smtpSender({ host, port, secure, user, password, from }: SmtpSettings): (mail: Mail) => Promise<void> {
  const isThisMachine = ["localhost", "127.0.0.1", "::1"].includes(host)
  const transport = createTransport({
    host,
    port,
    secure,
    // A password never travels in the clear, except within this machine.
    requireTLS: !!user && !isThisMachine,
    // A server on this machine seldom has a certificate for the name "localhost".
    ignoreTLS: isThisMachine && !user,
    ...(user && { auth: { user, pass: password } }),
    connectionTimeout: patience,
    greetingTimeout: patience,
    socketTimeout: patience,
  })
  return async ({ to, subject, text }) => {
    // As objects: a text would be read as a list of addresses.
    await transport.sendMail({ from: { name: "Plorin", address: from }, to: { name: "", address: to }, subject, text })
  }
}
