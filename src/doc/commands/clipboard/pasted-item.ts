/** One pasted line. */
export interface PastedItem {
  /** Markup, as all names and notes. */
  name: string
  note?: string
  isComplete?: boolean
  /** Its text was written as an item, so white space around it belongs to it. */
  isExact?: boolean
}

/** Lines, and lists of what stands below the line before them. */
export type PasteEntries = (PastedItem | PasteEntries)[]

export const isPastedItem = (entry: PastedItem | PasteEntries): entry is PastedItem => !Array.isArray(entry)

/** All lines in reading order. A loop: a paste may be deeper than the stack. */
export function allPastedItems(entries: PasteEntries): PastedItem[] {
  const items: PastedItem[] = []
  const waiting = entries.toReversed()
  for (let entry = waiting.pop(); entry; entry = waiting.pop()) {
    if (isPastedItem(entry)) items.push(entry)
    else for (let index = entry.length - 1; index >= 0; index--) waiting.push(entry[index]!)
  }
  return items
}
