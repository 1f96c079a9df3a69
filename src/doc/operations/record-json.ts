import type { ItemRecord } from "../model/item-record"

/** Item records as JSON. `JSON.stringify` itself gives up on outlines that are some thousand levels deep. */
export function stringifyRecords(records: readonly ItemRecord[]): string {
  let json = "["
  const path = [{ records, place: 0 }]
  for (let step = path.at(-1); step; step = path.at(-1)) {
    const record = step.records[step.place]
    if (!record) {
      path.pop()
      json += path.length ? "]}" : "]"
      continue
    }
    if (step.place > 0) json += ","
    step.place += 1
    const { ch, ...own } = record
    const text = JSON.stringify(own)
    if (ch?.length) {
      json += `${text.slice(0, -1)},"ch":[`
      path.push({ records: ch, place: 0 })
    } else json += text
  }
  return json
}
