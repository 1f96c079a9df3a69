/** The named character references of stored markup. All others are text. */
const entities: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
})

/** Whether the markup of a name or note is its text as well. */
export const isPlainMarkup = (markup: string): boolean => !markup.includes("<") && !markup.includes("&")

/**
 * The text of a stored name or note, without reading its formats. Search and tag counts ask it of every item, and most
 * names hold no markup.
 */
export function plainText(markup: string): string {
  const text = markup.includes("<") ? markup.replace(/<\/?[A-Za-z][^<>]*>/g, "") : markup
  return text.includes("&") ? text.replace(/&([a-z]+);/g, (whole, name: string) => entities[name] ?? whole) : text
}

/** Stored text between tags as it is read. Nothing for a named entity that markup doesn't define. */
export function decodeEntities(text: string): string | undefined {
  if (!text.includes("&")) return text
  let isKnown = true
  const decoded = text.replace(/&([a-z]+);/g, (_, name: string) => {
    isKnown &&= entities[name] !== undefined
    return entities[name] ?? ""
  })
  return isKnown ? decoded : undefined
}

/** Text as it stands in a name's or note's markup. */
export function escapeMarkupText(text: string): string {
  return /[&<>]/.test(text) ? text.replaceAll("&", "&amp;").replaceAll(">", "&gt;").replaceAll("<", "&lt;") : text
}

/** An attribute's value in a name's or note's markup. */
export const escapeMarkupAttribute = (value: string): string => escapeMarkupText(value).replaceAll('"', "&quot;")

const mark = String.raw`[\p{M}\p{DI}\p{EMod}]`
const allMarks = new RegExp(mark, "gu")
// The search begins only where no mark stands before, else each place in a shorter run would be a search of its own.
const countlessMarks = new RegExp(`${mark}(?<!${mark}{2})${mark}{999,}`, "gu")

/** A letter loses its accents, unseen ones included, if it has a thousand or more: browsers may take minutes to draw it. */
export function dropCountlessMarks(text: string): string {
  return text.length < 1000 ? text : text.replace(countlessMarks, "")
}

/** Fewer can't be too many for one letter, whatever tags stand between them. */
export function hasManyMarks(text: string): boolean {
  let count = 0
  for (const _ of text.matchAll(allMarks)) if (++count === 1000) return true
  return false
}

export const hasCountlessMarks = (text: string): boolean => dropCountlessMarks(text) !== text

/** Control characters and halves of emoji: with one of them inside, a formatted name could not be read again. */
const forbidden = /(?![\t\n\r\x7f-\x9f])\p{Control}|[\ufffe\uffff]|\p{Surrogate}/u
const allForbidden = new RegExp(forbidden.source, "gu")

/** Also drops what the service would refuse, and with it all that was pasted in one go. */
export function dropForbiddenCharacters(text: string): string {
  return dropCountlessMarks(forbidden.test(text) ? text.replace(allForbidden, "") : text)
}
