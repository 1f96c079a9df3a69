/** Nothing below U+00C0 has a diacritic. Search folds every name, and most hold nothing else. */
const mayHaveDiacritics = /[\u00c0-\uffff]/

/**
 * "Café" → "Cafe", and the quotes that phones and Macs write → those of the keys. The text gets shorter where an accent
 * was a character of its own.
 */
export function foldDiacritics(text: string): string {
  if (!mayHaveDiacritics.test(text)) return text
  return text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .normalize("NFC")
    .replace(/[‘’]/g, "'")
    .replace(/[“”„]/g, '"')
}

/** The letters of a text, each with its accents. Firefox 115 can't tell what else belongs together, as parts of an emoji. */
export const lettersOf = (text: string): string[] =>
  "Segmenter" in Intl
    ? Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment)
    : (text.match(/\P{M}\p{M}*|\p{M}+/gu) ?? [])
