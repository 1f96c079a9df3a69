import { LONGEST_TEXT } from "../rules/longest-text"
import { isAtomic } from "./attribute-registry"
import { type ContentText, parseContentText } from "./content-text"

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
