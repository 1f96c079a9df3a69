import type { ItemRecord, UserId } from "../../doc/model/item-record"
import type { Change, Operation, OperationData, OperationType } from "../../doc/operations/types"
import { newMaker } from "../../doc/rules/item-maker"
import { LONGEST_TEXT } from "../../doc/rules/longest-text"
import { patched } from "../../doc/rules/patched"
import { placeBehind } from "../../doc/rules/placed"
import { idsOfRecords, refusal } from "../../doc/rules/refusal"
import { settledEdit, type TextField, textFields } from "../../doc/rules/seen-texts"
import { placeOfNew } from "../../doc/rules/split-text"
import { withWholeButtons } from "../../doc/rules/template-button"
import { toJson } from "../../org/util/to-json"
import { statements } from "../storage/statements"
import type { Documents } from "./documents"
import type { Effects } from "./effects"
import { keepLostWords } from "./lost-words"
import { applyShareOperation, endFormerShares, isShareOperation } from "./share-operations"
import { followersOf, levelIn, type Share, VISITOR } from "./share-table"
import { ShareViews } from "./share-views"
import { SplitAndJoinedNames } from "./split-and-joined-names"
import { type NewItem, rootId, type Stamp, type StoredOutline } from "./stored-outline"

/** In characters, as JSON. */
export const largestMetadata = LONGEST_TEXT

export interface Author {
  user: UserId
  /** The service makes the transaction itself, for this user. Some operations it takes from nobody else. */
  isService?: boolean
  client?: string | undefined
  push?: string | undefined
  /** The newest transaction that the page knew. */
  base?: number
}

/** Which operations of a push were refused, from each start up to its end, and how many it has. */
export interface RefusedPart {
  places: [start: number, end: number][]
  of: number
}

export interface StoredTransaction {
  id: number
  clientTimestamp: number
  /** The operations as JSON. */
  operations: string
  ex: UserId | null
  refused: boolean
}

/** One transaction of a document's log while it is being made: each operation runs, or is refused. */
export class OutlineTransaction {
  readonly id: number
  readonly outline: StoredOutline
  readonly stamp: Stamp
  readonly operations: Operation[] = []
  /** The page that sent the operations shows something else than they have become. */
  refused = false
  hasRun = false
  #undeletes = false
  readonly #names: SplitAndJoinedNames
  readonly #views: ShareViews
  readonly #consequences: Change[] = []
  readonly #levelsBefore = new Map<Share, Map<UserId, number>>()

  constructor(
    readonly documents: Documents,
    readonly effects: Effects,
    readonly document: UserId,
    readonly author: Author,
    time = documents.timeIn(document),
  ) {
    this.id = documents.next(document)
    this.outline = documents.outline(document)
    this.stamp = { ex: author.user === document ? null : author.user, time, now: documents.now() }
    this.#names = new SplitAndJoinedNames(this.outline, this.operations)
    this.#views = new ShareViews(documents.db, this.outline)
  }

  /** For operations of the same push. */
  goOnFrom(former: OutlineTransaction): void {
    this.#names.goOnFrom(former.#names)
  }

