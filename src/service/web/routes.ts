import type { Context, Hono } from "hono"
import type { UserId } from "../../doc/model/item-record"
import { LINK_TOKEN_HEADER } from "../../org/util/link-token"
import { hashOf, type Session } from "../account/sessions"
import type { User } from "../account/users"
import type { ServiceContext } from "../service-context"
import { findToken } from "../sharing/join"
import { LargeBodies } from "./large-bodies"
import { type Body, type Form, receiveBody, usualBody, withoutBody } from "./read-body"
import { Refusal } from "./refusal"

export { type Form, parseJson } from "./read-body"
export { Refusal } from "./refusal"

export interface OpenRequest extends Body {
  c: Context
  /** Long answers call it between their parts, and go on when it is their account's turn again. */
  pause: () => Promise<void>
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

/**
 * Registers paths with the checks that go before every answer. Each answer takes its account's turn: what somebody asks
 * for costs nobody else time.
 */
export class Routes {
  readonly #largeBodies = new LargeBodies()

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
      const { sessions, thread } = this.context
      const { account, most } = this.#senderOf(c, largestBody)
      const largest = method === "get" ? 0 : most

      return this.#largeBodies.take(account, largest, c, async hold => {
        const body = largest ? await receiveBody(c, largest, hold) : withoutBody
        return thread.run(account, async () => {
          const received = await body()
          // Asked only now: it may have ended while the request waited.
          const tokens = sessionTokens(c.req.header("cookie"))
          const session = isFromPage(c) ? sessions.find(tokens) : undefined
          if (session && sessions.prolong(session)) {
            setSessionCookie(c, this.context, tokens.find(token => hashOf(token) === session.tokenHash)!)
          }
          const linkToken = c.req.header(LINK_TOKEN_HEADER)
          const result = await answer({ ...received, c, session, linkToken, pause: () => thread.pause(account) })
          return result instanceof Response ? result : c.json(result)
        })
      })
    })
  }

  /** Who sends a request: in whose turn it is answered, and how many bytes may come with it. */
  #senderOf(c: Context, largestBody: number): { account: unknown; most: number } {
    const { sessions, documents } = this.context
    const session = sessions.find(sessionTokens(c.req.header("cookie")))
    const isLoggedIn = isFromPage(c) && session && !session.isPending
    const linkToken = c.req.header(LINK_TOKEN_HEADER)
    const link = linkToken && !isLoggedIn ? findToken(documents, linkToken) : undefined
    const account = session?.user ?? (link ? visitorsOf(link.document) : "strangers")
    if (isLoggedIn || link?.share.linkOn) return { account, most: largestBody }
    // Nobody else may send large bodies, which fill the memory. A page whose link was turned off still gets its answer.
    return { account, most: linkToken || largestBody === usualBody ? usualBody : 0 }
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
    const user = this.context.users.byId(session.user)
    if (!user) throw new Refusal(401)
    if (isOthersPage(form, user)) throw new Refusal(403)
    return { ...request, session, user, client: form.clientId || undefined }
  }
}

/**
 * Whether the page that sends a form shows another account. Its number alone doesn't tell: once the database is lost, or
 * an older copy is put back, the next to sign up gets it.
 */
export function isOthersPage({ crosscheck_user_id: id, crosscheck_joined: joined }: Form, user?: User): boolean {
  if (!id) return false
  return !user || id !== String(user.id) || (!!joined && joined !== new Date(user.joined).toISOString())
}

/** In whose turn they are answered. Anybody can be a thousand visitors, also of a thousand links of his own. */
export const visitorsOf = (document: UserId) => `visitors of ${document}`

/** Cookies come with requests of foreign pages too, but those can't send this header without asking first. */
const isFromPage = (c: Context) => c.req.header("x-requested-with") === "XMLHttpRequest"

/** Browsers send a cookie to all ports of a machine. Under one name, two Plorins there would log each other out. */
const cookieName = ({ address }: ServiceContext) => `plorin_session_${address.replace(/\W+/g, "_")}`
/** Finds session cookies of any name: the address may have changed, and earlier versions had one name for all. */
const cookiePattern = /(?:^|;\s*)plorin_session\w*=([\w-]+)/g
/** Each is looked up, and anybody can send thousands. */
const mostTokens = 100

/** Any of them may belong to a session here: those of other Plorins on the machine come along. */
export const sessionTokens = (cookies: string | undefined | null): string[] =>
  [...(cookies ?? "").matchAll(cookiePattern)].slice(0, mostTokens).map(([, token]) => token!)

export function setSessionCookie(c: Context, context: ServiceContext, token: string): void {
  const secure = context.address.startsWith("https:") ? "; Secure" : ""
  const days90 = 90 * 86_400
  c.header("set-cookie", `${cookieName(context)}=${token}; HttpOnly; SameSite=Lax; Path=/; Max-Age=${days90}${secure}`)
}

export function removeSessionCookie(c: Context, context: ServiceContext): void {
  c.header("set-cookie", `${cookieName(context)}=; HttpOnly; SameSite=Lax; Path=/; Max-Age=0`)
}
