import type { UserId } from "../../doc/model/item-record"
import type { PushPollResponse, PushPollResult } from "../../doc/sync/exchange/types"
import type { Access, Documents, Reader } from "../outline/documents"
import type { Effects } from "../outline/effects"
import {
  type Author,
  noteLoss,
  OutlineTransaction,
  type RefusedPart,
  type StoredTransaction,
  transactionText,
} from "../outline/outline-transaction"
import { isShareOperation } from "../outline/share-operations"
import { VISITOR } from "../outline/share-table"
import { textAsHtml } from "../outline/text-as-html"
import { statements } from "../storage/statements"
import { mayRun, named } from "./operation-rights"
import {
  baseOf,
  isTooLargePaste,
  type PushedOperation,
  type PushedTree,
  readOperation,
  TooMuchError,
} from "./push-schema"
import { followerView, ownView, timeOfComing } from "./views"

export interface ExchangeRequest extends Reader {
  /** On the page of a link: the share that is its main tree. */
  pageShare?: string | undefined
  client: string
  /** The transaction with which a visitor's page began. */
  visitStart: number
  pushId: string
  isRedo: boolean
  trees: PushedTree[]
  /** None of its operations are run. */
  isTooLarge: boolean
  /** In milliseconds of work. A tree's operations that take more are refused together, and its page sends fewer. */
  longestRun: number
  /** Lets others run between the trees. */
  pause(): Promise<void>
  /** Keeps the body aside: an operation is too large to run, and the page will drop it. */
  keepBody(): void
  /** The same for a tree whose operations can't be run at all. Throws when the page should send them again as they are. */
  refuse(error: unknown): void
}

interface EarlierRun {
  id: number
  text: string
  refused: number
  client: string | null
  made: number
}

const hour = 3_600_000
/** Of one push. An outline of 100,000 items has fewer that can be expanded. */
const mostExpansions = 50_000

/** In milliseconds. A push of many trees lets others come in between. */
const slice = 100

/** Stores what a page pushes, on top of everything stored before, and tells it what it hasn't seen. */
export function exchange(documents: Documents, request: ExchangeRequest): Promise<PushPollResponse> {
  return new Exchange(documents, request).run()
}

class Exchange {
  readonly #sql
  readonly #viewOnly = new Map<string, string>()
  #holdsTooLarge = false
  #unmailed = 0
  #waiting = 0

  constructor(
    readonly documents: Documents,
    readonly request: ExchangeRequest,
  ) {
    this.#sql = statementsOf(documents.db)
  }

  async run(): Promise<PushPollResponse> {
    const { trees, user, pushId } = this.request
    const results: PushPollResult[] = []
    let started = performance.now()
    for (const tree of trees) {
      if (performance.now() - started > slice) {
        await this.request.pause()
        started = performance.now()
      }
      results.push(this.#tree(tree))
    }

    const reply: PushPollResponse = { results }
    const main = trees.find(tree => !tree.share_id)
    if (main) {
      const added = (this.#sql.attached.all(user, baseOf(main), pushId) as string[]).filter(share =>
        this.#isShown(share),
      )
      if (added.length) reply.newly_added_shared_project_share_ids = added
    }
    const message = this.#message()
    if (message) reply.dropdown_message = message
    return reply
  }

  #message(): string {
    const messages: string[] = []
    if (this.#viewOnly.size) {
      const names = [...this.#viewOnly.values()].join(", ")
      messages.push(`You can only view ${names}. Your last changes there were not saved.`)
    }
    if (this.#holdsTooLarge) {
      messages.push("Something was too large to be saved. A name or a note holds up to a million characters.")
    }
    const those = (count: number) => (count === 1 ? "One invitation was" : `${count} invitations were`)
    if (this.#unmailed) messages.push(`${those(this.#unmailed)} not mailed. Please check the address.`)
    if (this.#waiting) {
      messages.push(`${those(this.#waiting)} not mailed yet. Plorin tries again in the next hours.`)
    }
    return messages.join(" ")
  }

  /** Each tree's operations are stored together or not at all, apart from those of other trees. */
  #tree(tree: PushedTree): PushPollResult {
    const { documents, request } = this
    const shareId = tree.share_id ?? undefined
    const access = shareId ? this.#access(shareId) : undefined
    if (shareId && !access) return { share_id: shareId, error: "shared_project_does_not_exist" }
    // What ran before has no time limit: refused now, it would come again under another id, and run twice.
    const hasRun = tree.operations?.length && this.#earlierRun(access?.document ?? request.user, tree).length > 0
    const limit = new WorkLimit(hasRun ? Number.POSITIVE_INFINITY : request.longestRun)
    try {
      if (request.isTooLarge && tree.operations?.length) throw new TooMuchError("it is too large")
      if (access && access.document !== request.user && tree.operations?.length && !hasRun) {
        const { length } = JSON.stringify(tree.operations)
        if (!documents.hasRoom(access.document, length)) throw new TooMuchError("the list is full")
      }
      const operations = this.#read(tree.operations ?? [], limit)
      let told: Effects
      const result = documents.change(request.client, effects => {
        told = effects
        const answer = this.#answer(tree, access, operations, effects, limit)
        // A list inside another one is a tree of its own on the page, and misses what is pushed through the other.
        for (const share of effects.shares) if (share !== shareId) effects.alsoForAuthor.add(share)
        return answer
      })
      this.#unmailed += told!.unmailedInvitations
      this.#waiting += told!.waitingInvitations
      return result
    } catch (error) {
      if (!tree.operations?.length) throw error
      request.refuse(error)
      return { ...(shareId && { share_id: shareId }), error: "invalid_operations" }
    }
  }

  #read(values: unknown[], limit: WorkLimit): PushedOperation[] {
    return values.map((value, place) => {
      limit.check(place)
      return readOperation(value)
    })
  }