  /** Runs one operation. Only the page that sent it hears of a refused one: whoever sends it could fill the log. */
  run({ type, data }: Change, isAllowed = true): boolean {
    const operation = { type, data, client_timestamp: this.stamp.time } as Operation
    const hasRun = isAllowed && !refusal(operation, this.outline) && this.#apply(operation)
    if (!hasRun) {
      operation.server_data = { was_noop: true }
      if (operation.type === "edit") {
        delete operation.data.seen
        delete operation.data.unseen
      }
      if (operation.type === "delete" || operation.type === "undelete") delete operation.data.joined
      // Others have deleted the item meanwhile, or filled it, or changed who may read it: its page finds the same, and keeps
      // its steps of undo.
      const isFoundThere =
        type === "delete"
          ? data.unused || !this.outline.isLive(data.projectid)
          : type === "unshare" || type === "remove_shared_url" || type === "remove_shared_email"
      this.refused ||= !isAllowed || !isFoundThere
    }
    this.hasRun ||= hasRun
    this.operations.push(operation)
    for (const consequence of this.#consequences.splice(0)) this.run(consequence)
    return hasRun
  }

  /** Adds what follows from the operation that is running. */
  later<T extends OperationType>(type: T, data: OperationData[T]): void {
    this.#consequences.push({ type, data } as Change)
  }

  /** Notes who may do what in a share before that changes. */
  watch(share: Share): void {
    if (this.#levelsBefore.has(share)) return
    const readers = [...followersOf(share), VISITOR]
    this.#levelsBefore.set(share, new Map(readers.map(user => [user, this.#level(share, user)])))
  }

  /** Should the push come again, the log tells by `refusedPart` which of its operations were refused. */
  finish(refusedPart?: RefusedPart): StoredTransaction {
    const { id, document, effects, documents } = this
    const { time: clientTimestamp, ex } = this.stamp
    const sql = statementsOf(documents.db)
    const answer = this.answer()
    const { refused } = answer
    const ran = this.operations.filter(({ server_data }) => !server_data?.was_noop)
    const operations = ran.length < this.operations.length ? JSON.stringify(ran) : answer.operations
    const text = transactionText(id, clientTimestamp, ex, operations, refusedPart)
    const { user, client = null, push = null } = this.author
    sql.add.run(document, id, text, Number(this.#undeletes), Number(refused), user, client, push, this.stamp.now)
    effects.documents.add(document)
    for (const share of this.#views.write({ id, clientTimestamp, ex })) effects.shares.add(share)
    this.#settleLevels()
    return answer
  }

  /** What the page that sent the operations is told of them. */
  answer(id = this.id): StoredTransaction {
    const { time: clientTimestamp, ex } = this.stamp
    return { id, clientTimestamp, operations: JSON.stringify(this.operations), ex, refused: this.refused }
  }

  #apply(operation: Operation): boolean {
    const { outline, stamp } = this
    const { type, data } = operation
    const id = data.projectid!
    switch (type) {
      case "edit": {
        if (id === rootId) {
          const metadata = patched(outline.rootMetadata, data.metadataPatches ?? [])
          if (isTooLarge(metadata)) return false
          outline.rootMetadata = metadata
          return true
        }
        if (!this.#edit(operation as Operation<"edit">)) return false
        break
      }
      case "complete":
      case "uncomplete":
        if (id === rootId) return false
        outline.edit(id, stamp, record => {
          if (type === "complete") record.cp = data.since ?? stamp.time
          else delete record.cp
        })
        break
      case "create":
        endFormerShares(this, [id])
        outline.insert([{ id, nm: "" }], data.parentid, data.priority, stamp)
        this.#views.pass(operation, data.parentid)
        return true
      case "bulk_create": {
        const items = this.#newItems(JSON.parse(data.project_trees))
        const { after: _, split, ...rest } = data
        const siblings = outline.childrenOf(data.parentid)
        const starting_priority = placeOfNew(data, siblings, id => id)
        const [first] = items
        if (split && first?.nm) {
          const name = this.#names.nameAbove(first.nm, split, siblings, starting_priority)
          if (name !== first.nm) this.later("edit", { projectid: first.id, name })
        }
        operation.data = { ...rest, starting_priority, project_trees: toJson(items) }
        if (outline.shares.anyOpen) endFormerShares(this, idsOfRecords(items))
        outline.insert(items, data.parentid, starting_priority, stamp)
        this.#views.pass(operation, data.parentid)
        return true
      }
      case "delete": {
        const seenBy = this.#views.look([id]).get(id) ?? []
        for (const share of outline.sharesIn([id])) this.watch(share)
        const witnesses = Array.from(seenBy, share => share.id)
        const { joined, unused: _, ...rest } = data
        const joint = joined && this.#names.withNewsOf(id, joined)
        if (joint) this.later("edit", joint)
        operation.data = rest
        outline.delete(id, witnesses, stamp)
        this.#views.passTo(seenBy, operation)
        return true
      }
      case "undelete":
        this.#undelete(operation)
        return true
      case "move":
      case "bulk_move": {
        const ids: string[] = type === "move" ? [id] : JSON.parse(data.projectids_json)
        const before = this.#views.look(ids)
        const { after, ...rest } = data
        const choosePlace = (siblings: readonly string[]) => {
          const priority = placeBehind(after, data.priority!, siblings, id => id)
          operation.data = { ...rest, priority }
          return priority
        }
        outline.move(ids, data.parentid!, choosePlace, stamp)
        if (type === "move") outline.edit(id, stamp)
        this.#views.moved(operation, ids, before)
        return true
      }
      case "make_shared_subtree_placeholder": {
        const shareId: string = data.added_shared_project_share_id
        if (!this.documents.access(this.document, shareId)) return false
        outline.show(id, shareId)
        this.attach(this.document, shareId, this.id)
        return true
      }
      case "set_read_state":
        this.#setReadStates(data.read_state_changes)
        return true
      default: {
        if (!isShareOperation(type)) return true
        if (id === rootId) return false
        const share = outline.shares.at(id)
        if (share) this.watch(share)
        if (!applyShareOperation(this, operation)) return false
        outline.edit(id, stamp)
        this.#views.pass(operation, id, !type.endsWith("team_space"))
        return true
      }
    }
    this.#views.pass(operation, id)
    return true
  }

  #edit(operation: Operation<"edit">): boolean {
    const { data } = operation
    const item = data.projectid
    const former = { name: "", description: "" }
    const unseen = new Set<TextField>()
    const isStored = this.outline.edit(item, this.stamp, record => {
      Object.assign(former, { name: record.nm ?? "", description: record.no ?? "" })
      operation.data = settledEdit(data, former, field => unseen.add(field))
      const { name } = operation.data
      if (name !== undefined) operation.data.name = this.#names.nameBelow(item, name)
      if (operation.data.name) operation.data.name = withWholeButtons(operation.data.name)
      const before = { cb: this.document, ...record }
      const isRight = editRecord(record, operation.data, this.stamp)
      record.cb = newMaker(operation.data, before, this.author.user) ?? record.cb
      return isRight
    })
    if (!isStored) return false
    for (const field of textFields) {
      const text = operation.data[field]
      const isUnseen = unseen.has(field)
      // What is too long to be told is left out.
      const isUntold = data.seen !== undefined && !data.seen[field]
      if (text === undefined || !(isUnseen || isUntold)) continue
      const base = isUnseen ? undefined : (this.author.base ?? Number.POSITIVE_INFINITY)
      const writer = keepLostWords(this, { item, field, former: former[field], text, base })
      if (writer !== undefined) operation.server_data = { lost_words_of: writer }
    }
    return true
  }

  #undelete(operation: Operation<"undelete">) {
    const { outline } = this
    const id: string = operation.data.projectid
    const shown = outline.sharesShownIn(id)
    // The user may have added a list again since its place was deleted. In two places, it would be lost with either.
    for (const projectid of shown.flatMap(shareId => outline.placeholderOf(shareId) ?? [])) {
      this.run({ type: "delete", data: { projectid } })
      // The page that sent this knows nothing of it.
      this.refused = true
    }
    let parentid: string = operation.data.parentid ?? outline.parentOf(id)!
    // Somebody else's list can't stand in one that the user has shared since: it comes back right behind that.
    let around: string | undefined
    while (shown.length && outline.sharesOver(parentid).length) {
      around = parentid
      parentid = outline.parentOf(parentid)!
      this.refused = true
    }
    const siblings = outline.childrenOf(parentid)
    const { after, joined, ...rest } = operation.data
    const place = placeBehind(around ?? after, operation.data.priority!, siblings, sibling => sibling)
    const priority = Math.min(place, siblings.length)
    if (joined) this.#names.partAgain(id, joined, siblings[priority])
    operation.data = { ...rest, parentid, priority }

    const witnesses = outline.deletedFrom(id)
    const reopened = outline.shares.all.filter(share => share.isOpen && outline.deletedWith(share.item) === id)
    for (const share of reopened) this.watch(share)
    outline.undelete(id, parentid, priority, this.stamp)
    outline.edit(id, this.stamp)
    this.#undeletes = true
    for (const share of reopened) {
      share.logFrom = this.id
      outline.shares.save(share)
    }
    for (const shareId of shown) {
      if (this.documents.access(this.document, shareId)) this.attach(this.document, shareId, this.id)
    }
    this.#views.undeleted(operation, id, witnesses)
  }

  /** Whoever sends them, new items are this author's, made at this time. */
  #newItems(records: ItemRecord[]): NewItem[] {
    const copy = ({ id, nm, no, cp, gid, metadata, ch }: ItemRecord): NewItem => ({
      id,
      nm: withWholeButtons(nm ?? ""),
      ...(no && { no }),
      ...(typeof cp === "number" && { cp: this.stamp.time }),
      ct: this.stamp.time,
      cb: this.author.user,
      // Anybody can send anything here. Pages make it a class, and too much depth in a record breaks all that reads it.
      ...(typeof gid === "string" && /^[\w.-]{1,100}$/.test(gid) && { gid }),
      ...(metadata && Object.keys(metadata).length && !isTooLarge(metadata, this.stamp.ex) && { metadata }),
      ...(ch?.length && { ch }),
    })
    const items = records.map(copy)
    const waiting = [...items]
    for (let item = waiting.pop(); item; item = waiting.pop()) {
      if (!item.ch) continue
      item.ch = item.ch.map(copy)
      for (const child of item.ch) waiting.push(child)
    }
    return items
  }

  #setReadStates(changes: Record<string, number | null>) {
    const { setReadState, removeReadState } = statementsOf(this.documents.db)
    for (const [key, time] of Object.entries(changes)) {
      if (time === null) removeReadState.run(this.document, key)
      else setReadState.run(this.document, key, time)
    }
    this.effects.readStates.push({ user: this.document, changes })
  }

  #level(share: Share, user: UserId) {
    return this.outline.isLive(share.item) ? levelIn(share, user) : 0
  }

