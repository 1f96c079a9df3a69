/*
 * Runs the service inside the test process, on a temporary folder and a clock that tests can move,
 * and plays the pages of its users. Requests go straight to the service's `request` method without
 * a network. A Person keeps what a page would keep: its cookie, its client id and the last
 * transaction known of each tree, from which the next push starts. Outlines travel as short texts,
 * which `trees` turns into records and `show` turns back. Start the service first, then add
 * people, and close it at the end to remove the folder.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { ItemRecord, ProjectTreeInfo } from "../doc/model/item-record"
import type { OperationTransaction } from "../doc/operations/types"
import { LINK_TOKEN_HEADER, protocolOfToken } from "../org/util/link-token"
import { createService, type Service, type ServiceOptions } from "../service"

export const password = "correct horse"

/** A service in this process with a clock of its own, and people who use it. */
export class TestService {
  /**
   * In milliseconds; months count from 0. It moves on by one with each request of a Person, and
   * otherwise only when a test sets it.
   */
  now = Date.UTC(2025, 0, 6, 9)
  /**
   * Made once per object and kept through restarts, so a restarted service finds what the former
   * one stored.
   */
  readonly folder = mkdtempSync(join(tmpdir(), "plorin-service-"))
  service!: Service
  readonly log: string[] = []

  /**
   * A constructor can't wait for the service, so create the object here. The options hold for this
   * run only; pass them again to `restart` if they should stay.
   */
  static async start(options: Partial<ServiceOptions> = {}): Promise<TestService> {
    const test = new TestService()
    await test.restart(options)
    return test
  }

  async restart(options: Partial<ServiceOptions> = {}): Promise<void> {
    // The old service must let go of the folder before the new one opens it. On the first call
    // there is none yet, hence the `?.`.
    await this.service?.close()
    this.service = await createService({
      dataFolder: this.folder,
      passwordCost: 4,
      longestRun: Number.POSITIVE_INFINITY,
      // A function, not the value, so that the running service sees each change of `now`.
      now: () => this.now,
      log: message => this.log.push(message),
      ...options,
    })
  }

  /**
   * `load` has to come last: it needs the cookie from the login, and fills in the client id and
   * bases without which a push can't be sent properly.
   */
  async person(name: string): Promise<Person> {
    const person = new Person(this, `${name}@example.org`)
    await person.post("/api/auth", { email: person.email, allowSignup: "true" })
    await person.logIn()
    await person.load()
    return person
  }

  /** The mails that nobody sent, oldest first. */
  mails(): string[] {
    try {
      const folder = join(this.folder, "outbox")
      // The order rests on the file names, so it is that of time only as long as the names sort
      // that way.
      return readdirSync(folder)
        .sort()
        .map(name => readFileSync(join(folder, name), "utf8"))
    } catch {
      // A folder that can't be read, for instance because it doesn't exist yet, counts as no mail.
      return []
    }
  }

  /**
   * Call it once: removing a folder that is already gone throws.
   */
  async close(): Promise<void> {
    await this.service.close()
    rmSync(this.folder, { recursive: true })
  }
}

/**
 * What `/push_and_poll` answers. Transactions come as JSON text within the JSON, so they need
 * parsing a second time.
 */
interface Reply {
  results: {
    share_id?: string
    error?: string
    new_most_recent_operation_transaction_id: string
    server_run_operation_transaction_json?: string
    concurrent_remote_operation_transactions: string[]
    need_refreshed_project_tree?: true
    remote_operations_contain_undelete?: true
  }[]
  newly_added_shared_project_share_ids?: string[]
  dropdown_message?: string
  logged_out?: true
}

/**
 * The third part is the client's timestamp, 60 if left out.
 */
type NewOperation = [type: string, data: object, time?: number]

/** One page of a user: its cookie, its id, and the newest transaction that it knows of each tree. */
export class Person {
  cookie = ""
  client = ""
  id = -1
  /** On the page of a link: the token in its address. */
  linkToken = ""
  readonly bases = new Map<string, string>()
  /**
   * Numbers the exchanges of this page: the third one is sent as push0002.
   */
  #pushes = 0

