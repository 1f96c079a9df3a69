/*
 * Serves the pages for setting a new password, confirming an address and deleting an account, as
 * HTML without scripts. Opening a link shows a form and changes nothing; the post to the same
 * address looks the token up again and does the work. A token that leads to no user ends at one
 * common page for links that no longer work. Every answer goes through one function, which sets
 * the headers and the style.
 */
import { createHash } from "node:crypto"
import { resolve } from "node:path"
import type { Context } from "hono"
import { html, raw } from "hono/html"
import { isValidEmail } from "../../org/util/is-valid-email"
import { shortestPassword } from "../../org/util/shortest-password"
import { deleteAccount } from "../account/delete-account"
import { tooShort } from "../account/passwords"
import { isOnOwnMachine } from "../service-context"
import { keptCopies } from "../storage/database-copies"
import type { Routes } from "./routes"

/**
 * What the html template returns counts as escaped already and can be nested in another template
 * as it is. Plain strings, such as an email, are escaped when they are put in.
 */
type Content = ReturnType<typeof html>

/** Pages that mails lead to. They open in any browser, so their links are their only proof. */
export function addAccountPages(routes: Routes): void {
  const { context } = routes
  const { users, secrets, mailer, passwords, sessions, signals, documents, failures } = context

  // The form names no action, so the browser posts it to the page's own address, which is the next
  // route. The other forms here rely on this too.
  routes.open("get", "/accounts/password_reset", ({ c }) =>
    page(
      c,
      "Set a new password",
      html`<p>You get a link with which you can choose a new password.</p>
        <form method="post"><input name="email" type="email" placeholder="Email" autocomplete="email" required autofocus>
        <button>Send the link</button></form>`,
    ),
  )

  // The page that answers is chosen by how the service sends mail, not by whether the account
  // exists. Its text says "if" for that reason, and must stay the same in both cases.
  routes.open("post", "/accounts/password_reset", ({ c, form }) => {
    const email = (form.email ?? "").trim()
    const user = isValidEmail(email) ? users.byEmail(email) : undefined
    if (user && mailer.allows("service", "password", email)) {
      // The link carries the user's id as a string, which userOf turns back into a number.
      const link = `${context.address}/accounts/password_reset/${secrets.makeLink("password", String(user.id))}/`
      const text = `On this page you can choose a new password for Plorin:\n\n${link}\n\nIt works once, for one day. If you didn't ask for it, you can ignore this mail.`
      // The mail goes to the address that the account holds, not to the text typed into the form.
      mailer.send({ kind: "password", to: user.email, subject: "Choose a new password", text })
    }
    if (mailer.reachesPeople) {
      return page(c, "Look into your mail", html`<p>If ${email} has an account, the link is on its way.</p>`)
    }
    // The full path is shown just to somebody on the service's own machine. Others learn the
    // folder's name, not where it lies.
    const place = isOnOwnMachine(context)
      ? html`the newest file in <code>${resolve(context.folder.path, "outbox")}</code>`
      : "the folder “outbox” of its data, where whoever runs it can find it"
    const text = html`<p>This Plorin has no mail server. If ${email} has an account, the link is in ${place}.</p>`
    return page(c, "Look into the outbox", text)
  })

  routes.open("get", "/accounts/password_reset/:token", ({ c }) =>
    userOf(c, "password") ? passwordForm(c) : expired(c),
  )

  routes.open("post", "/accounts/password_reset/:token", async ({ c, form }) => {
    const user = userOf(c, "password")
    if (!user) return expired(c)
    const { password = "", repeated = "" } = form
    // Both refusals come before the hash and before any change, so the link still works for the
    // next try.
    if (password.length < shortestPassword) return passwordForm(c, tooShort)
    if (password !== repeated) return passwordForm(c, "The two passwords differ.")
    // Hashing is awaited, and other requests can run meanwhile. That is why the user is looked up
    // once more afterwards.
    const hash = await passwords.hash(password, user.id)
    // Another request with the same link may have come first.
    if (!userOf(c, "password")) return expired(c)
    // Nothing is awaited between the second look at the link and this change, so no other request
    // can use the link in between. Clearing newEmail also drops an address that still waits to be
    // confirmed: its page asks for newEmail and would find none.
    documents.change(undefined, effects => {
      users.update(user.id, { password: hash, newEmail: null })
      secrets.removeLinks(user.id)
      sessions.endOthers(user.id)
      effects.accounts.add(user.id)
    })
    // Comes after the change, so if that throws, no session is told to end and the failures stay
    // as they were.
    signals.endOtherSessions(user.id)
    failures.clear(user.email)
    return page(
      c,
      "Your new password is set",
      html`<p><a href="/login/">Log in</a> with it wherever you use Plorin.</p>`,
    )
  })

  routes.open("get", "/accounts/confirm_email/:token", ({ c }) => {
    const user = userOf(c, "address")
    // A link can still lead to a user who has no address waiting. There is nothing to confirm
    // then, and it counts as expired.
    if (!user?.newEmail) return expired(c)
    const text = html`<p>Use ${user.newEmail} for your Plorin account?</p>`
    return page(c, "Confirm your email", html`${text}<form method="post"><button>Confirm</button></form>`)
  })

  routes.open("post", "/accounts/confirm_email/:token", ({ c }) => {
    const user = userOf(c, "address")
    if (!user?.newEmail) return expired(c)
    const { newEmail } = user
    const owner = users.byEmail(newEmail)
    // Somebody else may have taken the address since the mail was sent. An owner who is the same
    // user is no obstacle.
    if (owner && owner.id !== user.id) {
      return page(c, "This email is taken", html`<p>${newEmail} belongs to another account by now.</p>`)
    }
    // Runs without an await after the look at the owner, so the address can't be taken in between.
    // Removing the user's links makes this one work once, and ends a password link that was mailed
    // before the address changed.
    documents.change(undefined, effects => {
      users.update(user.id, { email: newEmail })
      users.endClaims(newEmail)
      secrets.removeLinks(user.id)
      effects.accounts.add(user.id)
    })
    return page(c, "Your email is confirmed", html`<p>Your account now uses ${newEmail}.</p>`)
  })

  routes.open("get", "/accounts/delete/:token", ({ c }) => {
    const user = userOf(c, "deletion")
    if (!user) return expired(c)
    // Names the address, so that a reader with several accounts sees which one would go.
    const text = html`<p>This deletes the account of ${user.email} with its whole outline. The lists that you share go too,
      with all that others have written in them. Nothing can bring any of it back.</p>`
    return page(c, "Delete your account?", html`${text}<form method="post"><button>Delete everything</button></form>`)
  })

  routes.open("post", "/accounts/delete/:token", async ({ c }) => {
    const user = userOf(c, "deletion")
    if (!user) return expired(c)
    // Awaited, so that the page reports the deletion after it is done. If it fails, the page isn't
    // shown.
    await deleteAccount(context, user)
    const text = html`<p>Thank you for having used Plorin.</p>
      <p>Only the service's ${keptCopies} daily copies, which guard everybody's outlines against damage, hold your outline
      until newer ones have taken their place.</p>`
    return page(c, "Your account is deleted", text)
  })

  // Finds the user whom the token in the path stands for. The kind has to fit, so a link for a new
  // password can't open the page for deletion. An unknown link must be caught before Number(),
  // which would make NaN of undefined. The "!" holds because each route that calls this has
  // ":token" in its path.
  function userOf(c: Context, kind: "password" | "address" | "deletion") {
    const id = secrets.subjectOfLink(kind, c.req.param("token")!)
    return id === undefined ? undefined : users.byId(Number(id))
  }
}