  #settleLevels() {
    const { documents, effects } = this
    const { addLevel } = statementsOf(documents.db)
    for (const [share, before] of this.#levelsBefore) {
      for (const user of new Set([...before.keys(), ...followersOf(share)])) {
        const old = before.get(user) ?? 0
        const level = this.#level(share, user)
        if (old === level) continue
        addLevel.run(share.id, user, this.id, old, level)
        if (!level) effects.lostShares.push({ user, share: share.id })
        else if (!old) showAgain(documents, effects, user, share.id)
        else effects.shares.add(share.id)
      }
    }
  }

  attach(user: UserId, shareId: string, id: number): void {
    const push = user === this.document ? (this.author.push ?? null) : null
    statementsOf(this.documents.db).attach.run(user, shareId, id, push)
  }
}

/**
 * A list that a user may open again shows where it stood before. An empty transaction of the user's own makes their
 * pages ask for it.
 */
export function showAgain(documents: Documents, effects: Effects, user: UserId, shareId: string): void {
  if (user === VISITOR || !documents.outline(user).placeholderOf(shareId)) return
  const transaction = new OutlineTransaction(documents, effects, user, { user, isService: true })
  transaction.finish()
  transaction.attach(user, shareId, transaction.id)
}

/** Notes that the log has lost this transaction, which a page has named, if so. */
export function noteLoss(
  documents: Documents,
  effects: Effects,
  document: UserId,
  transaction: number,
  isOwner: boolean,
): void {
  // Pages take the later number for the newer state, so the fresh copy needs one that is later than what was lost.
  if (documents.willSkip(document, transaction)) {
    new OutlineTransaction(documents, effects, document, { user: document, isService: true }).finish()
  }
  // Others may name any number.
  if (isOwner && documents.noteLoss(document, transaction)) showListsAgain(documents, effects, document)
}