  constructor(
    readonly test: TestService,
    readonly email: string,
  ) {}

  /**
   * Given fields replace the standard ones, such as a wrong password. The answer is returned
   * whatever its status, so a refused login doesn't throw.
   */
  async logIn(fields: Record<string, string> = {}): Promise<any> {
    return (await this.post("/api/auth", { email: this.email, code: "", password, ...fields })).json()
  }

  /** Another page of the same user. */
  async secondPage(): Promise<Person> {
    // The pages share the login but not their bases, so this one learns of the other's later
    // pushes only by an exchange or a load.
    const page = new Person(this.test, this.email)
    page.cookie = this.cookie
    await page.load()
    return page
  }

  async get(path: string, headers: Record<string, string> = {}): Promise<Response> {
    return this.#request(path, { headers })
  }

  async post(path: string, form: Record<string, string> = {}, headers: Record<string, string> = {}): Promise<Response> {
    return this.#request(path, { method: "POST", body: new URLSearchParams(form), headers })
  }

  async postJson(path: string, value: unknown): Promise<Response> {
    // A form body brings its content type along, but a string would be sent as plain text.
    const headers = { "content-type": "application/json" }
    return this.#request(path, { method: "POST", body: JSON.stringify(value), headers })
  }

  /** Starts the page anew and returns its trees. */
  async load(): Promise<{ main: ProjectTreeInfo; others: ProjectTreeInfo[]; data: any }> {
    const response = await this.get("/get_initialization_data")
    const data = await response.json()
    const { mainProjectTreeInfo: main, auxiliaryProjectTreeInfos: others } = data.projectTreeData
    this.client = response.headers.get("plclientid")!
    this.id = data.user.id
    // Forgets trees that are no longer shared with the user.
    this.bases.clear()
    for (const tree of [main, ...others]) {
      this.bases.set(tree.shareId ?? "", tree.initialMostRecentOperationTransactionId)
    }
    return { main, others, data }
  }

  /** The stored outline as text, read afresh. */
  async outline(): Promise<string> {
    // Loading also renews the client id and the bases. To keep this page behind the service, read
    // the outline through a second page.
    return show((await this.load()).main.rootProjectChildren)
  }

  async exchange(trees: object[], fields: Record<string, string> = {}): Promise<Reply> {
    const response = await this.post("/push_and_poll", {
      client_id: this.client,
      client_version: "21",
      push_poll_id: `push${String(this.#pushes++).padStart(4, "0")}`,
      push_poll_data: JSON.stringify(trees),
      ...fields,
    })
    // Only a failure of the whole request throws. What goes wrong with a single tree stands in its
    // result's `error`, for the caller to check.
    if (response.status !== 200) throw new Error(`${response.status} ${await response.text()}`)
    return response.json()
  }

  /** Pushes operations to the own outline or a shared list, and keeps up with the service as a page does. */
  async push(operations: NewOperation[], { share = "", fields = {} as Record<string, string> } = {}) {
    const reply = await this.exchange([this.tree(operations, share)], fields)
    const result = reply.results[0]!
    // After an error the base stays, so the next push starts from the same transaction as this
    // one.
    if (!result.error) this.bases.set(share, result.new_most_recent_operation_transaction_id)
    const transactions = (result.concurrent_remote_operation_transactions ?? []).map(
      text => JSON.parse(text) as OperationTransaction,
    )
    const ran = result.server_run_operation_transaction_json
    const own = ran === undefined ? undefined : (JSON.parse(ran) as OperationTransaction)
    return { reply, result, transactions, own }
  }

  /**
   * Without operations, `operations.length &&` yields 0, and spreading that adds no field: the
   * exchange then only polls.
   */
  tree(operations: NewOperation[], share = ""): object {
    return {
      most_recent_operation_transaction_id: this.bases.get(share) ?? "None",
      ...(operations.length && {
        operations: operations.map(([type, data, time = 60]) => ({
          type,
          data,
          client_timestamp: time,
          undo_data: { previous_last_modified: 0 },
        })),
      }),
      ...(share && { share_id: share }),
    }
  }

