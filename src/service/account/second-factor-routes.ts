import type { Context } from "hono"
import { Refusal, type Routes, setSessionCookie } from "../web/routes"
import { requireConfirmation, tooOften } from "./log-in-routes"
import { newRecoveryCodes, SecondFactors } from "./second-factor"
import type { Session } from "./sessions"
import type { User } from "./users"

const wrongCode = { errors: ["This code is wrong or too old."] }
const refusedForNow = { errors: [tooOften] }

/** The second step of a log-in, and its set-up. */
export function addSecondFactorRoutes(routes: Routes): void {
  const { context } = routes
  const { users, sessions, failures, documents } = context
  const factors = new SecondFactors(context.folder.path, context.now)

  const pendingUser = (session: Session | undefined) => {
    const user = session?.isPending ? users.byId(session.user) : undefined
    if (!user) throw new Refusal(401)
    return { user, session: session!, factor: factors.read(user)! }
  }

  const admit = (c: Context, session: Session, user: User) => {
    failures.clear(subjectOf(user))
    sessions.end(session)
    setSessionCookie(c, context, sessions.start(user.id))
  }

  routes.open("post", "/api/auth/mfa", ({ c, form, session: current }) => {
    const { user, session, factor } = pendingUser(current)
    if (failures.isReached(subjectOf(user))) return refusedForNow
    if (!factors.take(factor, form.mfa_code ?? "")) {
      failures.count(subjectOf(user))
      return wrongCode
    }
    users.update(user.id, { secondFactor: factors.seal(factor) })
    admit(c, session, user)
    return {}
  })

  routes.open("post", "/api/auth/mfa/recovery-code", ({ c, form, session: current }) => {
    const { user, session, factor } = pendingUser(current)
    if (failures.isReached(subjectOf(user))) return refusedForNow
    const code = (form.recovery_code ?? "").trim().toLowerCase()
    if (!factor.recoveryCodes.includes(code)) {
      failures.count(subjectOf(user))
      return wrongCode
    }
    factor.recoveryCodes = factor.recoveryCodes.filter(other => other !== code)
    const wasLast = !factor.recoveryCodes.length
    if (wasLast) factor.recoveryCodes = newRecoveryCodes()
    users.update(user.id, { secondFactor: factors.seal(factor) })
    admit(c, session, user)
    return wasLast ? { recovery_codes: factor.recoveryCodes } : {}
  })

  routes.user("get", "/api/mfa/init", async ({ user, session }) => {
    await requireConfirmation(context, user, sessions.isConfirmed(session))
    if (factors.read(user)?.isOn) return { errors: ["Two-factor log-in is on already."] }
    const factor = factors.create()
    users.update(user.id, { secondFactor: factors.seal(factor) })
    return { recovery_codes: factor.recoveryCodes, url: factors.address(factor, user.email), secret: factor.secret }
  })

  routes.user("post", "/api/mfa/enable", ({ form, user, client }) => {
    const factor = factors.read(user)
    if (!factor) return { errors: ["Please start the set-up again."] }
    if (failures.isReached(subjectOf(user))) return refusedForNow
    if (!factors.take(factor, form.mfa_code ?? "")) {
      failures.count(subjectOf(user))
      return wrongCode
    }
    factor.isOn = true
    save(user, factors.seal(factor), client)
    return {}
  })

  routes.user("post", "/api/mfa/disable", async ({ user, session, client }) => {
    await requireConfirmation(context, user, sessions.isConfirmed(session))
    save(user, null, client)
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

  function save(user: User, secondFactor: string | null, client: string | undefined) {
    documents.change(client, effects => {
      users.update(user.id, { secondFactor })
      effects.accounts.add(user.id)
    })
  }
}

const subjectOf = (user: User) => `second factor ${user.id}`
