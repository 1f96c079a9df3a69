import type { NewItem } from "../../classes/item"
import { isPastedItem, type PasteEntries } from "./pasted-item"

/** What the outline is to create for pasted lines. A loop: a paste may be thousands of levels deep. */
export function pastedItemsToRecords(entries: PasteEntries): NewItem[] {
  const top: NewItem[] = []
  const waiting = [{ entries, records: top }]
  for (const { entries, records } of waiting) {
    for (const entry of entries) {
      if (isPastedItem(entry)) {
        const { name, note, isComplete, isExact } = entry
        records.push({ nm: isExact ? name : name.trim(), ...(note && { no: note }), ...(isComplete && { cp: 1 }) })
        continue
      }
      if (!entry.length) continue
      if (!records.length) records.push({ nm: "" })
      const parent = records.at(-1)!
      parent.ch ??= []
      waiting.push({ entries: entry, records: parent.ch })
    }
  }
  return top
}
