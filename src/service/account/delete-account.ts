import { existsSync, readdirSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join, relative, resolve } from "node:path"
import type { ServiceContext } from "../service-context"
import { timeInName } from "../storage/bounded-folder"
import type { DataFolder } from "../storage/data-folder"
import { statements } from "../storage/statements"
import type { User } from "./users"

/**
 * Deletes an account with everything that is only its own. The database remembers which files have to go, so that a
 * service that is killed in between finishes at its next start.
 */
export async function deleteAccount(context: ServiceContext, user: User): Promise<void> {
  const { folder, documents, users, sessions, signals, backups, files, mailer } = context
  const sql = statementsOf(folder.db)
  documents.change(undefined, effects => {
    const tokens = sql.tokens.all({ user: user.id }) as string[]
    const paths = [
      backups.folderOf(user),
      ...rejectedPushes(folder.path, user),
      ...mailer.filesOf([user.email, ...(user.newEmail ? [user.newEmail] : [])], tokens),
      ...files.pathsGoingWith(user.id, () => documents.deleteUser(user.id, effects)),
    ]
    sql.endSecrets.run(user.email, String(user.id))
    sql.remember.run(user.id, user.joined)
    for (const path of paths) sql.doom.run(relative(folder.path, path))
  })
  sessions.endOthers(user.id)
  users.forget(user.id)
  signals.endOtherSessions(user.id)
  await removeDoomedFiles(folder).catch(error =>
    context.log(`Some files of a deleted account are left: ${error.message}`),
  )
  // The log of the latest changes still has the text that they have overwritten.
  folder.db.pragma("wal_checkpoint(TRUNCATE)")
}

/** Removes what deleted accounts have left beside the database. */
export async function removeDoomedFiles({ path, db }: DataFolder): Promise<void> {
  const sql = statementsOf(db)
  let failure: unknown
  for (const doomed of sql.doomed.all() as string[]) {
    try {
      await rm(resolve(path, doomed), { recursive: true, force: true, maxRetries: 3 })
      sql.forget.run(doomed)
    } catch (error) {
      failure ??= error
    }
  }
  if (failure) throw failure
}

/** The folder outlives the database, and a new database gives the same ids to other people. */
function rejectedPushes(dataFolder: string, { id, joined }: User): string[] {
  const folder = join(dataFolder, "rejected")
  const names = existsSync(folder) ? readdirSync(folder) : []
  return names
    .filter(name => name.includes(`-user-${id}-`) && name >= timeInName(joined))
    .map(name => join(folder, name))
}

/** Whether its user has deleted the account that a page shows. Its outline isn't to come back then. */
export const isDeletedAccount = ({ folder }: ServiceContext, id: number, joined: string): boolean =>
  statementsOf(folder.db).isDeleted.get(id, Date.parse(joined)) !== undefined

const statementsOf = statements(db => ({
  tokens: db
    .prepare(`
      SELECT ifnull(mailed, token) FROM invitations
        JOIN shares ON shares.id = share
        LEFT JOIN mailed_tokens USING (token)
      WHERE document = @user
      UNION SELECT link_token FROM shares WHERE document = @user AND link_token IS NOT NULL`)
    .pluck(),
  remember: db.prepare("INSERT OR REPLACE INTO deleted_accounts (user, joined) VALUES (?, ?)"),
  isDeleted: db.prepare("SELECT 1 FROM deleted_accounts WHERE user = ? AND joined = ?"),
  endSecrets: db.prepare("DELETE FROM codes WHERE subject IN (?, ?)"),
  doom: db.prepare("INSERT OR IGNORE INTO doomed_files (path) VALUES (?)"),
  doomed: db.prepare("SELECT path FROM doomed_files").pluck(),
  forget: db.prepare("DELETE FROM doomed_files WHERE path = ?"),
}))
