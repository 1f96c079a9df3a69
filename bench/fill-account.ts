import type { ItemRecord } from "../src/doc/model/item-record"
import { Client } from "./client"
import { expansionOf } from "./outline"

/** Makes the account and pushes an outline into it, all of it open. */
export async function fillAccount(address: string, outline: ItemRecord[]): Promise<void> {
  const client = await Client.start(address)
  for (const [place, data] of parts(outline).entries()) {
    const operation = { type: "bulk_create", data, client_timestamp: 60, undo_data: {} }
    await client.push([operation], place === 0 ? expansionOf(outline) : undefined)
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