  #answer(
    tree: PushedTree,
    access: Access | undefined,
    pushed: PushedOperation[],
    effects: Effects,
    limit: WorkLimit,
  ): PushPollResult {
    const { documents, request } = this
    const shareId = tree.share_id ?? undefined
    const result: PushPollResult = shareId ? { share_id: shareId } : {}
    const operations = shareId && shareId === request.pageShare ? this.#takeReadStates(pushed, effects) : pushed
    const document = access?.document ?? request.user
    const base = baseOf(tree)
    const earlier = operations.length ? this.#earlierRun(document, tree) : []
    const view = access ? followerView(documents, access, request, base) : ownView(documents, document, base)
    if (view.needsCopy) noteLoss(documents, effects, document, base, document === request.user)

    let needsCopy = view.needsCopy || earlier.some(run => run.refused)
    if (earlier.length && !request.isRedo) {
      // The platform sent one request twice: the page waits for what its own operations became.
      const ids = new Set(earlier.map(run => run.id))
      if (view.transactions.some(({ id }) => id > earlier.at(-1)!.id && !ids.has(id))) needsCopy = true
      view.transactions = view.transactions.filter(({ id }) => !ids.has(id))
      result.server_run_operation_transaction_json = textOf(earlier, operations, access)
    } else if (operations.length && !earlier.length) {
      const author = { user: request.user, client: request.client, push: this.#nameOf(tree), base }
      const transactions = this.#run(document, access, operations, author, effects, limit)
      if (transactions.some(transaction => transaction.refused)) needsCopy = true
      result.server_run_operation_transaction_json = joined(transactions)
    } else if (pushed.length && !operations.length) {
      const id = documents.newest(document)
      result.server_run_operation_transaction_json = transactionText(id, documents.timeIn(document), null, "[]")
    }
    if (tree.project_expansions_delta && request.user !== VISITOR) {
      this.#saveExpansions(document === request.user ? "" : shareId!, tree.project_expansions_delta)
    }

    const now = shareId ? this.#access(shareId) : undefined
    // A page isn't told of a change of its own rights that it made itself, so it gets a fresh copy.
    if (now && now.level !== access!.level) needsCopy = true
    if ((shareId && !now) || (needsCopy && shareId && !this.#isShown(shareId))) {
      return { share_id: shareId!, error: "shared_project_does_not_exist" }
    }
    const newest = documents.newest(document)
    result.new_most_recent_operation_transaction_id = newest ? String(newest) : "None"
    result.concurrent_remote_operation_transactions = needsCopy ? [] : view.transactions.map(({ text }) => text)
    if (needsCopy) {
      result.need_refreshed_project_tree = true
      // The copy doesn't tell which operations of the push were refused, and the page saves the words of those.
      if (earlier.length && earlier.every(run => run.text)) {
        result.server_run_operation_transaction_json = textOf(earlier, operations, access)
      }
    } else if (view.transactions.some(({ undeletes }) => undeletes)) result.remote_operations_contain_undelete = true
    return result
  }

  #access(shareId: string): Access | undefined {
    const { documents, request } = this
    return shareId === request.pageShare
      ? documents.pageAccess(request, shareId)
      : documents.access(request.user, shareId)
  }

  /**
   * A page sends what its user has read through its main tree. On the page of a link that is another's list, so those
   * operations are run in the user's own document, or dropped for a visitor. Answers the others.
   */
  #takeReadStates(operations: PushedOperation[], effects: Effects): PushedOperation[] {
    const { user, client } = this.request
    const isReadState = ({ type, isTooLarge }: PushedOperation) => type === "set_read_state" && !isTooLarge
    if (user !== VISITOR && operations.some(isReadState)) {
      const transaction = new OutlineTransaction(this.documents, effects, user, { user, client })
      for (const operation of operations.filter(isReadState)) transaction.run(operation)
      transaction.finish()
    }
    return operations.filter(operation => !isReadState(operation))
  }

  /** Each tree's part of a push is known by a name of its own. */
  readonly #nameOf = ({ share_id }: PushedTree) => `${this.request.pushId}/${share_id ?? ""}`

  /** What this push became when it arrived before. A redo says so itself; else only the same page's last hour counts. */
  #earlierRun(document: UserId, tree: PushedTree): EarlierRun[] {
    const { user, client, isRedo } = this.request
    const runs = this.#sql.earlier.all(document, this.#nameOf(tree), user) as EarlierRun[]
    if (isRedo) return runs
    return runs.filter(run => run.client === client && run.made > this.documents.now() - hour)
  }

  /** Operations of different times become different transactions: a log entry has one time. */
  #run(
    document: UserId,
    access: Access | undefined,
    operations: PushedOperation[],
    author: Author,
    effects: Effects,
    limit: WorkLimit,
  ) {
    const { documents } = this
    const finished: StoredTransaction[] = []
    const refused: RefusedPart["places"] = []
    let transaction: OutlineTransaction | undefined
    for (const [place, operation] of operations.entries()) {
      limit.check(place)
      const time = operation.clientTimestamp ?? documents.timeIn(document)
      if (!transaction || (transaction.hasRun && transaction.stamp.time !== time)) {
        const former = transaction
        if (former) finished.push(former.finish())
        transaction = new OutlineTransaction(documents, effects, document, author, time)
        if (former) transaction.goOnFrom(former)
      }
      transaction.stamp.time = time
      if (this.#runOne(transaction, access, operation)) continue
      const last = refused.at(-1)
      if (last?.[1] === place) last[1] += 1
      else refused.push([place, place + 1])
    }
    // A push that was refused as a whole leaves nothing behind. Should it come again, it is refused again.
    if (!transaction!.hasRun && !finished.length) return [transaction!.answer(documents.newest(document))]
    const refusedPart = refused.length ? { places: refused, of: operations.length } : undefined
    return [...finished, transaction!.finish(refusedPart)]
  }

  #runOne(transaction: OutlineTransaction, access: Access | undefined, pushed: PushedOperation): boolean {
    const { outline } = transaction
    // Asked anew each time: an operation before this one may have changed the level.
    const current = access ? this.#access(access.share.id) : "owner"
    const operation = orMadeAnew(inDocument(pushed, access), transaction)
    if (operation.isTooLarge && !this.#holdsTooLarge) {
      this.#holdsTooLarge = true
      this.request.keepBody()
    }
    const cameAt = () => timeOfComing(this.documents, access!, this.request)
    const isAllowed = mayRun(operation, this.request.user, current, outline, cameAt)
    if (access && !isAllowed) {
      const { id, item } = access.share
      const level = current === "owner" ? 3 : (current?.level ?? 0)
      const isTold = level === 1 || (level < 3 && isShareOperation(operation.type))
      if (isTold && !this.#viewOnly.has(id)) {
        this.#viewOnly.set(id, textAsHtml(outline.record(item)?.nm ?? "") || "this list")
      }
    }
    return transaction.run(operation, isAllowed)
  }

  #isShown(shareId: string): boolean {
    const { documents, request } = this
    if (shareId === request.pageShare) return true
    return documents.outline(request.user).placeholderOf(shareId) !== null && !!documents.access(request.user, shareId)
  }

  #saveExpansions(tree: string, delta: Record<string, boolean>) {
    const { expand, collapse } = this.#sql
    for (const [key, isExpanded] of Object.entries(delta).slice(0, mostExpansions)) {
      const statement = isExpanded ? expand : collapse
      statement.run(this.request.user, tree, key)
    }
  }
}

