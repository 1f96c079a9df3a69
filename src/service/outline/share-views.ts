import type { Operation } from "../../doc/operations/types"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { itemsBelow } from "./outline-text"
import type { Share } from "./share-table"
import type { StoredOutline } from "./stored-outline"

interface View {
  operations: Operation[]
  adminOperations: Operation[]
  refresh: boolean
  undeletes: boolean
}

/** Where items stood before an operation ran: which shares showed each of them. */
export type Sight = Map<string, Set<Share>>

/**
 * What the followers of each open share get of one transaction: only operations inside the shared item, with what comes
 * in as new items and what goes out as gone. Written when the transaction is made, since only then it is known what lay
 * where.
 */
export class ShareViews {
  readonly #views = new Map<Share, View>()

  constructor(
    readonly db: Db,
    readonly outline: StoredOutline,
  ) {}

  /** Call this before the operation runs, with the items that it takes away from their parents. */
  look(ids: readonly string[]): Sight {
    const sight: Sight = new Map()
    if (!this.outline.shares.anyOpen) return sight
    const byParent = new Map<string, Set<Share>>()
    for (const id of ids) {
      const parent = this.outline.parentOf(id) ?? "None"
      let shares = byParent.get(parent)
      if (!shares) byParent.set(parent, (shares = new Set(this.outline.sharesOver(parent))))
      sight.set(id, shares)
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
    for (const share of this.outline.sharesOver(operation.data.parentid!)) {
      if (witnesses.includes(share.id)) {
        this.#add(share, operation)
        this.#view(share).undeletes = true
      } else this.#arrive(share, [id], operation)
    }
  }

  moved(operation: Operation, ids: readonly string[], before: Sight): void {
    if (!this.outline.shares.anyOpen) return
    const after = new Set(this.outline.sharesOver(operation.data.parentid!))
    const concerned = new Set(after)
    for (const shares of before.values()) for (const share of shares) concerned.add(share)

    for (const share of concerned) {
      const seen = ids.filter(id => before.get(id)?.has(share))
      if (!after.has(share)) this.#add(share, leaving(operation, seen))
      else if (seen.length === ids.length) this.#add(share, operation)
      else if (!seen.length) this.#arrive(share, ids, operation)
      else this.#view(share).refresh = true
    }
  }

  write(transaction: { id: number; clientTimestamp: number; ex: number | null }): string[] {
    const { add } = statementsOf(this.db)
    for (const [share, view] of this.#views) {
      const hasMore = view.adminOperations.length > view.operations.length
      add.run(
        share.id,
        transaction.id,
        JSON.stringify(view.operations),
        hasMore ? JSON.stringify(view.adminOperations) : null,
        transaction.clientTimestamp,
        transaction.ex,
        Number(view.refresh),
        Number(view.undeletes),
      )
    }
    return [...this.#views.keys()].map(share => share.id)
  }

  /** Followers never saw these items: they come with everything in them. */
  #arrive(share: Share, ids: readonly string[], { data, client_timestamp }: Operation) {
    const texts = ids.map(id => {
      const below = itemsBelow(this.db, this.outline, id, false)
      const own = JSON.stringify(this.outline.record(id))
      return below === "[]" ? own : `${own.slice(0, -1)},"ch":${below}}`
    })
    const text = `[${texts.join(",")}]`
    // New items can't be born with a completion time, a share or another's list: only a fresh copy shows those.
    const needsCopy = /"(cp|as)":/.test(text) || this.outline.shares.all.some(inner => this.#isAmong(inner, ids))
    if (needsCopy) {
      this.#view(share).refresh = true
      return
    }
    const starting_priority = this.outline.childrenOf(data.parentid!).indexOf(ids[0]!)
    this.#add(share, {
      type: "bulk_create",
      data: { parentid: data.parentid!, starting_priority, project_trees: text },
      client_timestamp,
    })
  }

  #isAmong(share: Share, ids: readonly string[]) {
    return share.isOpen && ids.some(id => this.outline.isInside(share.item, id))
  }

  #add(share: Share, operation: Operation, onlyAdmins = false) {
    const view = this.#view(share)
    view.adminOperations.push(operation)
    if (!onlyAdmins) view.operations.push(operation)
  }

  #view(share: Share): View {
    let view = this.#views.get(share)
    if (!view) {
      view = { operations: [], adminOperations: [], refresh: false, undeletes: false }
      this.#views.set(share, view)
    }
    return view
  }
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
