import { ioc } from "../../../metal/registries"
import { LONGEST_TEXT } from "../../rules/longest-text"
import type { Item } from "../item"

const MAX_DUPLICATE_ITEMS = 2000
export const MAX_PASTE_ITEMS = 10_000

export function canDuplicateSubtrees(items: Item[]): boolean {
  // A mirror is copied with all that its original holds, though it makes its own children only once it is opened.
  const originals = items.map(item => item.toDestination())
  return isWithin(MAX_DUPLICATE_ITEMS, originals, limit => `Duplicating subtrees containing more than ${limit} items`)
}

export function canPasteItems(items: Item[]): boolean {
  return isWithin(MAX_PASTE_ITEMS, items, limit => `Pasting more than ${limit} items at a time`)
}

export function canDetachMirrorSubtrees(items: Item[]): boolean {
  return isWithin(MAX_DUPLICATE_ITEMS, items, limit => `Detaching mirror subtrees containing more than ${limit} items`)
}

/** The service would refuse a longer name or note, and with it all that was pasted. */
export function canStoreTexts(texts: string[]): boolean {
  if (texts.every(({ length }) => length <= LONGEST_TEXT)) return true
  ioc.maybe("dialogs")?.showAlert("A name or a note holds up to a million characters. Nothing was pasted.", "Error")
  return false
}

function isWithin(limit: number, items: Item[], describe: (limit: number) => string): boolean {
  let total = 0
  for (const item of items) {
    // A deleted item counts as one, so that cut items can be pasted back whatever they hold.
    total += 1 + item.projectReference.getNumDescendants(limit - total)
    if (total > limit) {
      ioc.maybe("dialogs")?.showAlert(`${describe(limit)} is not supported.`, "Error")
      return false
    }
  }
  return true
}
