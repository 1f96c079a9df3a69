import type { ItemRecord, UserId } from "../../doc/model/item-record"
import { type OutlineView, pathOf } from "../../doc/rules/outline-view"
import { placed, without } from "../../doc/rules/placed"
import { idsOfRecords } from "../../doc/rules/refusal"
import { getOrMake } from "../../org/util/get-or-make"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { type Share, ShareTable } from "./share-table"

export const rootId = "None"

/** Who changes items, and when: in the document's own seconds, and as this machine counts time. */
export interface Stamp {
  /** Null for the owner. */
  ex: UserId | null
  time: number
  now: number
}

interface Node {
  parent: string
  /** The item whose deletion took this one along, or its own id. */
  deletedRoot: string | null
  /** The share that a placeholder shows. */
  shows: string | null
}

/** An item to add, its children in `ch`. */
export type NewItem = Omit<ItemRecord, "lm" | "lmb" | "shared" | "as">

/** Places leave room between siblings, so that an item usually moves without its siblings. */
const room = 2 ** 32
const step = 2 ** 16
const cachedNodes = 200_000
const cachedPaths = 8

/**
 * One user's outline in the database.
 *
 * It remembers the structure that it has read: with thousands of siblings an order is too dear to read for every
 * operation. That holds because only this object changes the items. After a transaction that failed, drop it.
 */
export class StoredOutline implements OutlineView {
  readonly isFollowed = false
  readonly shares: ShareTable
  readonly #sql: ReturnType<typeof statementsOf>
  readonly #nodes = new Map<string, Node | null>()
  readonly #children = new Map<string, string[]>()
  /** The last ones asked for: operations that follow each other mostly happen at one place. */
  readonly #paths = new Map<string, Set<string>>()

  constructor(
    db: Db,
    readonly document: UserId,
  ) {
    this.#sql = statementsOf(db)
    this.shares = new ShareTable(db, document)
  }

  // What the rules ask.

  isLive(id: string): boolean {
    return id === rootId || this.node(id)?.deletedRoot === null
  }

  parentOf(id: string): string | null {
    return id === rootId ? null : (this.node(id)?.parent ?? null)
  }

