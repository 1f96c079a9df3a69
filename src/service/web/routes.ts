import type { Context, Hono } from "hono"
import { LINK_TOKEN_HEADER } from "../../org/util/link-token"
import type { Session } from "../account/sessions"
import type { User } from "../account/users"
import type { ServiceContext } from "../service-context"
import { findToken } from "../sharing/join"

const statuses = {
  /** For refusals whose body holds a text that the user should read. */
  200: "refused",
  400: "bad_request",
  401: "not_logged_in",
  403: "forbidden",
  404: "not_found",
  413: "too_large",
  429: "slow_down",
} as const

/** Ends a request with one of the answers that every page knows. */
export class Refusal extends Error {
  constructor(
    readonly status: keyof typeof statuses,
    readonly body: object = { error: statuses[status] },
  ) {
    super(statuses[status])
  }
}

export type Form = Record<string, string>

export interface OpenRequest {
  c: Context
  form: Form
  /** What a request with a JSON body holds. */
  json: unknown
  /** Who is logged in, if anybody. Only requests of a page have one. */
  session: Session | undefined
  /** The token in the address of the page that asks, if that is the page of a link. Anybody can send any text here. */
  linkToken: string | undefined
}

export interface UserRequest extends OpenRequest {
  session: Session
  user: User
  /** The page that asks. It hears nothing of the change that it makes itself. */
  client: string | undefined
}

type Answer = object | Response | Promise<object | Response>
type Method = "get" | "post" | "delete"

/** Registers paths with the checks that go before every answer. */
export class Routes {
  constructor(
    readonly app: Hono,
    readonly context: ServiceContext,
  ) {}

  /** For everybody. */
  open(method: Method, path: string, answer: (request: OpenRequest) => Answer, largestBody = usualBody): void {
    this.app.on(method.toUpperCase(), path, async c => {
      // Outlines must not stay in a cache on the disk after logging out. An answer may set another value.
      c.header("cache-control", "no-store")
      if (method !== "get") {
        const origin = c.req.header("origin")
        if (origin && origin !== this.context.address) throw new Refusal(403)
      }
      const session = isFromPage(c) ? this.context.sessions.find(sessionToken(c.req.header("cookie"))) : undefined
      // Nobody fills the memory without a session or a link.
      const linkToken = c.req.header(LINK_TOKEN_HEADER)
      const hasBody = method !== "get" && (session || linkToken || largestBody === usualBody)
      const isKnown = session || (linkToken && findToken(this.context.documents, linkToken)?.share.linkOn)
      const { form, json } = hasBody ? await readBody(c, isKnown ? largestBody : usualBody) : noBody
      if (session && this.context.sessions.prolong(session)) {
        setSessionCookie(c, this.context, sessionToken(c.req.header("cookie"))!)
      }
      const result = await answer({ c, form, json, session, linkToken })
      return result instanceof Response ? result : c.json(result)
    })
  }

  /** For users who are logged in. */
  user(method: Method, path: string, answer: (request: UserRequest) => Answer): void {
    this.open(method, path, request => answer(this.requireUser(request)))
  }

  /** Refuses everybody who isn't logged in. */
  requireUser(request: OpenRequest): UserRequest {
    const { c, form, session } = request
    if (!isFromPage(c)) throw new Refusal(403)
    if (!session || session.isPending) throw new Refusal(401)
    const crosscheck = form.crosscheck_user_id
    if (crosscheck && crosscheck !== String(session.user)) throw new Refusal(403)
    const user = this.context.users.byId(session.user)
    if (!user) throw new Refusal(401)
    return { ...request, session, user, client: form.clientId || undefined }
  }
}

/** Cookies come with requests of foreign pages too, but those can't send this header without asking first. */
const isFromPage = (c: Context) => c.req.header("x-requested-with") === "XMLHttpRequest"

const usualBody = 2 ** 20
const noBody = { form: {} as Form, json: undefined }

async function readBody(c: Context, largest: number): Promise<{ form: Form; json: unknown }> {
  try {
    return await parseBody(c, largest)
  } catch (error) {
    // It was cut off on its way, or isn't what its type says.
    throw error instanceof Refusal ? error : new Refusal(400)
  }
}

async function parseBody(c: Context, largest: number): Promise<{ form: Form; json: unknown }> {
  const form: Form = Object.create(null)
  const type = c.req.header("content-type") ?? ""
  if (type.startsWith("multipart/form-data")) {
    const data = await new Response(await readBytes(c, largest), { headers: { "content-type": type } }).formData()
    for (const [name, value] of data) if (typeof value === "string") form[name] = value
    return { form, json: undefined }
  }
  const text = await readText(c, largest)
  if (type.startsWith("application/json")) return { form, json: parseJson(text) }
  for (const [name, value] of new URLSearchParams(text)) form[name] = value
  return { form, json: undefined }
}

/** A body that tells its length is read at once; others are counted while they come. */
async function readText(c: Context, largest: number): Promise<string> {
  const length = c.req.header("content-length")
  if (length === undefined) return (await readBytes(c, largest)).toString()
  if (Number(length) > largest) throw new Refusal(413)
  return c.req.text()
}

async function readBytes(c: Context, largest: number): Promise<Buffer<ArrayBuffer>> {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of c.req.raw.body ?? []) {
    size += part.length
    if (size > largest) throw new Refusal(413)
    parts.push(part)
  }
  return Buffer.concat(parts)
}

/** A field that holds JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal(400)
  }
}

const cookieName = "plorin_session"
const cookiePattern = new RegExp(`(?:^|;\\s*)${cookieName}=([\\w-]+)`)

export const sessionToken = (cookies: string | undefined | null) => cookies?.match(cookiePattern)?.[1]

export function setSessionCookie(c: Context, context: ServiceContext, token: string): void {
  const secure = context.address.startsWith("https:") ? "; Secure" : ""
  const days90 = 90 * 86_400
  c.header("set-cookie", `${cookieName}=${token}; HttpOnly; SameSite=Lax; Path=/; Max-Age=${days90}${secure}`)
}

export function removeSessionCookie(c: Context): void {
  c.header("set-cookie", `${cookieName}=; HttpOnly; SameSite=Lax; Path=/; Max-Age=0`)
}