/**
 * Shown first without a problem, and again with one after a refused try. An empty problem adds
 * nothing to the page. The fields come back empty, as what was typed isn't passed on.
 */
const passwordForm = (c: Context, problem = "") =>
  page(
    c,
    "Choose a new password",
    html`${problem && html`<p role="alert">${problem}</p>`}
      <form method="post">
        <input name="password" type="password" placeholder="New password" autocomplete="new-password" required autofocus>
        <input name="repeated" type="password" placeholder="Once more" autocomplete="new-password" required>
        <button>Save</button>
      </form>`,
  )

/**
 * userOf gives the same undefined for every cause, so the page lists the possible ones instead of
 * naming one.
 */
const expired = (c: Context) =>
  page(
    c,
    "This link no longer works",
    html`<p>A newer mail has taken its place, it was used already, it is older than a day, or your password or address has
      changed since. Use the link in the newest mail, or ask for a new one.</p>`,
    404,
  )

/** They look like the log-in screen, from which most people come. */
const style = `:root { color-scheme: light dark }
body { font: 16px/1.5 system-ui, sans-serif; color: #2a3135; background: #fff; max-width: 24em; margin: 15vh auto; padding: 0 1em }
h1 { font-size: 22px } a { color: inherit } code { overflow-wrap: anywhere; user-select: all } form { display: grid; gap: 12px }
input, button { font: inherit; padding: 8px 12px }
input { color: inherit; background: none; border: 1px solid #b7bcbf; border-radius: 4px } input:focus { outline: none; border-color: #49baf2 }
::placeholder { color: inherit; opacity: .6 }
button { color: #fff; background: #49baf2; border: 0; border-radius: 20px; cursor: pointer } button:hover { background: #4baddf }
[role=alert] { color: #b3261e }
@media (prefers-color-scheme: dark) { body { color: #fff; background: #2a3135 } input { border-color: #7c7f81 }
button, button:hover { background: #367 } [role=alert] { color: #f74e5d } }`
/**
 * Taken from the very string that the page puts between its style tags. Browsers compare the hash
 * with the exact text, so one changed space on either side would leave the page without its style.
 */
const styleHash = createHash("sha256").update(style).digest("base64")
/**
 * Forbids whatever isn't named: scripts, images and other styles don't load. Forms may post to the
 * service itself, which the pages need, and no site can show them in a frame.
 */
const policy = `default-src 'none'; style-src 'sha256-${styleHash}'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'`

/** A plain page of the service. */
export async function page(c: Context, title: string, content: Content, status: 200 | 404 = 200): Promise<Response> {
  c.header("content-security-policy", policy)
  // Without any referrer, browsers also hide the origin of the page's own form, and its post would be refused.
  c.header("referrer-policy", "same-origin")
  // The pages show addresses and are reached by links that act as proof, so no cache may keep
  // them.
  c.header("cache-control", "no-store")
  // The style goes in raw, because escaping would alter its quotes and break the match with the
  // hash. The title is a plain string and is escaped.
  return c.html(
    html`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
      <title>${title} · Plorin</title><style>${raw(style)}</style><h1>${title}</h1>${content}</html>`,
    status,
  )
}
