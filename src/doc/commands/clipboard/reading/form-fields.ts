import { appendAll } from "../../../../org/platform/append-all"
import { endOfWords } from "./plain-text-cursor"

const fieldsWithText =
  "input:not([type=hidden], [type=checkbox], [type=radio], [type=image], [type=file], [type=password], [type=range], " +
  "[type=color]), textarea, select"
/** Stands for a field. No text may hold it. */
const FIELD = "\ufdd0"

/**
 * Puts the text of form fields into their place. Browsers copy what was typed into them as plain text only, where it
 * stands between the words around the field.
 */
export function writeOutFields(body: HTMLElement, plainText: string): void {
  const fields = [...body.querySelectorAll<HTMLInputElement | HTMLSelectElement>(fieldsWithText)]
  if (!fields.length) return
  for (const unseen of body.querySelectorAll("script, style, title")) unseen.remove()
  const places = fields.map(field => {
    const place = document.createTextNode(FIELD)
    field.replaceWith(place)
    return place
  })
  const typed = findTyped((body.textContent ?? "").split(FIELD), plainText)
  for (const [index, place] of places.entries()) place.replaceWith(asLines(typed[index] ?? writtenIn(fields[index]!)))
}

/** What the page came with. */
const writtenIn = (field: HTMLInputElement | HTMLSelectElement) =>
  field instanceof HTMLSelectElement ? (field.selectedOptions[0]?.text ?? "") : field.value

/** The texts between those around the fields, up to the first that isn't found. */
function findTyped([first = "", ...others]: string[], plainText: string): string[] {
  // The last one has to end where the page does.
  const text = `${plainText}\n${FIELD}`
  const typed: string[] = []
  let start = endOfWords(text, 0, first)
  for (const [index, other] of others.entries()) {
    if (start === undefined) break
    const next = index < others.length - 1 ? other : other + FIELD
    // Comparing a long text at each line would take for ever in one that repeats itself.
    const beginning = next.replace(/\s+/g, "").slice(0, 100)
    // A field ends its line, so a word that was typed into it isn't taken for the one behind it.
    let end = start
    while (endOfWords(text, end, beginning) === undefined) {
      end = text.indexOf("\n", end) + 1
      if (!end) return typed
    }
    typed.push(text.slice(start, end).trim())
    start = endOfWords(text, end, next)
  }
  return typed
}

/** With blanks around, as the frame of the field sets it off. */
function asLines(text: string): DocumentFragment {
  const lines = text.split("\n").flatMap(line => [document.createElement("br"), document.createTextNode(` ${line} `)])
  return appendAll(document.createDocumentFragment(), lines.slice(1))
}
