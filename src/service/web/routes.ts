import type { Context, Hono } from "hono"
import { LINK_TOKEN_HEADER } from "../../org/util/link-token"
import type { Session } from "../account/sessions"
import type { User } from "../account/users"
import type { ServiceContext } from "../service-context"
import { findToken } from "../sharing/join"
import { type Form, noBody, readBody, usualBody } from "./read-body"
import { Refusal } from "./refusal"
import { Turns } from "./turns"

export { type Form, parseJson } from "./read-body"
export { Refusal } from "./refusal"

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
  /** Together they would fill the memory. */
  readonly #largeBodies = new Turns()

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
        if (origin && origin !== this.context.address) {
          throw new Refusal(403, { error: "wrong_address", address: this.context.address })
        }
      }
      const session = isFromPage(c) ? this.context.sessions.find(sessionToken(c.req.header("cookie"))) : undefined
      // Nobody fills the memory without a session or a link.
      const linkToken = c.req.header(LINK_TOKEN_HEADER)
      const hasBody = method !== "get" && (session || linkToken || largestBody === usualBody)
      const isLogged = session && !session.isPending
      const isKnown = isLogged || (linkToken && findToken(this.context.documents, linkToken)?.share.linkOn)
      const read = () => readBody(c, isKnown ? largestBody : usualBody)
      const isLarge = isKnown && !(Number(c.req.header("content-length")) <= usualBody)
      const { form, json } = !hasBody
        ? noBody
        : await (isLarge ? this.#largeBodies.take(isLogged ? session.user : linkToken, read) : read())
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
