/*
 * Registers the requests with which a logged-in user changes the name, address or password, or
 * asks for the end of the account. A new name or password takes effect at once. A new address is
 * only noted as pending, and a deletion not even that, until a mailed link is used. Expected
 * refusals are returned as a result with the message under the field it belongs to, so the page
 * can show it there.
 */
import { z } from "zod"
import { isValidEmail } from "../../org/util/is-valid-email"
import { shortestPassword } from "../../org/util/shortest-password"
import type { Routes } from "../web/routes"
import { requireConfirmation, tooOften } from "./log-in-routes"
import { linkLifetime } from "./one-time-secrets"
import { tooShort } from "./passwords"
import { changeAccount } from "./user-data"

/**
 * Parsing throws when the field is absent or no text, which ends the request before anything is
 * changed.
 */
const newName = z.object({ name: z.string() })
const newEmail = z.object({ email: z.string().max(320) })

/** The user's name, address and password, and the end of the account. */
export function addAccountRoutes(routes: Routes): void {
  const { context } = routes
  const { users, documents, secrets, mailer, passwords, sessions, signals, failures } = context
  const refused = (message: string, field = "__all__") => ({ success: false, errors: { [field]: [message] } })

  routes.user("post", "/change_name", ({ form, user, client }) => {
    const name = newName.parse(form).name.trim().replace(/\s+/g, " ")
    if (name.length > 200) return refused("Please choose a shorter name.")
    // "Ann Mary Lee" becomes "Ann" and "Mary Lee". An empty name is allowed and empties both
    // parts.
    const [firstName = "", ...others] = name.split(" ")
    const lastName = others.join(" ")
    changeAccount(context, { user, client }, { firstName, lastName })
    return { success: true, firstName, lastName }
  })

  routes.user("post", "/api/change_email", async ({ form, user, session, client }) => {
    const email = newEmail.parse(form).email.trim()
    if (!isValidEmail(email)) return refused("Please include a valid email address")
    const owner = users.byEmail(email)
    // Finding the user's own account is no conflict: entering the present address again must stay
    // possible, because it withdraws a pending one.
    if (owner && owner.id !== user.id) return refused("This email belongs to another account.")
    const isSame = email.toLowerCase() === user.email.toLowerCase()
    if (!isSame) {
      // Whoever has the address can set a new password.
      await requireConfirmation(context, user, sessions.isConfirmed(session))
      // Two mails will go out, one to each address, so both allowances are needed before anything
      // is stored.
      const mayMail = mailer.allows(user.id, "address", email) && mailer.allows("service", "address", user.email)
      if (!mayMail) return refused(tooOften)
    }
    const newEmailUntil = context.now() + linkLifetime
    // Null drops a pending address. Otherwise the wish gets an end, so an unconfirmed address
    // isn't held for good.
    changeAccount(context, { user, client }, { newEmail: isSame ? null : email, newEmailUntil })
    if (!isSame) {
      const warning = `Your Plorin account is about to use another address: ${email}\n\nIf you didn't ask for this, choose a new password, which ends the change:\n\n${context.address}/accounts/password_reset`
      mailer.send({ kind: "address", to: user.email, subject: "A new email for your Plorin account", text: warning })
      const link = `${context.address}/accounts/confirm_email/${secrets.makeLink("address", String(user.id))}/`
      const text = `Open this page to use this address for your Plorin account:\n\n${link}\n\nIt works for one day.`
      mailer.send({ kind: "address", to: email, subject: "Please confirm your email", text })
    }
    return { success: true }
  })

  routes.user("post", "/change_password", async ({ form, user, session }) => {
    // Absent fields count as empty, so a form without a new password is refused as too short.
    const { new_password1 = "", new_password2 = "", old_password = "" } = form
    if (failures.isReached(user.email)) return refused(tooOften)
    if (new_password1.length < shortestPassword) return refused(tooShort, "new_password1")
    if (new_password1 !== new_password2) return refused("The two passwords differ.", "new_password2")
    // Without a present password there is nothing to compare, so a recently confirmed session
    // takes its place.
    if (user.password === null && !sessions.isConfirmed(session)) {
      return refused("Please log in again before you set a password.")
    }
    if (user.password !== null) {
      // Stands before the count, so a request turned away here costs the user no guess.
      passwords.refuseWhenBusy(user.id)
      // Counted first, so that many guesses at once don't pass unseen.
      failures.count(user.email)
      if (!(await passwords.isRight(old_password, user))) return refused("This password is wrong.", "old_password")
      failures.clear(user.email)
    }
    // Hashing is awaited before the change starts. The callback below has no pause in it, so
    // password, links and sessions change together.
    const password = await passwords.hash(new_password1, user.id)
    // This page hears of it, too: an address that it shows may not have been confirmed yet, and ends.
    documents.change(undefined, effects => {
      users.update(user.id, { password, newEmail: null })
      secrets.removeLinks(user.id)
      sessions.endOthers(user.id, session)
      effects.accounts.add(user.id)
    })
    // Open signal lines are closed after the change is stored. The token's hash tells which
    // session to spare.
    signals.endOtherSessions(user.id, session.tokenHash)
    return { success: true }
  })

  routes.user("post", "/api/delete_account", ({ user }) => {
    if (!mailer.allows("service", "deletion", user.email)) return refused(tooOften)
    const link = `${context.address}/accounts/delete/${secrets.makeLink("deletion", String(user.id))}/`
    const text = `On this page you can delete your Plorin account and everything in it:\n\n${link}\n\nIt works for one day. If you didn't ask for this, change your password.`
    mailer.send({ kind: "deletion", to: user.email, subject: "Deleting your Plorin account", text })
    return { success: true }
  })
}
