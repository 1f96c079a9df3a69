import type { UserId } from "../../doc/model/item-record"
import type { Access, Documents, Reader } from "../outline/documents"
import type { Effects } from "../outline/effects"
import { OutlineTransaction, type StoredTransaction, transactionText } from "../outline/outline-transaction"
import { plainText } from "../outline/plain-text"
import { isShareOperation } from "../outline/share-operations"
import { VISITOR } from "../outline/share-table"
import { statements } from "../storage/statements"
import { isAllowed, named } from "./follower-rights"
import { type PushedOperation, type PushedTree, readOperation } from "./push-schema"
import { followerView, ownView } from "./views"

export interface ExchangeRequest extends Reader {
  /** On the page of a link: the share that is its main tree. */
  pageShare?: string | undefined
  client: string
  pushId: string
  isRedo: boolean
  trees: PushedTree[]
  /** Keeps the body aside: an operation is too large to run, and the page will drop it. */
  keepBody?: () => void
}

interface TreeResult {
  share_id?: string
  error?: string
  new_most_recent_operation_transaction_id?: string
  server_run_operation_transaction_json?: string
  concurrent_remote_operation_transactions?: string[]
  need_refreshed_project_tree?: true
  remote_operations_contain_undelete?: true
}

export interface ExchangeReply {
  results: TreeResult[]
  newly_added_shared_project_share_ids?: string[]
  dropdown_message?: string
}

interface EarlierRun {
  id: number
  text: string
  refused: number
  client: string | null
  made: number
}

const hour = 3_600_000

/** Stores what a page pushes, on top of everything stored before, and tells it what it hasn't seen. */
export function exchange(documents: Documents, request: ExchangeRequest): ExchangeReply {
  // Read before anything is stored: a push is kept or dropped as a whole.
  const operations = request.trees.map(tree => tree.operations?.map(readOperation) ?? [])
  const isTooLarge = operations.some(list => list.some(operation => operation.isTooLarge))
  if (isTooLarge) request.keepBody?.()
  const { reply, effects } = documents.change(request.client, effects => ({
    reply: new Exchange(documents, request, effects).run(operations),
    effects,
  }))
  const tell = (message: string) => {
    reply.dropdown_message = [reply.dropdown_message, message].filter(Boolean).join(" ")
  }
  if (isTooLarge) tell("Something was too large to be saved. A name or a note holds up to a million characters.")
  const unmailed = effects.unmailedInvitations
  if (unmailed) {
    tell(
      `${unmailed === 1 ? "One invitation was" : `${unmailed} invitations were`} not mailed. Please check the address, and invite again in an hour.`,
    )
  }
  return reply
}

class Exchange {
  readonly #sql
  readonly #viewOnly = new Map<string, string>()
  readonly #pushedTrees = new Map<UserId, string[]>()

  constructor(
    readonly documents: Documents,
    readonly request: ExchangeRequest,
    readonly effects: Effects,
  ) {
    this.#sql = statementsOf(documents.db)
  }

