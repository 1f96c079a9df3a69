/**
 * Accepts one address, spaces around it aside: a dotted or quoted name, then a domain or bracketed
 * numbers.
 */
const word = String.raw`[^<>()[\]\\.,;:\s@"]+`
const pattern = new RegExp(
  String.raw`^(${word}(\.${word})*|".+")@(\[\d{1,3}\.\d{1,3}\.\d{1,3}\.\d{1,3}\]|([a-zA-Z\d-]+\.)+[a-zA-Z]{2,})$`,
)

export function isValidEmail(text: string): boolean {
  return pattern.test(text.trim())
}
