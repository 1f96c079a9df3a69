import { ajax } from "../../org/envoy"
import type { ItemRecord, ProjectTreeInfo, SharedRecord } from "../model/item-record"

/** An item as it travels alone: with its parent and its place among the siblings. */
interface FlatRecord extends Omit<ItemRecord, "ch" | "shared"> {
  pr: number
  prnt?: string
}

interface TreeReply {
  items: FlatRecord[]
  most_recent_operation_transaction_id: string
  shared_projects: Record<string, SharedRecord>
}

const optionalFields = ["no", "ct", "metadata", "lm", "lmb", "as", "cp", "cb"] as const

/** Asks for one tree's items apart from the initialization data and puts them into its info. */
export async function fetchTree(info: ProjectTreeInfo, shareId?: string): Promise<void> {
  const query = shareId ? `?${new URLSearchParams({ share_id: shareId })}` : ""
  const reply = await ajax<TreeReply>(`/get_tree_data/${query}`)
  const start = performance.now()
  info.initialMostRecentOperationTransactionId = reply.most_recent_operation_transaction_id
  const top = nest(reply)
  info.rootProjectChildren = (shareId ? top[0]?.ch : top) ?? []
  console.log(`${shareId ?? "main"} tree parsing took ${Math.floor(performance.now() - start)} ms`)
}

function nest({ items, shared_projects }: TreeReply): ItemRecord[] {
  const records = new Map<string, ItemRecord & { ch: ItemRecord[] }>()
  // An item may come before its parent does.
  const recordOf = (id: string) => {
    let record = records.get(id)
    if (!record) records.set(id, (record = { id, ch: [] }))
    return record
  }
  const top: ItemRecord[] = []
  for (const item of items.toSorted((a, b) => a.pr - b.pr)) {
    const record = recordOf(item.id)
    record.nm = item.nm
    for (const field of optionalFields) {
      if (item[field] !== undefined && item[field] !== null && item[field] !== "") record[field] = item[field] as never
    }
    if (Object.hasOwn(shared_projects, item.id)) record.shared = shared_projects[item.id]
    const siblings = item.prnt === undefined || item.prnt === null ? top : recordOf(item.prnt).ch
    siblings.push(record)
  }
  return top
}
