import { isPastedItem, type PasteEntries } from "../doc/commands/clipboard/pasted-item"

/** Writes pasted lines for tests: "a(b, c), d" is a with b and c below it, then d. */
export function showEntries(entries: PasteEntries): string {
  let text = ""
  for (const entry of entries) {
    if (!isPastedItem(entry)) text += `(${showEntries(entry)})`
    else text += `${text && ", "}${entry.isComplete ? "✓" : ""}${entry.name}${entry.note ? ` "${entry.note}"` : ""}`
  }
  return text
}
