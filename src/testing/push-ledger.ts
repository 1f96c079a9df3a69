import type { OperationTransaction } from "../doc/operations/types"
import type { PushPollData, PushPollResponse } from "../doc/sync/exchange/types"

/** Watches one device's exchanges for operations that the service runs a second time. */
export class PushLedger {
  readonly repeated: string[] = []
  /** The transaction that each push, and each operation that can come only once, became. */
  private readonly runs = new Map<string, number>()

  /** The service has lost what it had run. */
  forget(): void {
    this.runs.clear()
  }

  note(form: URLSearchParams, { results = [] }: PushPollResponse): void {
    const trees: PushPollData[] = JSON.parse(form.get("push_poll_data")!)
    for (const [place, { server_run_operation_transaction_json: ran, share_id }] of results.entries()) {
      if (!ran) continue
      const { id, ops }: OperationTransaction = JSON.parse(ran)
      // Refused as a whole, it may be refused again.
      if (ops.every(({ server_data }) => server_data?.was_noop)) continue
      // Sent anew under another id, a push is still known by the items that it makes.
      const creations = (trees[place]!.operations ?? []).filter(
        ({ type }) => type === "create" || type === "bulk_create",
      )
      for (const key of [
        `${form.get("push_poll_id")}/${share_id}`,
        ...creations.map(each => JSON.stringify(each.data)),
      ]) {
        if ((this.runs.get(key) ?? id) !== id) this.repeated.push(key)
        this.runs.set(key, id)
      }
    }
  }
}