  pathOf(id: string): ReadonlySet<string> {
    let path = this.#paths.get(id)
    if (!path) {
      path = pathOf(id, { parentOf: above => this.parentOf(above) })
      for (const oldest of this.#paths.keys()) if (this.#paths.size >= cachedPaths) this.#paths.delete(oldest)
      this.#paths.set(id, path)
    }
    return path
  }

  /** Don't keep the list: later changes alter it, or put another one in its place. */
  childrenOf(id: string): readonly string[] {
    return this.#siblingsIn(id)
  }

  #siblingsIn(id: string): string[] {
    return getOrMake(this.#children, id, () => this.#sql.children.all(this.document, id) as string[])
  }

  shareOf(id: string) {
    const share = this.shares.at(id)
    if (!share?.isOpen) return null
    return { byLink: share.linkOn, emails: share.invitations.filter(entry => entry.isOn).map(entry => entry.email) }
  }

  standsFor(shareId: string): string | null {
    const share = this.shares.byId(shareId)
    if (share) return share.isOpen && this.isLive(share.item) ? share.item : null
    return this.placeholderOf(shareId)
  }

  deletedWith(id: string): string | null {
    return this.node(id)?.deletedRoot ?? null
  }

  isPlaceholder(id: string): boolean {
    return typeof this.node(id)?.shows === "string"
  }

  // What else the service asks.

  node(id: string): Node | null {
    let node = this.#nodes.get(id)
    if (node === undefined) {
      node = (this.#sql.node.get(this.document, id) as Node | undefined) ?? null
      if (this.#nodes.size > cachedNodes) this.#forget()
      this.#nodes.set(id, node)
    }
    return node
  }

  /** Whether the short id already names another item, be it a deleted one. */
  hasNamesake(id: string): boolean {
    return this.#sql.namesake.get(this.document + id.slice(-12), id) !== undefined
  }

  placeholderOf(shareId: string): string | null {
    return (this.#sql.placeholder.get(this.document, shareId) as string | undefined) ?? null
  }

  /** The shares whose live placeholders stand in the outline, in the order in which they were added. */
  shownShares(): string[] {
    return this.#sql.shownShares.all(this.document) as string[]
  }

  record(id: string): ItemRecord | undefined {
    const row = this.#sql.record.get(this.document, id) as
      | { record: string; lm: number; lmb: number | null }
      | undefined
    if (!row) return undefined
    const record: ItemRecord = JSON.parse(row.record)
    record.lm = row.lm
    if (row.lmb !== null) record.lmb = row.lmb
    return record
  }

  isInside(id: string, top: string): boolean {
    if (id === top) return true
    const parent = this.parentOf(id)
    return parent !== null && this.pathOf(parent).has(top)
  }

  /** The open shares that show this item. */
  sharesOver(id: string): Share[] {
    if (!this.shares.anyOpen) return []
    return this.shares.all.filter(share => share.isOpen && this.isInside(id, share.item))
  }

  /** The live open shares on these items or in them. */
  sharesIn(tops: readonly string[]): Share[] {
    const nearest = this.nearestOf(tops)
    return this.shares.all.filter(({ isOpen, item }) => isOpen && this.isLive(item) && nearest(item) !== undefined)
  }

  /**
   * For many items: answers which of the given ones is the nearest that an item is, or lies in. Thousands may lie each in
   * the one before, so everything on the way up is looked at once.
   */
  nearestOf(tops: readonly string[]): (id: string) => string | undefined {
    const answers = new Map<string | null, string | undefined>([[null, undefined]])
    for (const top of tops) answers.set(top, top)
    return id => {
      const way: string[] = []
      let above: string | null = id
      for (; !answers.has(above); above = this.parentOf(above!)) way.push(above!)
      const answer = answers.get(above)
      for (const item of way) answers.set(item, answer)
      return answer
    }
  }

  /** The placeholders that were deleted together with this item, as the shares they show. */
  sharesShownIn(deletedRoot: string): string[] {
    return this.#sql.shownInDeletion.all(this.document, deletedRoot) as string[]
  }

  /** The shares whose followers saw this item being deleted. */
  deletedFrom(id: string): string[] {
    return JSON.parse((this.#sql.deletedFrom.get(this.document, id) as string | null | undefined) ?? "[]")
  }

  /** In milliseconds, 0 if it is no item that was deleted itself. */
  deletedAt(id: string): number {
    return (this.#sql.deletedAt.get(this.document, id) as number | null | undefined) ?? 0
  }

  formerPriority(id: string): number {
    return (this.#sql.formerPriority.get(this.document, id) as number | null | undefined) ?? 0
  }

  // Changes.

  /**
   * Changes a record and marks the item as changed, unless `change` answers false. A guide's mark goes with the first
   * change by a person.
   */
  edit(id: string, stamp: Stamp, change?: (record: ItemRecord) => unknown): boolean {
    const row = this.#sql.record.get(this.document, id) as { record: string }
    let text = row.record
    if (change || text.includes('"gid":')) {
      const record: ItemRecord = JSON.parse(text)
      delete record.gid
      if (change?.(record) === false) return false
      text = JSON.stringify(record)
    }
    this.#sql.edit.run(text, stamp.time, stamp.ex, this.document, id)
    return true
  }

  insert(items: readonly NewItem[], parent: string, priority: number, stamp: Stamp): void {
    this.#makeWay(idsOfRecords(items))
    this.#place(
      items.map(item => item.id),
      parent,
      priority,
      (_id, place, index) => this.#add(items[index]!, parent, place, stamp),
    )
    const waiting = [...items]
    for (let above = waiting.pop(); above; above = waiting.pop()) {
      above.ch?.forEach((item, index) => {
        this.#add(item, above!.id, index * room, stamp)
        waiting.push(item)
      })
    }
  }

  /** Deletes an item with all that lies in it. `seenBy`: the shares whose followers are told. */
  delete(id: string, seenBy: readonly string[], stamp: Stamp): void {
    const { parent } = this.node(id)!
    const siblings = this.#siblingsIn(parent)
    const priority = siblings.indexOf(id)
    const deletion = { document: this.document, top: id, lm: stamp.time, lmb: stamp.ex }
    this.#note(this.#sql.delete.all(deletion) as string[], id)
    const witnesses = seenBy.length ? JSON.stringify(seenBy) : null
    this.#sql.rememberDeletion.run(stamp.now, witnesses, priority, this.document, id)
    // Thousands may be deleted one by one. To copy their list for each would take seconds.
    siblings.splice(priority, 1)
  }

  undelete(id: string, parent: string, priority: number, stamp: Stamp): void {
    this.#note(this.#sql.undelete.all(stamp.time, stamp.ex, this.document, id) as string[], null)
    this.#place([id], parent, priority, (_id, place) => this.#sql.move.run(parent, place, this.document, id))
    this.#leavePlace(id)
  }

  /** Corrects the known nodes. Forgetting them would mean to read a deep outline anew after each of many deletions. */
  #note(ids: readonly string[], deletedRoot: string | null) {
    for (const id of ids) {
      const node = this.#nodes.get(id)
      if (node) node.deletedRoot = deletedRoot
    }
  }

  #leavePlace(id: string) {
    this.#nodes.delete(id)
    for (const [bottom, path] of this.#paths) if (path.has(id)) this.#paths.delete(bottom)
  }

  /** `choosePlace` gets the children that `parent` has without the moved ones. */
  move(
    ids: readonly string[],
    parent: string,
    choosePlace: (siblings: readonly string[]) => number,
    stamp: Stamp,
  ): void {
    const leaving = new Map<string, string[]>()
    for (const id of ids) getOrMake(leaving, this.node(id)!.parent, () => []).push(id)
    for (const [former, some] of leaving) this.#children.set(former, without(this.#siblingsIn(former), some))
    this.#place(ids, parent, choosePlace(this.childrenOf(parent)), (id, place) => {
      this.#sql.move.run(parent, place, this.document, id)
      this.#leavePlace(id)
    })
    for (const id of ids) this.#sql.stamp.run(stamp.time, stamp.ex, this.document, id)
  }

  /**
   * For items that come into a list, with all below them. Pages have noted from where they moved them, which would tell
   * the list's followers the ids of private places. To the owner's pages the notes do no harm.
   */
  forgetOrigins(tops: readonly string[]): void {
    this.#sql.forgetOrigins.run({ document: this.document, tops: JSON.stringify(tops) })
  }

  show(id: string, shareId: string): void {
    const { lm: _lm, lmb: _lmb, gid: _gid, ...record } = this.record(id)!
    this.#sql.show.run(JSON.stringify({ ...record, as: shareId }), shareId, this.document, id)
    this.#nodes.delete(id)
  }

  /** Removes a deleted item and what was deleted with it, for good. */
  purge(deletedRoot: string): void {
    this.#sql.purge.run(this.document, deletedRoot)
    this.#forget()
  }

  get rootMetadata(): Record<string, unknown> {
    return JSON.parse(this.#sql.rootMetadata.get(this.document) as string)
  }

  set rootMetadata(metadata: object) {
    this.#sql.setRootMetadata.run(JSON.stringify(metadata), this.document)
  }

  #add(item: NewItem, parent: string, place: number, stamp: Stamp) {
    const { ch: _children, ...record } = item
    this.#sql.add.run(this.document, item.id, parent, place, JSON.stringify(record), stamp.time, stamp.ex)
    this.#leavePlace(item.id)
    this.#nodes.set(item.id, { parent, deletedRoot: null, shows: null })
    this.#children.delete(item.id)
  }

  /** Removes deleted items whose ids new ones take. What was deleted with them can still be restored, part by part. */
  #makeWay(ids: readonly string[]) {
    const taken = ids.filter(id => this.node(id))
    if (!taken.length) return
    const parts = taken.flatMap(id => this.#sql.deletedChildren.all(this.document, id, this.node(id)!.deletedRoot))
    // Before the others are marked: each would be marked again for every removed one above it.
    for (const id of taken) this.#sql.purgeOne.run(this.document, id)
    for (const part of parts) this.#sql.splitDeletion.run(part)
    this.#forget()
  }

  #forget() {
    this.#nodes.clear()
    this.#children.clear()
    this.#paths.clear()
  }

  /** Puts items among the children of `parent` and tells each one's place. */
  #place(
    ids: readonly string[],
    parent: string,
    priority: number,
    put: (id: string, place: number, index: number) => void,
  ) {
    const children = placed(this.#siblingsIn(parent), ids, priority)
    this.#children.set(parent, children)
    if (!ids.length) return

    const first = children.indexOf(ids[0]!)
    let from = first
    let to = first + ids.length
    let { start, distance } = this.#spread(children, from, to, step)
    // Without room between these, neighbours move as well: the more of them do, the more room it makes, to last longer.
    for (let needed = 1; distance < needed; needed = to - from) {
      const more = to - from
      from = Math.max(0, from - more)
      to = Math.min(children.length, to + more)
      ;({ start, distance } = this.#spread(children, from, to, room))
    }
    for (let at = from; at < to; at++) {
      const place = start + (at - from) * distance
      const index = at - first
      if (index >= 0 && index < ids.length) put(children[at]!, place, index)
      else this.#sql.move.run(parent, place, this.document, children[at])
    }
  }

  /** How to spread some of the children between those around them. */
  #spread(children: readonly string[], from: number, to: number, widest: number) {
    const before = this.#placeOf(children[from - 1])
    const after = this.#placeOf(children[to])
    const count = to - from
    if (before !== undefined && after !== undefined) {
      const distance = Math.min(widest, Math.floor((after - before) / (count + 1)))
      return { start: before + distance, distance }
    }
    if (before === after) return { start: 0, distance: Math.min(room, Math.floor(Number.MAX_SAFE_INTEGER / count)) }
    const start = before !== undefined ? before + room : after! - room * count
    const isSafe = Number.isSafeInteger(start) && Number.isSafeInteger(start + room * count)
    return { start, distance: isSafe ? room : 0 }
  }

  #placeOf(id: string | undefined): number | undefined {
    return id === undefined ? undefined : (this.#sql.place.get(this.document, id) as number)
  }
}

/** Begins a statement on the live items from `@top` downwards, as the table `inside`. */
export const liveInside = `
  WITH RECURSIVE inside (id) AS (
    VALUES (@top)
    UNION ALL
    SELECT child.id FROM inside CROSS JOIN items child INDEXED BY live_children
    ON child.document = @document AND child.parent = inside.id AND child.deleted_root IS NULL
  )`

const statementsOf = statements(db => ({
  node: db.prepare("SELECT parent, deleted_root AS deletedRoot, shows FROM items WHERE document = ? AND id = ?"),
  namesake: db.prepare("SELECT 1 FROM items WHERE document || substr(id, -12) = ? AND id <> ?"),
  record: db.prepare("SELECT record, lm, lmb FROM items WHERE document = ? AND id = ?"),
  place: db.prepare("SELECT place FROM items WHERE document = ? AND id = ?").pluck(),
  children: db
    .prepare("SELECT id FROM items WHERE document = ? AND parent = ? AND deleted_root IS NULL ORDER BY place")
    .pluck(),
  placeholder: db
    .prepare("SELECT id FROM items WHERE document = ? AND shows = ? AND deleted_root IS NULL ORDER BY rowid")
    .pluck(),
  shownShares: db
    .prepare(
      `SELECT shows FROM items WHERE document = ? AND shows IS NOT NULL AND deleted_root IS NULL
       GROUP BY shows ORDER BY min(rowid)`,
    )
    .pluck(),
  shownInDeletion: db
    .prepare("SELECT shows FROM items WHERE document = ? AND deleted_root = ? AND shows IS NOT NULL")
    .pluck(),
  deletedFrom: db.prepare("SELECT deleted_from FROM items WHERE document = ? AND id = ?").pluck(),
  deletedAt: db.prepare("SELECT deleted_at FROM items WHERE document = ? AND id = ?").pluck(),
  formerPriority: db.prepare("SELECT former_priority FROM items WHERE document = ? AND id = ?").pluck(),
  edit: db.prepare("UPDATE items SET record = ?, lm = ?, lmb = ? WHERE document = ? AND id = ?"),
  stamp: db.prepare("UPDATE items SET lm = ?, lmb = ? WHERE document = ? AND id = ?"),
  add: db.prepare("INSERT INTO items (document, id, parent, place, record, lm, lmb) VALUES (?, ?, ?, ?, ?, ?, ?)"),
  move: db.prepare("UPDATE items SET parent = ?, place = ? WHERE document = ? AND id = ?"),
  show: db.prepare("UPDATE items SET record = ?, shows = ? WHERE document = ? AND id = ?"),
  forgetOrigins: db.prepare(`
    ${liveInside.replace("VALUES (@top)", "SELECT value FROM json_each(@tops)")}
    UPDATE items INDEXED BY items_by_id SET record = json_remove(record, '$.metadata.changes.mv.from')
    WHERE document = @document AND id IN inside AND instr(record, '"from":')`),
  delete: db
    .prepare(`
      ${liveInside}
      UPDATE items INDEXED BY items_by_id SET deleted_root = @top, lm = @lm, lmb = @lmb
      WHERE document = @document AND id IN inside RETURNING id`)
    .pluck(),
  rememberDeletion: db.prepare(
    "UPDATE items SET deleted_at = ?, deleted_from = ?, former_priority = ? WHERE document = ? AND id = ?",
  ),
  undelete: db
    .prepare(`
      UPDATE items SET deleted_root = NULL, deleted_at = NULL, deleted_from = NULL, former_priority = NULL, lm = ?, lmb = ?
      WHERE document = ? AND deleted_root = ? RETURNING id`)
    .pluck(),
  purge: db.prepare("DELETE FROM items WHERE document = ? AND deleted_root = ?"),
  purgeOne: db.prepare("DELETE FROM items WHERE document = ? AND id = ?"),
  deletedChildren: db.prepare(`
    SELECT document, id, deleted_root AS "from", (
      SELECT deleted_at FROM items root WHERE root.document = items.document AND root.id = items.deleted_root
    ) AS time
    FROM items WHERE document = ? AND parent = ? AND deleted_root = ? ORDER BY place`),
  splitDeletion: db.prepare(`
    WITH RECURSIVE inside (id) AS (
      VALUES (@id)
      UNION ALL
      SELECT child.id FROM inside CROSS JOIN items child INDEXED BY deletions
      ON child.document = @document AND child.parent = inside.id AND child.deleted_root = @from
    )
    UPDATE items INDEXED BY items_by_id SET deleted_root = @id, deleted_at = iif(id = @id, @time, NULL)
    WHERE document = @document AND id IN inside`),
  rootMetadata: db.prepare("SELECT root_metadata FROM documents WHERE owner = ?").pluck(),
  setRootMetadata: db.prepare("UPDATE documents SET root_metadata = ? WHERE owner = ?"),
}))