  run(operations: PushedOperation[][]): ExchangeReply {
    const { trees, user } = this.request
    const results = trees.map((tree, index) => this.#tree(tree, operations[index]!))
    const reply: ExchangeReply = { results }

    const main = trees.find(tree => !tree.share_id)
    if (main) {
      const added = (this.#sql.attached.all(user, baseOf(main), this.request.pushId) as string[]).filter(share =>
        this.#isShown(share),
      )
      if (added.length) reply.newly_added_shared_project_share_ids = added
    }
    // A list inside another one is a tree of its own on the page, and has missed what was pushed through the other.
    const upToDate = new Set([...this.#pushedTrees.values()].flatMap(shares => (shares.length > 1 ? [] : shares)))
    for (const share of this.effects.shares) if (!upToDate.has(share)) this.effects.alsoForAuthor.add(share)
    if (this.#viewOnly.size) {
      const names = [...this.#viewOnly.values()].join(", ")
      reply.dropdown_message = `You can only view ${names}. Your last changes there were not saved.`
    }
    return reply
  }

  #tree(tree: PushedTree, pushed: PushedOperation[]): TreeResult {
    const { documents, request } = this
    const shareId = tree.share_id ?? undefined
    const access = shareId ? this.#access(shareId) : undefined
    const result: TreeResult = shareId ? { share_id: shareId } : {}
    if (shareId && !access) return { ...result, error: "shared_project_does_not_exist" }

    const operations = shareId && shareId === request.pageShare ? this.#takeReadStates(pushed) : pushed
    const document = access?.document ?? request.user
    const base = baseOf(tree)
    const push = `${request.pushId}/${shareId ?? ""}`
    const earlier = operations.length ? this.#earlierRun(document, push) : []
    const view = access ? followerView(documents, access, request.user, base) : ownView(documents, document, base)

    let needsCopy = view.needsCopy || earlier.some(run => run.refused)
    if (earlier.length && !request.isRedo) {
      // The platform sent one request twice: the page waits for what its own operations became.
      const ids = new Set(earlier.map(run => run.id))
      if (view.transactions.some(({ id }) => id > earlier.at(-1)!.id && !ids.has(id))) needsCopy = true
      view.transactions = view.transactions.filter(({ id }) => !ids.has(id))
      result.server_run_operation_transaction_json = textOf(earlier)
    } else if (operations.length && !earlier.length) {
      const transactions = this.#run(document, access, operations, push)
      if (shareId) this.#pushedTrees.set(document, [...(this.#pushedTrees.get(document) ?? []), shareId])
      if (transactions.some(transaction => transaction.refused)) needsCopy = true
      result.server_run_operation_transaction_json = joined(
        transactions.map(({ id, clientTimestamp, operations, ex }) => ({
          id,
          client_timestamp: clientTimestamp,
          ops: operations,
          ...(ex !== null && { ex }),
        })),
      )
    } else if (pushed.length && !operations.length) {
      const id = documents.newest(document)
      result.server_run_operation_transaction_json = transactionText(id, documents.timeIn(document), null, "[]")
    }
    if (tree.project_expansions_delta && request.user !== VISITOR) {
      this.#saveExpansions(document === request.user ? "" : shareId!, tree.project_expansions_delta)
    }

    const now = shareId ? this.#access(shareId) : undefined
    // The page won't hear of a change of its own rights that it made itself.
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
        result.server_run_operation_transaction_json = textOf(earlier)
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
  #takeReadStates(operations: PushedOperation[]): PushedOperation[] {
    const { user, client } = this.request
    const isReadState = ({ type, isTooLarge }: PushedOperation) => type === "set_read_state" && !isTooLarge
    if (user !== VISITOR && operations.some(isReadState)) {
      const transaction = new OutlineTransaction(this.documents, this.effects, user, { user, client })
      for (const operation of operations.filter(isReadState)) transaction.run(operation)
      transaction.finish()
    }
    return operations.filter(operation => !isReadState(operation))
  }

  /** What this push became when it arrived before. A redo says so itself; else only the same page's last hour counts. */
  #earlierRun(document: UserId, push: string): EarlierRun[] {
    const { user, client, isRedo } = this.request
    const runs = this.#sql.earlier.all(document, push, user) as EarlierRun[]
    if (isRedo) return runs
    return runs.filter(run => run.client === client && run.made > this.documents.now() - hour)
  }

  /** Operations of different times become different transactions: a log entry has one time. */
  #run(document: UserId, access: Access | undefined, operations: PushedOperation[], push: string) {
    const { documents, effects, request } = this
    const finished: StoredTransaction[] = []
    const author = { user: request.user, client: request.client, push }
    let transaction: OutlineTransaction | undefined
    for (const operation of operations) {
      const time = operation.clientTimestamp ?? documents.timeIn(document)
      if (transaction?.stamp.time !== time) {
        if (transaction) finished.push(transaction.finish())
        transaction = new OutlineTransaction(documents, effects, document, author, time)
      }
      this.#runOne(transaction!, access, operation)
    }
    if (transaction) finished.push(transaction.finish())
    return finished
  }

  #runOne(transaction: OutlineTransaction, access: Access | undefined, operation: PushedOperation) {
    const { type, isTooLarge } = operation
    const isForService = type.endsWith("_team_space")
    if (!access) {
      transaction.run(operation, !isForService && !isTooLarge)
      return
    }
    const { outline } = transaction
    // Asked anew each time: an operation before this one may have changed the level.
    const current = this.#access(access.share.id)
    const data = named(operation.data, access.share.item)
    const allowed = !isTooLarge && current !== undefined && isAllowed(type, data, current, outline)
    if (!allowed && (current?.level === 1 || isShareOperation(type)) && !this.#viewOnly.has(access.share.id)) {
      this.#viewOnly.set(access.share.id, plainText(outline.record(access.share.item)?.nm ?? "") || "this list")
    }
    transaction.run({ ...operation, data }, allowed && !isForService)
  }

  #isShown(shareId: string): boolean {
    const { documents, request } = this
    if (shareId === request.pageShare) return true
    return documents.outline(request.user).placeholderOf(shareId) !== null && !!documents.access(request.user, shareId)
  }

  #saveExpansions(tree: string, delta: Record<string, boolean>) {
    const { expand, collapse } = this.#sql
    for (const [key, isExpanded] of Object.entries(delta)) {
      const statement = isExpanded ? expand : collapse
      statement.run(this.request.user, tree, key)
    }
  }
}

const baseOf = (tree: PushedTree) => Number(tree.most_recent_operation_transaction_id) || 0

/** A page takes one transaction as the answer to its push, whatever its operations became in the log. */
function joined(transactions: { id: number; client_timestamp: number; ops: unknown[]; ex?: number }[]): string {
  const last = transactions.at(-1)!
  const operations = transactions.flatMap(transaction => transaction.ops)
  return transactionText(last.id, last.client_timestamp, last.ex ?? null, JSON.stringify(operations))
}

const textOf = (runs: EarlierRun[]) => joined(runs.map(run => JSON.parse(run.text)))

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