  async plant(text: string): Promise<void> {
    const { main } = await this.load()
    // Deletes the old top items and creates the new ones in one push, so the outline is replaced
    // in a single step.
    const old = main.rootProjectChildren.map((item): NewOperation => ["delete", { projectid: item.id }])
    await this.push([...old, ["bulk_create", { parentid: "None", starting_priority: 0, project_trees: trees(text) }]])
  }

  /** Listens for signals of these channels. */
  listen(channels: object[]): any[] {
    // The returned array goes on filling as signals arrive, and gets the word "closed" when the
    // service hangs up.
    const heard: any[] = []
    const protocol = this.linkToken && !this.cookie ? protocolOfToken(this.linkToken) : undefined
    const line = this.test.service.openSignals(
      { url: `/ws/signal/${this.client}/`, cookie: this.cookie, protocol },
      { send: text => heard.push(JSON.parse(text)), close: () => heard.push("closed") },
    )
    if (typeof line === "number") throw new Error(`Refused with ${line}`)
    line.send(JSON.stringify({ type: "do.subscribe", channels }))
    return heard
  }

  async #request(path: string, init: RequestInit): Promise<Response> {
    // Gives successive requests different times.
    this.test.now++
    const headers = new Headers({ "x-requested-with": "XMLHttpRequest", cookie: this.cookie })
    if (this.linkToken) headers.set(LINK_TOKEN_HEADER, this.linkToken)
    // Counted in bytes, not characters: "é" takes two.
    if (init.body) headers.set("content-length", String(Buffer.byteLength(String(init.body))))
    for (const [name, value] of Object.entries(init.headers ?? {})) headers.set(name, value as string)
    const response = await this.test.service.request(new Request(`http://localhost${path}`, { ...init, headers }))
    // Keeps just name and value: of "a=b; Path=/" remains "a=b".
    const cookie = response.headers.get("set-cookie")?.split(";")[0]
    if (cookie) this.cookie = cookie
    return response
  }
}

/** The id of an item that tests call by a short name. */
export function id(name: string): string {
  // The name's bytes in hex: "a" becomes 61, padded to 00000061. Names may have up to four bytes;
  // a longer one makes a longer id, which `nameOf` cuts off. "None" stays as it is, since it
  // stands for the top of the outline.
  const digits = Buffer.from(name).toString("hex").padStart(8, "0")
  return name === "None" ? name : `${digits}-0000-0000-0000-0000${digits}`
}

/**
 * Undoes `id`: 00000061 loses its leading pairs of zeros, and 61 is "a" again.
 */
const nameOf = (id: string) => Buffer.from(id.slice(0, 8).replace(/^(00)+/, ""), "hex").toString()

/** Records, as JSON text, from names: "a(b c) d" is a with the children b and c, then d. */
export function trees(text: string): string {
  const top: ItemRecord = { id: "", ch: [] }
  // The last entry is the item that takes the next name. In "a(b c) d" the bracket opens a, the
  // last child so far, b and c go into it, and its end returns to the top for d. An opening
  // bracket must therefore follow a name.
  const path = [top]
  for (const [token] of text.matchAll(/[()]|[^\s()]+/g)) {
    const parent = path.at(-1)!
    if (token === "(") path.push(parent.ch!.at(-1)!)
    else if (token === ")") path.pop()
    else parent.ch!.push({ id: id(token), nm: token, ch: [] })
  }
  return JSON.stringify(top.ch)
}

/** Writes records the way `trees` reads them. */
export function show(records: readonly ItemRecord[]): string {
  // Reads ids, not `nm`, so a renamed item still appears under its first name. An item without
  // children gets no brackets.
  return records.map(({ id, ch }) => nameOf(id) + (ch?.length ? `(${show(ch)})` : "")).join(" ")
}
