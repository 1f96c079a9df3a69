/** Nothing below U+00C0 has a diacritic. Search folds every name, and most hold nothing else. */
const mayHaveDiacritics = /[\u00c0-\uffff]/

/** "Café" → "Cafe". The text gets shorter where an accent was a character of its own. */
export function foldDiacritics(text: string): string {
  if (!mayHaveDiacritics.test(text)) return text
  return text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .normalize("NFC")
}
