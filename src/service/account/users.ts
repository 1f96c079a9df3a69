import type { UserId } from "../../doc/model/item-record"
import { generateGuid } from "../../org/util/guid"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"

export interface User {
  id: UserId
  email: string
  /** An address that still waits for its confirmation. Meanwhile it logs in too, with the password only. */
  newEmail: string | null
  /** When the link that confirms it ends, and the address with it. */
  newEmailUntil: number
  password: string | null
  firstName: string
  lastName: string
  joined: number
  timezone: string | null
  settings: Record<string, unknown>
  features: Record<string, boolean>
  firstLoads: number
  lastReport: string | null
  secondFactor: string | null
}

type Column = keyof typeof columns
const columns = {
  email: "email",
  newEmail: "new_email",
  newEmailUntil: "new_email_until",
  password: "password",
  firstName: "first_name",
  lastName: "last_name",
  timezone: "timezone",
  settings: "settings",
  features: "features",
  firstLoads: "first_loads",
  lastReport: "last_report",
  secondFactor: "second_factor",
}

export class Users {
  /** Like the sessions, they are asked for by every request. */
  readonly #known = new Map<UserId, User>()
  readonly #sql: ReturnType<typeof statementsOf>

  constructor(
    readonly db: Db,
    readonly now: () => number,
  ) {
    this.#sql = statementsOf(db)
  }

  byId(id: UserId): User | undefined {
    const known = this.#known.get(id)
    if (known && (known.newEmail === null || known.newEmailUntil > this.now())) return known
    const user = this.#read(this.#sql.byId.get(id))
    if (this.#known.size > 10_000) this.#known.clear()
    if (user) this.#known.set(id, user)
    return user
  }

  byEmail(email: string): User | undefined {
    return this.#read(this.#sql.byEmail.get(email))
  }

  /** Who has asked for this address and not confirmed it. Anybody can ask for any address. */
  byNewEmail(email: string): User | undefined {
    return this.#read(this.#sql.byNewEmail.get(email, this.now()))
  }

  /** The address has found its owner: whoever else asked for it loses it. */
  endClaims(email: string): void {
    for (const id of this.#sql.endClaims.all(email) as UserId[]) this.#known.delete(id)
  }

  /** A new account with its outline: one empty item, in which the user can begin. */
  create(email: string, password: string | null): User {
    const joined = this.now()
    const add = this.db.transaction(() => {
      const id = Number(this.#sql.create.run(email, password, joined).lastInsertRowid)
      this.endClaims(email)
      this.#sql.createDocument.run(id)
      const item = generateGuid()
      this.#sql.firstItem.run(id, item, JSON.stringify({ id: item, nm: "", ct: 0, cb: id }))
      return id
    })
    // Read only after the transaction: `byId` remembers a user, and one who wasn't stored would pass for the next.
    return this.byId(add.immediate())!
  }

  update(id: UserId, values: Partial<Pick<User, Column>>): void {
    const names = Object.keys(values) as Column[]
    const fields = names.map(name => `${columns[name]} = ?`).join(", ")
    const stored = names.map(name => {
      const value = values[name]
      return typeof value === "object" && value !== null ? JSON.stringify(value) : value
    })
    this.db.prepare(`UPDATE users SET ${fields} WHERE id = ?`).run(...stored, id)
    this.#known.delete(id)
  }

  /** The users who have set this switch of their settings so. */
  idsWithFlag(name: string, value: boolean): UserId[] {
    return this.#sql.withFlag.all(`$.${name}`, Number(value)) as UserId[]
  }

  forget(id: UserId): void {
    this.#known.delete(id)
  }

  readStates(id: UserId): Record<string, number> {
    return Object.fromEntries(this.#sql.readStates.all(id) as [string, number][])
  }

  #read(found: unknown): User | undefined {
    const row = found as (Omit<User, "settings" | "features"> & { settings: string; features: string }) | undefined
    if (!row) return undefined
    const newEmail = row.newEmailUntil > this.now() ? row.newEmail : null
    return { ...row, newEmail, settings: JSON.parse(row.settings), features: JSON.parse(row.features) }
  }
}

/** The time zone that the user's page last named, if it is one. */
export function timeZoneOf({ timezone }: User): string {
  try {
    return new Intl.DateTimeFormat("en-US", { timeZone: timezone ?? "UTC" }).resolvedOptions().timeZone
  } catch {
    return "UTC"
  }
}

const select = `SELECT id, joined, ${Object.entries(columns)
  .map(([name, column]) => `${column} AS ${name}`)
  .join(", ")} FROM users`

const statementsOf = statements(db => ({
  byId: db.prepare(`${select} WHERE id = ?`),
  byEmail: db.prepare(`${select} WHERE email = ?`),
  byNewEmail: db.prepare(`${select} WHERE new_email = ? AND new_email_until > ? ORDER BY new_email_until LIMIT 1`),
  endClaims: db.prepare("UPDATE users SET new_email = NULL WHERE new_email = ? RETURNING id").pluck(),
  create: db.prepare("INSERT INTO users (email, password, joined) VALUES (?, ?, ?)"),
  createDocument: db.prepare("INSERT INTO documents (owner) VALUES (?)"),
  firstItem: db.prepare("INSERT INTO items (document, id, parent, place, record, lm) VALUES (?, ?, 'None', 0, ?, 0)"),
  withFlag: db.prepare("SELECT id FROM users WHERE json_extract(settings, ?) = ?").pluck(),
  readStates: db.prepare("SELECT key, time FROM read_states WHERE user = ?").raw(),
}))
