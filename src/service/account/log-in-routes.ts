import type { Context } from "hono"
import { isValidEmail } from "../../org/util/is-valid-email"
import { generateRandomId } from "../../org/util/random-id"
import { shortestPassword } from "../../org/util/shortest-password"
import type { ServiceContext } from "../service-context"
import {
  type Form,
  isOthersPage,
  Refusal,
  type Routes,
  removeSessionCookie,
  sessionTokens,
  setSessionCookie,
} from "../web/routes"
import { isDeletedAccount } from "./delete-account"
import { ownerOf, tooShort } from "./passwords"
import type { Session } from "./sessions"
import type { User } from "./users"

const refused = (field: "email" | "password" | "code" | "__all__", message: string) => ({
  errors: { [field]: [message] },
})

export const tooOften = "Too many attempts. Please wait 15 minutes and try again."
const notSent = "We couldn’t send you a code. Please try again in a few minutes."
const noMatch = "Email and password don’t match."

/** Signing up, logging in and out. The page asks first how an address logs in, then logs in. */
export function addLogInRoutes(routes: Routes): void {
  const { context } = routes
  const { users, sessions, secrets, mailer, failures } = context

  routes.open("post", "/api/auth", ({ c, form, session }) => {
    if (!form.email || form.email.length > 320 || !isValidEmail(form.email)) {
      return refused("email", "Please enter a valid email.")
    }
    form.email = form.email.trim()
    // Its user begins anew, under the same address: the page sees to that.
    if (isPageOfLostAccount(form)) delete form.crosscheck_user_id
    return "allowSignup" in form ? lookUp(c, form) : logIn(c, form, session)
  })

  /** A page asks before it forgets an outline, of which it may have the last copy. */
  routes.open("post", "/api/auth/known", ({ form }) => ({
    isKnown: !isPageOfLostAccount(form),
    isDeleted: isPageOfDeletedAccount(form),
  }))

  /** Pages of former versions don't tell enough: the number may be somebody else's by now. */
  const isPageOfLostAccount = (form: Form) =>
    !!form.crosscheck_joined &&
    isOthersPage(form, users.byId(Number(form.crosscheck_user_id))) &&
    !isPageOfDeletedAccount(form)

  const isPageOfDeletedAccount = ({ crosscheck_user_id: id, crosscheck_joined: joined }: Form) =>
    !!joined && isDeletedAccount(context, Number(id), joined)

  async function lookUp(c: Context, form: Form): Promise<object> {
    const email = form.email!
    const user = users.byEmail(email)
    if (!user) {
      // The log-in screen also says that it allows signing up, but there an unknown address is a typing slip.
      const screen = form.beacon ?? c.req.header("pl_beacon")
      const maySignUp = form.allowSignup === "true" && screen !== "login-screen"
      if ((!maySignUp || form.crosscheck_user_id) && users.byNewEmail(email)?.password) return { authType: "password" }
      if (!maySignUp) return refused("email", "There is no account with this email.")
      // The form asks only once, and may stay open for hours: so this lasts as long as a link.
      secrets.makeLink("sign-up", email)
    }
    if (user ? user.password !== null : !mailer.reachesPeople) return { authType: "password" }
    if (!mailer.allows(user ? "service" : "stranger", "code", email)) return refused("email", tooOften)
    return (await sendCode(context, "log-in", email)) ? { authType: "code" } : refused("email", notSent)
  }

  /** An unconfirmed address opens the account that asked for it only by password, and gives way to a sign-up. */
  function accountFor({ email = "", code, crosscheck_user_id }: Form): User | undefined {
    const isSignUp = !crosscheck_user_id && !mailer.reachesPeople && secrets.has("sign-up", email)
    return users.byEmail(email) ?? (code || isSignUp ? undefined : users.byNewEmail(email))
  }

  async function logIn(c: Context, form: Form, former: Session | undefined): Promise<object> {
    const email = form.email!
    const known = accountFor(form)
    const subject = known?.email ?? email
    if (failures.isReached(subject)) return refused("__all__", tooOften)
    if (isOthersPage(form, known)) return { logged_out: true }

    if (form.code && !secrets.takeCode("log-in", email, form.code)) {
      failures.count(subject)
      return refused("code", "This code is wrong or too old.")
    }
    const hasProof = !!form.code || (known && (await isPasswordRight(subject, form.password, known)))
    if (known && !hasProof) return refused("password", noMatch)
    const user = known ?? (await signUp(email, form))
    if ("errors" in user) return user
    failures.clear(subject)
    return admit(c, user, former)
  }

  /** A new account: its address is proved by a code, or can't be proved at all, and a password keeps it. */
  async function signUp(email: string, { code, password = "" }: Form): Promise<User | ReturnType<typeof refused>> {
    if (!secrets.has("sign-up", email) || (!code && mailer.reachesPeople)) {
      await isPasswordRight(email, password, undefined)
      return refused("password", noMatch)
    }
    if (!code && password.length < shortestPassword) return refused("password", tooShort)
    const hash = code ? null : await context.passwords.hash(password, "stranger")
    // The same form may have been sent twice, or somebody else's, while the hash was made.
    const other = users.byEmail(email)
    if (other && !(await isPasswordRight(email, password, other))) return refused("password", noMatch)
    const user = other ?? users.create(email, hash)
    secrets.remove("sign-up", email)
    return user
  }

  /** Every try counts as failed until the hash is checked. Otherwise many guesses sent at once would all get past the limit. */
  async function isPasswordRight(subject: string, password = "", user: User | undefined) {
    context.passwords.refuseWhenBusy(ownerOf(user))
    failures.count(subject)
    // It may have been changed meanwhile, to shut out whoever is logging in here.
    const isRight =
      (await context.passwords.isRight(password, user)) && users.byId(user!.id)?.password === user!.password
    if (isRight) failures.clear(subject)
    return isRight
  }

  function admit(c: Context, user: User, former: Session | undefined): object {
    const needsFactor = user.secondFactor !== null && JSON.parse(user.secondFactor).isOn
    if (former) endSessions(c)
    setSessionCookie(c, context, sessions.start(user.id, needsFactor))
    const sid = generateRandomId(16)
    return needsFactor ? { is_mfa_required: true, sid } : { sid }
  }

  routes.open("post", "/ajax_logout", ({ c, form, session }) => {
    // The page of somebody whose log-in had ended: this one is the next user's.
    if (session && isOthersPage(form, users.byId(session.user))) return {}
    if (session) endSessions(c)
    removeSessionCookie(c, context)
    return {}
  })

  /** Ends every session that the browser has a cookie for. With an older cookie left, it would still be logged in. */
  function endSessions(c: Context) {
    const tokens = sessionTokens(c.req.header("cookie"))
    for (let session = sessions.find(tokens); session; session = sessions.find(tokens)) {
      sessions.end(session)
      context.signals.endSession(session.tokenHash)
    }
  }

  routes.user("post", "/api/auth/sudo", async ({ user, session, form }) => {
    if (failures.isReached(user.email)) return { errors: [tooOften] }
    const isRight = form.code
      ? secrets.takeCode("access", user.email, form.code)
      : await isPasswordRight(user.email, form.password, user)
    if (!isRight) {
      if (form.code) failures.count(user.email)
      return { errors: [form.code ? "This code is wrong or too old." : "This password is wrong."] }
    }
    sessions.confirm(session)
    return {}
  })
}

function sendCode({ secrets, mailer }: ServiceContext, kind: "log-in" | "access", email: string): Promise<boolean> {
  const code = secrets.makeCode(kind, email)
  return mailer.sendNow({
    kind: "code",
    to: email,
    subject: `${code} is your Plorin code`,
    text: `Your code is ${code}. It works for 15 minutes.\n\nIf you didn't ask for it, you can ignore this mail.`,
  })
}

/** For steps that need a proof of identity from the last minutes. The page asks for it and repeats its request. */
export async function requireConfirmation(context: ServiceContext, user: User, isConfirmed: boolean): Promise<void> {
  if (isConfirmed) return
  if (user.password !== null) throw new Refusal(403, { authType: "password" })
  if (!context.mailer.allows("service", "code", user.email)) throw new Refusal(200, { errors: [tooOften] })
  if (!(await sendCode(context, "access", user.email))) throw new Refusal(200, { errors: [notSent] })
  throw new Refusal(403, { authType: "code" })
}
