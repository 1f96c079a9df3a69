import type { Context } from "hono"
import { isValidEmail } from "../../org/util/is-valid-email"
import { generateRandomId } from "../../org/util/random-id"
import type { ServiceContext } from "../service-context"
import { type Form, Refusal, type Routes, removeSessionCookie, sessionToken, setSessionCookie } from "../web/routes"
import { shortestPassword } from "./passwords"
import type { User } from "./users"

type Errors = Partial<Record<"email" | "password" | "code" | "__all__", string[]>>

const tooOften = "Too many attempts. Please wait 15 minutes and try again."

/** Signing up, logging in and out. The page asks first how an address logs in, then logs in. */
export function addLogInRoutes(routes: Routes): void {
  const { context } = routes
  const { users, sessions, secrets, mailer, failures } = context

  routes.open("post", "/api/auth", ({ c, form, session }) => {
    if (!form.email || !isValidEmail(form.email)) return { errors: { email: ["Please enter a valid email."] } }
    form.email = form.email.trim()
    return "allowSignup" in form ? lookUp(c, form) : logIn(c, form, session?.user)
  })

  function lookUp(c: Context, form: Form): object {
    const email = form.email!
    const user = users.byEmail(email)
    if (!user) {
      // That screen also says that it allows signing up, but there an unknown address is a typing slip.
      if (form.allowSignup !== "true" || c.req.header("pl_beacon") === "login-screen") {
        return { errors: { email: ["There is no account with this email."] } }
      }
      secrets.makeCode("sign-up", email)
    }
    if (user ? user.password !== null : !mailer.reachesPeople) return { authType: "password" }
    // Nobody should be able to fill another's mailbox.
    const subject = `codes for ${email}`
    if (failures.isReached(subject)) return { errors: { email: [tooOften] } }
    failures.count(subject)
    sendCode(context, "log-in", email)
    return { authType: "code" }
  }

  async function logIn(c: Context, form: Form, current: number | undefined): Promise<object> {
    const email = form.email!
    const refuse = (errors: Errors) => ({ errors })
    if (failures.isReached(email)) return refuse({ __all__: [tooOften] })
    let user = users.byEmail(email)
    if (form.crosscheck_user_id && form.crosscheck_user_id !== String(user?.id)) return { logged_out: true }

    const isCodeRight = !!form.code && secrets.takeCode("log-in", email, form.code)
    if (form.code && !isCodeRight) {
      failures.count(email)
      return refuse({ code: ["This code is wrong or too old."] })
    }
    if (!user) {
      if (!secrets.has("sign-up", email)) {
        await context.passwords.isRight(form.password ?? "", undefined)
        failures.count(email)
        return refuse({ password: ["Email and password don’t match."] })
      }
      const password = form.password ?? ""
      if (!isCodeRight && password.length < shortestPassword) {
        return refuse({ password: [`Please choose a password with at least ${shortestPassword} characters.`] })
      }
      const hash = isCodeRight ? null : await context.passwords.hash(password)
      // The same form may have been sent twice while the hash was made.
      user = users.byEmail(email) ?? users.create(email, hash)
      secrets.remove("sign-up", email)
    } else if (!isCodeRight && !(await context.passwords.isRight(form.password ?? "", user.password))) {
      failures.count(email)
      return refuse({ password: ["Email and password don’t match."] })
    } else if (isCodeRight && user.email.toLowerCase() !== email.toLowerCase()) {
      return refuse({ __all__: ["Please confirm this email first, or log in with your password."] })
    }
    failures.clear(email)
    return admit(c, user, current)
  }

  function admit(c: Context, user: User, current: number | undefined): object {
    const needsFactor = user.secondFactor !== null && JSON.parse(user.secondFactor).isOn
    const former = sessions.find(sessionToken(c.req.header("cookie")))
    // The page of another user must not go on with this log-in. Its own sockets end with its session.
    if (former && (former.isPending || current === user.id)) sessions.end(former)
    setSessionCookie(c, context, sessions.start(user.id, needsFactor))
    const sid = generateRandomId(16)
    return needsFactor ? { is_mfa_required: true, sid } : { sid }
  }

  routes.open("post", "/ajax_logout", ({ c, session }) => {
    if (session) {
      sessions.end(session)
      context.signals.endSession(session.tokenHash)
    }
    removeSessionCookie(c)
    return {}
  })

  routes.user("post", "/api/auth/sudo", async ({ user, session, form }) => {
    if (failures.isReached(user.email)) return { errors: [tooOften] }
    const isRight = form.code
      ? secrets.takeCode("access", user.email, form.code)
      : await context.passwords.isRight(form.password ?? "", user.password)
    if (!isRight) {
      failures.count(user.email)
      return { errors: [form.code ? "This code is wrong or too old." : "This password is wrong."] }
    }
    sessions.confirm(session)
    return {}
  })
}

export function sendCode({ secrets, mailer }: ServiceContext, kind: "log-in" | "access", email: string): void {
  const code = secrets.makeCode(kind, email)
  mailer.send({
    kind: "code",
    to: email,
    subject: `${code} is your Plorin code`,
    text: `Your code is ${code}. It works for 15 minutes.\n\nIf you didn't ask for it, you can ignore this mail.`,
  })
}

/** For steps that need a proof of identity from the last minutes. The page asks for it and repeats its request. */
export function requireConfirmation(context: ServiceContext, user: User, isConfirmed: boolean): void {
  if (isConfirmed) return
  if (user.password === null) sendCode(context, "access", user.email)
  throw new Refusal(403, { authType: user.password === null ? "code" : "password" })
}
