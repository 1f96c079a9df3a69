/*
 * Finishes log-ins that still need a second factor, and lets a logged-in user set that factor up,
 * turn it off or renew its recovery codes. The factor is stored sealed in the user's record: a
 * handler reads it, changes the object and must seal and store it again, or the change is lost.
 * Both log-in routes go from the pending session through the shared failure limit to a new, full
 * session. Set-up takes two calls, first init, then enable with a code.
 */
import type { Context } from "hono"
import { Refusal, type Routes, setSessionCookie } from "../web/routes"
import { requireConfirmation, tooOften } from "./log-in-routes"
import { newRecoveryCodes, SecondFactors } from "./second-factor"
import type { Session } from "./sessions"
import { changeAccount } from "./user-data"
import type { User } from "./users"

/** The second step of a log-in, and its set-up. */
export function addSecondFactorRoutes(routes: Routes): void {
  const { context } = routes
  const { users, sessions, failures } = context
  const factors = new SecondFactors(context.folder.path, context.now)

  // Accepts only a session whose password or mailed code was right but whose second factor is
  // still due; a full session gets 401 too.
  const pendingUser = (session: Session | undefined) => {
    const user = session?.isPending ? users.byId(session.user) : undefined
    if (!user) throw new Refusal(401)
    return { user, session: session!, factor: factors.read(user)! }
  }

  /** What keeps a code from being taken. Wrong ones are counted. */
  const problemOf = (user: User, takeCode: () => boolean) => {
    // The limit comes before `takeCode`, so once it is reached a right code is neither accepted
    // nor used up.
    if (failures.isReached(subjectOf(user))) return { errors: [tooOften] }
    if (takeCode()) return undefined
    failures.count(subjectOf(user))
    return { errors: ["This code is wrong or too old."] }
  }

  const admit = (c: Context, session: Session, user: User) => {
    failures.clear(subjectOf(user))
    // The pending session is replaced, not upgraded: the browser gets a new cookie, and the old
    // token no longer opens anything.
    sessions.end(session)
    setSessionCookie(c, context, sessions.start(user.id))
  }

  routes.open("post", "/api/auth/mfa", ({ c, form, session: current }) => {
    const { user, session, factor } = pendingUser(current)
    const problem = problemOf(user, () => factors.take(factor, form.mfa_code ?? ""))
    if (problem) return problem
    // Stores the factor as `take` left it, before the session starts.
    users.update(user.id, { secondFactor: factors.seal(factor) })
    admit(c, session, user)
    return {}
  })

  routes.open("post", "/api/auth/mfa/recovery-code", ({ c, form, session: current }) => {
    const { user, session, factor } = pendingUser(current)
    const code = (form.recovery_code ?? "").trim().toLowerCase()
    const problem = problemOf(user, () => factor.recoveryCodes.includes(code))
    if (problem) return problem
    // A recovery code works once. Nothing is awaited between reading the factor and storing it, so
    // two requests can't both spend the same code.
    factor.recoveryCodes = factor.recoveryCodes.filter(other => other !== code)
    const wasLast = !factor.recoveryCodes.length
    // Using the last code brings a fresh set, which the answer shows; otherwise the user would
    // have none left.
    if (wasLast) factor.recoveryCodes = newRecoveryCodes()
    users.update(user.id, { secondFactor: factors.seal(factor) })
    admit(c, session, user)
    return wasLast ? { recovery_codes: factor.recoveryCodes } : {}
  })

  routes.user("get", "/api/mfa/init", async ({ user, session }) => {
    // Throws unless the session was confirmed lately, so nothing below runs before that.
    await requireConfirmation(context, user, sessions.isConfirmed(session))
    if (factors.read(user)?.isOn) return { errors: ["Two-factor log-in is on already."] }
    const factor = factors.create()
    // Stored while not yet on, so log-ins don't ask for it until enable has seen a working code.
    // Calling init again before that replaces the secret and the recovery codes.
    users.update(user.id, { secondFactor: factors.seal(factor) })
    return { recovery_codes: factor.recoveryCodes, url: factors.address(factor, user.email), secret: factor.secret }
  })

  routes.user("post", "/api/mfa/enable", ({ form, user, client }) => {
    const factor = factors.read(user)
    if (!factor) return { errors: ["Please start the set-up again."] }
    const problem = problemOf(user, () => factors.take(factor, form.mfa_code ?? ""))
    if (problem) return problem
    factor.isOn = true
    // Reached only after a right code, which shows that the user's device has the secret; turning
    // it on without that could lock the user out.
    changeAccount(context, { user, client }, { secondFactor: factors.seal(factor) })
    return {}
  })

  routes.user("post", "/api/mfa/disable", async ({ user, session, client }) => {
    await requireConfirmation(context, user, sessions.isConfirmed(session))
    changeAccount(context, { user, client }, { secondFactor: null })
    return {}
  })

  routes.user("get", "/api/mfa/recovery-codes", async ({ user, session }) => {
    await requireConfirmation(context, user, sessions.isConfirmed(session))
    return { recovery_codes: factors.read(user)?.recoveryCodes ?? [] }
  })

  routes.user("post", "/api/mfa/recovery-codes/generate/new", async ({ user, session }) => {
    await requireConfirmation(context, user, sessions.isConfirmed(session))
    const factor = factors.read(user)
    if (!factor?.isOn) throw new Refusal(404)
    factor.recoveryCodes = newRecoveryCodes()
    users.update(user.id, { secondFactor: factors.seal(factor) })
    return { recovery_codes: factor.recoveryCodes }
  })
}

/**
 * Counts apart from password failures, which go by email: a right password doesn't clear the wrong
 * codes.
 */
const subjectOf = (user: User) => `second factor ${user.id}`
