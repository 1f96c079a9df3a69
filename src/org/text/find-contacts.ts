import type { FoundText } from "./found-text"

const localCharacter = /[A-Za-z0-9._%+-]/
const domain = /[A-Za-z0-9][A-Za-z0-9.-]*\.[A-Za-z]+/y

export function findEmails(text: string): FoundText<string>[] {
  const found: FoundText<string>[] = []
  let from = 0
  for (let at = text.indexOf("@"); at >= 0; at = text.indexOf("@", at + 1)) {
    let start = at
    while (start > from && localCharacter.test(text[start - 1]!)) start--
    domain.lastIndex = at + 1
    if (start === at || !domain.test(text)) continue
    const end = domain.lastIndex
    found.push({ start, end, data: text.slice(start, end) })
    from = end
    at = end - 1
  }
  return found
}

const boundary = String.raw`[\s(),.!?';:/[\]]`
const number = new RegExp(
  String.raw`(?<=^|${boundary})(?:\+?1[-.])?(?:[2-9]\d\d|\([2-9]\d\d\))[-.][2-9]\d\d[-.]\d{4}(?=$|${boundary})`,
  "g",
)

/** North American numbers whose parts stand between hyphens or full stops. */
export function findPhoneNumbers(text: string): FoundText<string>[] {
  // Most texts hold none, and every row is searched when it is drawn.
  if (!/[-.]\d{4}/.test(text)) return []
  return Array.from(text.matchAll(number), ({ index, 0: data }) => ({ start: index, end: index + data.length, data }))
}
