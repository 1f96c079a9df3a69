import type { ItemRecord } from "../src/doc/model/item-record"
import { expansionOf } from "./outline"

export const account = { email: "bench@example.org", password: "correct horse battery" }

/** Makes the account and pushes an outline into it, all of it open. */
export async function fillAccount(address: string, outline: ItemRecord[]): Promise<void> {
  let cookie = ""
  const request = async (path: string, form?: Record<string, string>) => {
    const response = await fetch(address + path, {
      method: form ? "POST" : "GET",
      ...(form && { body: new URLSearchParams(form) }),
      headers: { cookie, origin: address, "x-requested-with": "XMLHttpRequest" },
    })
    cookie = response.headers.get("set-cookie")?.split(";")[0] ?? cookie
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`)
    return response
  }
  await request("/api/auth", { email: account.email, allowSignup: "true" })
  await request("/api/auth", { ...account, code: "" })
  const client = (await request("/get_initialization_data")).headers.get("plclientid")!
  let base = "None"
  for (const [number, data] of parts(outline).entries()) {
    const reply = await request("/push_and_poll", {
      client_id: client,
      client_version: "21",
      push_poll_id: String(number).padStart(8, "0"),
      push_poll_data: JSON.stringify([
        {
          most_recent_operation_transaction_id: base,
          operations: [{ type: "bulk_create", data, client_timestamp: 60, undo_data: {} }],
          ...(number === 0 && { project_expansions_delta: expansionOf(outline) }),
        },
      ]),
    })
    base = ((await reply.json()) as any).results[0].new_most_recent_operation_transaction_id
  }
}

/** Two levels one by one and all below them as a whole, so that no request grows too large. */
function parts(outline: ItemRecord[]) {
  return outline.flatMap((item, index) => [
    { parentid: "None", starting_priority: index, project_trees: JSON.stringify([{ ...item, ch: [] }]) },
    ...(item.ch ?? []).map((child, place) => ({
      parentid: item.id,
      starting_priority: place,
      project_trees: JSON.stringify([child]),
    })),
  ])
}
