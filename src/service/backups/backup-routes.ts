/*
 * Registers the daily backup job and the pages around backups. The restore page finds its user by
 * the token of a link or by the session, and puts a token into its form. The answer to that form
 * goes by the token alone. A restore uses the token up before it begins, so a page shown after a
 * damaged backup carries a new one. `backUpAll` goes through the users one by one and pauses
 * between them.
 */
import { accessSync, constants, mkdirSync } from "node:fs"
import type { Context } from "hono"
import { html } from "hono/html"
import { timeZoneOf, type User } from "../account/users"
import { isOnOwnMachine, type ServiceContext } from "../service-context"
import { page } from "../web/account-pages"
import { type Routes, sessionTokens } from "../web/routes"
import { type Backup, keptBackups } from "./backups"
import { UnreadableBackupError } from "./restore-items"

const restorePath = "/accounts/restore_from_backup"
const day = 86_400_000

/** The daily backup, the page that says where it goes, and the page that brings one back. */
export function addBackupRoutes(routes: Routes): void {
  const { context } = routes
  const { backups, users, sessions, secrets, thread } = context

  context.daily.add("backup", () => backUpAll(context))
  context.daily.add("rest of restores", () => backups.goOn(users, user => thread.pause(user)), true)

  routes.open("get", "/authorize_dropbox", ({ c }) => {
    const place = isOnOwnMachine(context) ? html`<code>${backups.folder}</code>` : "a folder of this Plorin's server"
    // `canWrite` is asked on each request, so the warning tells how the folder is now.
    const problem = !canWrite(backups.folder) && html`<p role="alert">No backup can be written there at present.</p>`
    return page(
      c,
      "Your backups go to a folder",
      html`<p>While backups are on, Plorin saves your outline at once and then every day in ${place}.
        It keeps the last ${keptBackups}. Uploaded files are no part of them.</p>${problem}
        <p>Plorin doesn't talk to Dropbox itself. The backups reach it when Plorin is started with
        <code>PLORIN_BACKUPS</code> set to a folder that Dropbox keeps in step.</p>
        <p>You can close this page.</p>`,
    )
  })

  // The desktop app shows the page in the system's browser, which has no session.
  routes.user("post", "/api/backups/link", ({ user }) => ({ path: `${restorePath}?token=${newToken(user)}` }))

  routes.open("get", restorePath, ({ c }) => {
    const token = c.req.query("token")
    // A token in the address decides alone: if it is no longer valid, the session doesn't step in.
    // The session counts only when the token is missing or empty.
    const user = token ? userOfToken(token) : userOfSession(c)
    return user ? listPage(c, user, token || newToken(user)) : unknownUser(c)
  })

  routes.open("post", restorePath, async ({ c, form: { token = "", name } }) => {
    const user = userOfToken(token)
    if (!user) return unknownUser(c)
    // The name from the form is only compared with the user's own list and never becomes part of a
    // path here. Another user's file name or a path with ".." finds nothing.
    const backup = backups.list(user).find(backup => backup.name === name)
    if (!backup) return listPage(c, user, token, "This backup is no longer there.")
    const title = `Backup of ${timeOf(backup, user)}`
    // A second press, or loading the answer again, must not add the backup twice.
    secrets.remove("restore", String(user.id))
    try {
      await backups.restore(user, backup, title, () => thread.pause(user.id))
    } catch (error) {
      // Only a damaged backup gets a page of its own. Other errors go on to the caller, and the
      // token is spent by then too.
      if (!(error instanceof UnreadableBackupError)) throw error
      return listPage(c, user, newToken(user), "This backup is damaged, and nothing was restored. Please try another.")
    }
    return page(c, "Your backup is restored", html`<p>You find it at the top of your outline, as “${title}”.</p>`)
  })

  function listPage(c: Context, user: User, token: string, problem = "") {
    const choices = backups.list(user).map(
      (backup, place) => html`<label><input type="radio" name="name" value="${backup.name}" ${place === 0 && "checked"}>
        ${timeOf(backup, user)} (${Math.ceil(backup.bytes / 1000).toLocaleString("en-US")} kB)</label>`,
    )
    const content = choices.length
      ? html`<p>The backup of ${user.email} that you choose is added to the outline as one new item. Nothing is overwritten.</p>
        <form method="post" action="${restorePath}"><input type="hidden" name="token" value="${token}">
        ${choices}<button>Restore</button></form>`
      : html`<p>${user.email} has no backups yet. Turn them on in Plorin's settings.</p>`
    const folder = isOnOwnMachine(context) && html`<p>Your backups lie in <code>${backups.folderOf(user)}</code>.</p>`
    return page(c, "Restore from a backup", html`${problem && html`<p role="alert">${problem}</p>`}${content}${folder}`)
  }

  const newToken = (user: User) => secrets.makeLink("restore", String(user.id))

  function userOfToken(token: string) {
    // The subject of a link is the user's id as text. `byId` gives undefined when that account is
    // gone, which callers treat like an unknown token.
    const id = secrets.subjectOfLink("restore", token)
    return id === undefined ? undefined : users.byId(Number(id))
  }

  function userOfSession(c: Context) {
    const session = sessions.find(sessionTokens(c.req.header("cookie")))
    // A session that still waits for the second factor doesn't open the list.
    return session && !session.isPending ? users.byId(session.user) : undefined
  }
}

/** One user's failure keeps nobody else from a backup. It is thrown at the end, so the job runs again. */
async function backUpAll({ backups, users, now, thread }: ServiceContext) {
  // The start of the day in UTC, not in the user's time zone: 09:00 on January 6 becomes 00:00 on
  // January 6.
  const today = Math.floor(now() / day) * day
  let failure: unknown
  for (const id of users.idsWithFlag("backup_to_dropbox", true)) {
    try {
      const user = users.byId(id)
      // The user may be gone, since the ids were read before the pauses. Backups of today are
      // skipped, so a repeated job makes only those that failed. The upper bound matters after a
      // clock that ran ahead: a backup dated next year doesn't pass for today's.
      if (user && !backups.list(user).some(({ made }) => made >= today && made < today + day)) backups.make(user)
    } catch (error) {
      // Only the first failure is kept for the end; later ones are dropped.
      failure ??= error
    }
    // Requests are answered in between.
    await thread.pause("daily backup")
  }
  if (failure) throw failure
}

const unknownUser = (c: Context) =>
  page(
    c,
    "Please start from Plorin",
    html`<p>To see your backups, open Plorin's settings and choose “Restore from a Dropbox backup”.</p>`,
    404,
  )

const timeOf = ({ made }: Backup, user: User) =>
  new Date(made).toLocaleString("en-US", { dateStyle: "medium", timeStyle: "short", timeZone: timeZoneOf(user) })

function canWrite(folder: string): boolean {
  try {
    // Asking also creates the folder, with access for its owner only. With `recursive`, a folder
    // that exists already is no error.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}
