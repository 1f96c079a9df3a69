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
  /** The service's own full name, if it has one. Some servers turn away whoever greets them without. */
  name?: string | undefined
}

/**
 * "smtp://user:password@mail.example.org:587?from=plorin@example.org"; "smtps://" for a connection secure from the start.
 * User and password are taken as they are written, whatever signs they hold.
 */
export function smtpSettings(address: string, ownAddress = ""): SmtpSettings {
  const [server = "", from] = address.split("?from=")
  const [, scheme, user, password, place] = /^(smtps?:\/\/)(?:([^:]*)(?::(.*))?@)?([^@]+)$/.exec(server) ?? []
  if (!scheme || !URL.canParse(scheme + place)) {
    throw new StartError("PLORIN_SMTP must begin with smtp:// or smtps://, then name the server.")
  }
  const { hostname, port } = new URL(scheme + place)
  const secure = scheme === "smtps://" || port === "465"
  const ownName = ownAddress && new URL(ownAddress).hostname
  return {
    host: hostname.replace(/^\[|\]$/g, ""),
    port: Number(port) || (secure ? 465 : 587),
    secure,
    ...(user && { user, password }),
    from: from ?? (user?.includes("@") ? user : `plorin@${hostname}`),
    name: /\.[a-z]/.test(ownName) ? ownName : undefined,
  }
}

const patience = 30_000

/**
 * Gives the function that hands one mail to the server. It fails with the server's answer. Who gives up while the server
 * still checks the text sends it again, and the server delivers both.
 */
export function smtpSender(settings: SmtpSettings, socketTimeout = 600_000): (mail: Mail) => Promise<void> {
  const { host, port, secure, user, password, from, name } = settings
  const isThisMachine = ["localhost", "127.0.0.1", "::1"].includes(host)
  // A password never travels in the clear or to a stranger, except within this machine. Other mail servers seldom have a
  // certificate for the name by which they are reached.
  const isGuarded = !isThisMachine && (secure || !!user)
  const transport = createTransport({
    host,
    port,
    secure,
    name,
    requireTLS: isGuarded,
    opportunisticTLS: !isGuarded,
    tls: { rejectUnauthorized: isGuarded },
    ...(user && { auth: { user, pass: password } }),
    connectionTimeout: patience,
    greetingTimeout: patience,
    socketTimeout,
  })
  return async ({ to, subject, text }) => {
    // As objects: a text would be read as a list of addresses.
    await transport.sendMail({
      from: { name: "Plorin", address: from },
      to: { name: "", address: to },
      subject,
      text,
      // Keeps absence notes from answering.
      headers: { "Auto-Submitted": "auto-generated" },
    })
  }
}