/** Counts the work of this thread, in milliseconds. Time in which a busy machine did something else is nobody's fault. */
class WorkLimit {
  readonly #started = performance.now()
  readonly #before = processorTime()

  constructor(readonly most: number) {}

  /** One operation alone has all the time that it needs: its page couldn't send less. */
  check(place: number) {
    if (!place || performance.now() - this.#started < this.most) return
    if (processorTime() - this.#before >= this.most) throw new TooMuchError("it takes too long")
  }
}

/** Node 20 knows only that of all threads together. */
const { threadCpuUsage = process.cpuUsage } = process as { threadCpuUsage?: typeof process.cpuUsage }

function processorTime(): number {
  const { user, system } = threadCpuUsage()
  return (user + system) / 1000
}

/** A page takes one transaction as the answer to its push, whatever its operations became in the log. */
function joined(transactions: Omit<StoredTransaction, "refused">[]): string {
  const { id, clientTimestamp, ex } = transactions.at(-1)!
  const lists = transactions.map(({ operations }) => operations.slice(1, -1)).filter(Boolean)
  return transactionText(id, clientTimestamp, ex, `[${lists.join(",")}]`)
}

const inDocument = (operation: PushedOperation, access: Access | undefined): PushedOperation =>
  access ? { ...operation, data: named(operation.data, access.share.item) } : operation

/** What is pasted may have left the trash since it was cut. Its page sends it along, so that it can be made anew. */
function orMadeAnew(operation: PushedOperation, transaction: OutlineTransaction): PushedOperation {
  const { type, data } = operation
  if (type !== "undelete" || !data.project_trees) return operation
  const { project_trees, ...place } = data
  if (transaction.outline.node(data.projectid)) return { ...operation, data: place }
  // The page shows the old one, whose makers and dates a new one hasn't, and needs a fresh copy.
  transaction.refused = true
  const { parentid, priority: starting_priority, after } = data
  const made = { parentid, starting_priority, after, project_trees }
  return { ...operation, type: "bulk_create", data: made, isTooLarge: isTooLargePaste(project_trees) }
}

/**
 * The answer that a push got when it ran. What was refused then has come again with it; nothing if the page has left out
 * some of its operations since.
 */
function textOf(runs: EarlierRun[], pushed: PushedOperation[], access: Access | undefined): string | undefined {
  const transactions = runs.map(run => JSON.parse(run.text))
  const { places, of }: RefusedPart = transactions.at(-1).refused ?? { places: [], of: pushed.length }
  if (of !== pushed.length) return undefined
  for (const operation of places.flatMap(([start, end]) => pushed.slice(start, end))) {
    const { type, data, clientTimestamp } = inDocument(operation, access)
    transactions.at(-1).ops.push({ type, data, client_timestamp: clientTimestamp, server_data: { was_noop: true } })
  }
  return joined(
    transactions.map(({ id, client_timestamp, ex = null, ops }) => {
      return { id, clientTimestamp: client_timestamp, ex, operations: JSON.stringify(ops) }
    }),
  )
}

const statementsOf = statements(db => ({
  earlier: db.prepare(`
    SELECT id, text, refused, client, made FROM transactions INDEXED BY pushes
    WHERE document = ? AND push = ? AND user = ? ORDER BY id`),
  attached: db
    .prepare("SELECT share FROM attached WHERE user = ? AND id > ? AND (push IS NULL OR push <> ? || '/') ORDER BY id")
    .pluck(),
  expand: db.prepare("INSERT OR IGNORE INTO expansions (user, tree, key) VALUES (?, ?, ?)"),
  collapse: db.prepare("DELETE FROM expansions WHERE user = ? AND tree = ? AND key = ?"),
}))
