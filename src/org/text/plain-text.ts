/** The named character references of stored markup. All others are text. */
export const entities: Readonly<Record<string, string>> = Object.assign(Object.create(null), {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
})

/**
 * The text of a stored name or note, without reading its formats. Search and tag counts ask it of every item, and most
 * names hold no markup.
 */
export function plainText(markup: string): string {
  const text = markup.includes("<") ? markup.replace(/<\/?[A-Za-z][^<>]*>/g, "") : markup
  return text.includes("&") ? text.replace(/&([a-z]+);/g, (whole, name: string) => entities[name] ?? whole) : text
}

/** Text as it stands in a name's or note's markup. */
export function escapeMarkupText(text: string): string {
  return /[&<>]/.test(text) ? text.replaceAll("&", "&amp;").replaceAll(">", "&gt;").replaceAll("<", "&lt;") : text
}