/**
 * An older copy of the database has lists open that were closed since. Followers' pages ask only for those that they are
 * told of. `owner`: whose lists, if not everybody's.
 */
export function showListsAgain(documents: Documents, effects: Effects, owner: UserId | null): void {
  const places = statementsOf(documents.db).placeholders.all({ owner }) as [user: UserId, share: string][]
  for (const [user, share] of places) if (documents.access(user, share)) showAgain(documents, effects, user, share)
}

/** An `OperationTransaction` as text, from the text of its operations. */
export function transactionText(
  id: number,
  clientTimestamp: number,
  ex: UserId | null,
  operations: string,
  refusedPart?: RefusedPart,
): string {
  const executor = ex === null ? "" : `,"ex":${ex}`
  const refused = refusedPart ? `,"refused":${JSON.stringify(refusedPart)}` : ""
  return `{"id":${id},"client_timestamp":${clientTimestamp}${executor},"ops":${operations}${refused}}`
}

/**
 * Many small patches may add up to what no single one could bring. Others leave room for what the owner's pages note with
 * each change: without it, all that he writes there would be refused.
 */
const isTooLarge = (metadata: object, ex: UserId | null = null) =>
  JSON.stringify(metadata).length > largestMetadata / (ex === null ? 1 : 2)

function editRecord(record: ItemRecord, edit: any, { ex }: Stamp): boolean {
  const { name, description, metadataPatches } = edit
  if (name !== undefined) record.nm = name
  if (description) record.no = description
  else if (description !== undefined) delete record.no
  if (!metadataPatches?.length) return true
  const metadata = patched(record.metadata ?? {}, metadataPatches)
  if (isTooLarge(metadata, ex)) {
    if (ex === null) return false
    // Another may have filled the row: whoever writes in it keeps his words.
    delete edit.metadataPatches
    return true
  }
  if (Object.keys(metadata).length) record.metadata = metadata
  else delete record.metadata
  return true
}

const statementsOf = statements(db => ({
  add: db.prepare(`
    INSERT INTO transactions (document, id, text, undeletes, refused, user, client, push, made)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`),
  setReadState: db.prepare(
    "INSERT INTO read_states (user, key, time) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET time = excluded.time",
  ),
  removeReadState: db.prepare("DELETE FROM read_states WHERE user = ? AND key = ?"),
  addLevel: db.prepare("INSERT INTO level_log (share, user, id, old_level, new_level) VALUES (?, ?, ?, ?, ?)"),
  placeholders: db
    .prepare(`
      SELECT document, shows FROM items
      WHERE deleted_root IS NULL AND shows IN (SELECT id FROM shares WHERE document = ifnull(@owner, document))`)
    .raw(),
  attach: db.prepare(`
    INSERT INTO attached (user, share, id, push) VALUES (?, ?, ?, ?)
    ON CONFLICT DO UPDATE SET id = excluded.id, push = excluded.push`),
}))
