import type { FoundText } from "./found-text"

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
