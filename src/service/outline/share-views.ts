import type { ItemRecord } from "../../doc/model/item-record"
import type { Operation } from "../../doc/operations/types"
import { getOrMake } from "../../org/util/get-or-make"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { itemsBelow } from "./outline-text"
import { type Share, settingOperations } from "./share-table"
import type { StoredOutline } from "./stored-outline"

class View {
  readonly operations: Operation[] = []
  readonly adminOperations: Operation[] = []
  refresh = false
  undeletes = false
}

/** What one transaction may write into the lists of its document. Beyond that their followers get a fresh copy. */
const mostCopies = 100_000
/** In characters. */
const mostText = 32 * 2 ** 20

/** Where items stood before an operation ran: which shares showed each of them. */
export type Sight = Map<string, Set<Share>>

/**
 * What the followers of each open share get of one transaction: only operations inside the shared item, with what comes
 * in as new items and what goes out as gone. Written when the transaction is made, since only then it is known what lay
 * where.
 */
export class ShareViews {
  readonly #views = new Map<Share, View>()
  #copies = 0

  constructor(
    readonly db: Db,
    readonly outline: StoredOutline,
  ) {}

  /** Call this before the operation runs, with the items that it takes away from their parents. */
  look(ids: readonly string[]): Sight {
    const sight: Sight = new Map()
    if (!this.outline.shares.anyOpen) return sight
    const nearest = this.outline.nearestOf(this.outline.shares.all.flatMap(({ isOpen, item }) => (isOpen ? item : [])))
    const known = new Map<string, Set<Share>>()
    const sharesOver = (item: string) => getOrMake(known, item, () => new Set(this.outline.sharesOver(item)))
    for (const id of ids) {
      const shared = nearest(this.outline.parentOf(id) ?? "None")
      if (shared) sight.set(id, sharesOver(shared))
    }
    return sight
  }

  /** Everybody who sees the item gets the operation, or only those who may share it themselves. */
  pass(operation: Operation, id: string, onlyAdmins = false): void {
    for (const share of this.outline.sharesOver(id)) this.#add(share, operation, onlyAdmins)
  }

  passTo(shares: Iterable<Share>, operation: Operation): void {
    for (const share of shares) this.#add(share, operation)
  }

  undeleted(operation: Operation, id: string, witnesses: readonly string[]): void {
    const arrivals: Share[] = []
    for (const share of this.outline.sharesOver(operation.data.parentid!)) {
      if (witnesses.includes(share.id)) {
        this.#add(share, operation)
        this.#view(share).undeletes = true
      } else arrivals.push(share)
    }
    this.#arrive(arrivals, [id], operation)
  }

  moved(operation: Operation, ids: readonly string[], before: Sight): void {
    if (!this.outline.shares.anyOpen) return
    const after = new Set(this.outline.sharesOver(operation.data.parentid!))
    const concerned = new Set(after)
    for (const shares of before.values()) for (const share of shares) concerned.add(share)

    const arrivals: Share[] = []
    for (const share of concerned) {
      const seen = ids.filter(id => before.get(id)?.has(share))
      if (!after.has(share)) this.#add(share, leaving(operation, seen))
      else if (seen.length === ids.length) this.#add(share, operation)
      else if (!seen.length) arrivals.push(share)
      else {
        this.#view(share).refresh = true
        this.outline.forgetOrigins(ids)
      }
    }
    this.#arrive(arrivals, ids, operation)
  }

  write(transaction: { id: number; clientTimestamp: number; ex: number | null }): string[] {
    const { add } = statementsOf(this.db)
    let size = 0
    for (const [share, view] of this.#views) {
      const hasMore = view.adminOperations.length > view.operations.length
      // One edit may lie in a thousand lists, one in the other, and each gets a copy.
      const isRoomLeft = size < mostText && this.#copies <= mostCopies
      const operations = isRoomLeft ? JSON.stringify(view.operations) : "[]"
      const adminOperations = isRoomLeft && hasMore ? JSON.stringify(view.adminOperations) : null
      size += operations.length + (adminOperations?.length ?? 0)
      add.run(
        share.id,
        transaction.id,
        operations,
        adminOperations,
        transaction.clientTimestamp,
        transaction.ex,
        Number(view.refresh || !isRoomLeft),
        Number(view.undeletes),
      )
    }
    return [...this.#views.keys()].map(share => share.id)
  }

  /** Followers never saw these items: they come with everything in them. */
  #arrive(shares: readonly Share[], ids: readonly string[], { data, client_timestamp }: Operation) {
    if (!shares.length) return
    this.outline.forgetOrigins(ids)
    const texts = ids.map(id => {
      const below = itemsBelow(this.db, this.outline, id, false).join("")
      const own = JSON.stringify(this.outline.record(id))
      return below === "[]" ? own : `${own.slice(0, -1)},"ch":${below}}`
    })
    const text = `[${texts.join(",")}]`
    // New items can't be born with another's list or a team space: only a fresh copy shows those.
    const inner = this.outline.sharesIn(ids)
    if (/"as":/.test(text) || inner.some(({ isTeamSpace }) => isTeamSpace)) {
      for (const share of shares) this.#view(share).refresh = true
      return
    }
    const starting_priority = this.outline.childrenOf(data.parentid!).indexOf(ids[0]!)
    const arrival: Operation = {
      type: "bulk_create",
      data: { parentid: data.parentid!, starting_priority, project_trees: text },
      client_timestamp,
    }
    const completions = /"cp":/.test(text) ? completionsIn(JSON.parse(text), client_timestamp) : []
    for (const share of shares) for (const operation of [arrival, ...completions]) this.#add(share, operation)
    const settings = inner.flatMap(each => settingOperations(each, client_timestamp))
    for (const share of shares) for (const operation of settings) this.#add(share, operation, true)
  }

  #add(share: Share, operation: Operation, onlyAdmins = false) {
    const view = this.#view(share)
    if (++this.#copies > mostCopies) return
    view.adminOperations.push(operation)
    if (!onlyAdmins) view.operations.push(operation)
  }

  #view(share: Share): View {
    return getOrMake(this.#views, share, () => new View())
  }
}

/** New items are born as completed just now. */
function completionsIn(records: ItemRecord[], client_timestamp: number | null): Operation[] {
  const found: Operation[] = []
  for (const { id, cp, ch = [] } of records) {
    if (cp != null) found.push({ type: "complete", data: { projectid: id, since: cp }, client_timestamp })
    for (const child of ch) records.push(child)
  }
  return found
}

function leaving(operation: Operation, ids: string[]): Operation {
  const { priority: _place, ...data } = operation.data
  data.parentid = null
  if (operation.type === "bulk_move") data.projectids_json = JSON.stringify(ids)
  return { ...operation, data } as Operation
}

const statementsOf = statements(db => ({
  add: db.prepare(`
    INSERT INTO share_log (share, id, operations, admin_operations, client_timestamp, ex, refresh, undeletes)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?)`),
}))
