import { mergeTexts } from "./merge-texts"
import { placeBehind } from "./placed"
import { type SeenText, textBefore } from "./seen-texts"

/** A new item takes the first part of the name of the one below it. */
export interface SplitText {
  projectid: string
  /** The whole name, told by the first part. */
  seen: SeenText
}

/**
 * The name of the new item, where others may have split the same name meanwhile: what they took out of it stands in the
 * items `above`, and doesn't come twice.
 */
export function firstPart(text: string, { seen }: SplitText, current: string, above: () => string): string {
  const whole = textBefore(text, seen)
  if (whole === current) return text
  const rest = mergeTexts(whole, current, seen.text)
  const left = current.endsWith(rest) ? current.slice(0, current.length - rest.length) : mergeTexts(rest, "", current)
  // The service may never have had the whole name. Then no word may go that stands nowhere else.
  const staying = new Set(wordsAndTags(`${left} ${above()}`))
  return left.trim() !== text.trim() && wordsAndTags(text).every(each => staying.has(each)) ? left : text
}

const wordsAndTags = (markup: string): string[] => markup.match(/<[^<>]*>|[^\s<]+/g) ?? []

/** Where new items go: behind the sibling that they were put below, but the first part of a name right above the rest. */
export function placeOfNew<T>(
  { after, split, starting_priority }: { after?: string; split?: SplitText; starting_priority: number },
  siblings: readonly T[],
  idOf: (sibling: T) => string,
): number {
  const rest = split ? siblings.findIndex(sibling => idOf(sibling) === split.projectid) : -1
  return rest >= 0 ? rest : placeBehind(after, starting_priority, siblings, idOf)
}
