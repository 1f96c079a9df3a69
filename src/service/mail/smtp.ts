import { createTransport } from "nodemailer"
import { StartError } from "../storage/data-folder"
import type { Mail } from "./mailer"

export interface SmtpSettings {
  host: string
  port: number
  /** Encrypted from the start, as always on port 465. Else encryption begins when the server offers it. */
  secure: boolean
  user?: string | undefined
  password?: string | undefined
  from: string
}

/**
 * "smtp://user:password@mail.example.org:587?from=plorin@example.org"; "smtps://" for a connection secure from the start.
 * User and password are taken as they are written, whatever signs they hold.
 */
export function smtpSettings(address: string): SmtpSettings {
  const [server = "", from] = address.split("?from=")
  const [, scheme, user, password, place] = /^(smtps?:\/\/)(?:([^:]*)(?::(.*))?@)?([^@]+)$/.exec(server) ?? []
  if (!scheme || !URL.canParse(scheme + place)) {
    throw new StartError("PLORIN_SMTP must begin with smtp:// or smtps://, then name the server.")
  }
  const { hostname, port } = new URL(scheme + place)
  const secure = scheme === "smtps://" || port === "465"
  return {
    host: hostname.replace(/^\[|\]$/g, ""),
    port: Number(port) || (secure ? 465 : 587),
    secure,
    ...(user && { user, password }),
    from: from ?? (user?.includes("@") ? user : `plorin@${hostname}`),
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
