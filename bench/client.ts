/*
 * Speaks to the service over HTTP as one logged-in page. `start` is the only way to get a client:
 * it collects the cookie, the client id, the user id and the newest transaction id, which later
 * requests send back. A push names the newest transaction it knows and then keeps the one from the
 * answer, so pushes of one client have to be awaited in turn.
 */
import { generateRandomId } from "../src/org/util/random-id"

export const account = { email: "bench@example.org", password: "correct horse battery" }

export interface PushedOperation {
  type: string
  data: object
  client_timestamp: number
  undo_data: object
}

/** A page of the account, as far as the service sees it. */
export class Client {
  private cookie = ""
  private id = ""
  private user = ""
  private newest = ""

  private constructor(private readonly address: string) {}

  /** Logs in to the account, or makes it. */
  static async start(address: string): Promise<Client> {
    const client = new Client(address)
    await client.request("/api/auth", { email: account.email, allowSignup: "true" })
    await client.request("/api/auth", { ...account, code: "" })
    // Needs the cookie from the log-in above. The ids that `push` and `upload` send come from this
    // answer.
    const response = await client.request("/get_initialization_data?no_root_children=1")
    client.id = response.headers.get("plclientid")!
    const { projectTreeData, user } = (await response.json()) as any
    client.user = String(user.id)
    client.newest = projectTreeData.mainProjectTreeInfo.initialMostRecentOperationTransactionId
    return client
  }

  async get(path: string): Promise<string> {
    return (await this.request(path)).text()
  }

  /** Sends a file to the server at `through`, and answers its folder. */
  async upload(through: string, file: Blob): Promise<string> {
    const about = { owner_id: this.user, file_size: String(file.size), file_type: file.type, file_name: "bench" }
    const { url, fields, object_folder } = (await (
      await this.request("/files/get-presigned-post-url/", about)
    ).json()) as any
    const body = new FormData()
    // `file` is spread in last, because a presigned S3 form ignores fields that follow the file.
    for (const [name, value] of Object.entries({ ...fields, file })) body.append(name, value as string | Blob)
    // The url from the service is a path, so `through` decides which server receives the bytes.
    // `fetch` sets the multipart boundary itself.
    const response = await fetch(through + url, { method: "POST", body })
    if (!response.ok) throw new Error(`The upload was refused with ${response.status}`)
    return object_folder
  }

  /** Fails when the service didn't take the operations as they are. */
  async push(operations: PushedOperation[], project_expansions_delta?: Record<string, true>): Promise<void> {
    const tree = { most_recent_operation_transaction_id: this.newest, operations, project_expansions_delta }
    const response = await this.request("/push_and_poll", {
      client_id: this.id,
      client_version: "21",
      push_poll_id: generateRandomId(8),
      push_poll_data: JSON.stringify([tree]),
    })
    const { results } = (await response.json()) as any
    const [result] = results ?? []
    // Without any results, `result` is undefined and the first test already throws. A wish for a
    // fresh tree counts as a refusal too.
    if (!result?.server_run_operation_transaction_json || result.need_refreshed_project_tree) {
      throw new Error(`The push was refused: ${JSON.stringify(result)}`)
    }
    // Only after a push that was taken: a refused one leaves the former id in place.
    this.newest = result.new_most_recent_operation_transaction_id
  }

  private async request(path: string, form?: Record<string, string>): Promise<Response> {
    const response = await fetch(this.address + path, {
      method: form ? "POST" : "GET",
      ...(form && { body: new URLSearchParams(form) }),
      headers: { cookie: this.cookie, origin: this.address, "x-requested-with": "XMLHttpRequest" },
    })
    // Keeps just the `name=value` part before the first semicolon. An answer that sets no cookie
    // leaves the present one.
    this.cookie = response.headers.get("set-cookie")?.split(";")[0] ?? this.cookie
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`)
    return response
  }
}

/**
 * Builds an operation for `push` that renames one item and leaves its metadata alone.
 */
export const edit = (projectid: string, name: string): PushedOperation => ({
  type: "edit",
  data: { projectid, metadataPatches: [], metadataInversePatches: [], name },
  client_timestamp: 60,
  // With a former name that never stood there, each edit would replace words that its writer hasn't seen.
  undo_data: { previous_last_modified: 60 },
})
