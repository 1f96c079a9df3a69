import { ioc } from "../../metal/registries"
import type { Item } from "../classes/item"
import { LONGEST_TEXT } from "../rules/longest-text"
import { isAtomic } from "../text/attribute-registry"
import { type ContentText, parseContentText } from "../text/content-text"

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

/** Divides a text that is too long to be stored. */
export function partsToStore(markup: string): string[] {
  if (markup.length <= LONGEST_TEXT) return [markup]
  const text = parseContentText(markup)
  let end = text.getPlainText().length
  let first = text
  for (let size = markup.length; end && size > LONGEST_TEXT; size = first.getText().length) {
    // A twentieth stays free: what is typed next would else be divided off word by word.
    end = placeToDivide(text, Math.floor((0.95 * end * LONGEST_TEXT) / size))
    first = text.substring(0, end)
  }
  // An endless address, say, whose text is short.
  if (!end) return [markup]
  return [first.getText(), ...partsToStore(text.substring(end).getText())]
}

/** The last place before `most` that lies in no word, date or link, unless that is far away. */
function placeToDivide(text: ContentText, most: number): number {
  const nearby = text.getPlainText().slice(Math.max(0, most - 1000), most)
  const gap = /\s\S*$/.exec(nearby)
  // Where there are no blanks, at least no character is cut in two.
  const end = gap ? most - gap[0].length + 1 : most - Number(/[\ud800-\udbff]$/.test(nearby))
  const spans = text.string.getAttributeSpans()
  const object = spans.find(span => isAtomic(span.attribute) && span.start < end && end < span.end)
  return object?.start || end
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
