import { common } from "./compare-texts"
import { mergeTexts } from "./merge-texts"

/**
 * The text that a writer had before him, told by the one that he made of it: how much both begin and end with, and what
 * stood in between.
 */
export interface SeenText {
  start: number
  end: number
  text: string
}

/** An edit that brings it is a change of what its writer saw. Without it the new text stands for itself. */
export interface EditedTexts {
  name?: string
  description?: string
  seen?: { name?: SeenText | undefined; description?: SeenText | undefined }
}

/** Nothing where it would make a long text too large to be sent. */
export function describeSeen(seen: string, text: string): SeenText | undefined {
  const { start, end } = common(seen, text)
  const between = seen.slice(start, seen.length - end)
  const isSmall = between.length <= 1000 || between.length + text.length <= Math.max(100_000, seen.length)
  return isSmall ? { start, end, text: between } : undefined
}

/** What the writer of the text had before him. */
export const textBefore = (text: string, seen: SeenText): string =>
  text.slice(0, seen.start) + seen.text + text.slice(text.length - seen.end)

/** The edit as it turns out on the texts that stand there now. */
export function settledEdit<E extends EditedTexts>(edit: E, current: { name: string; description: string }): E {
  if (!edit.seen) return edit
  const { seen, ...settled } = edit
  for (const field of ["name", "description"] as const) {
    const text = settled[field]
    const before = seen[field]
    if (text == null || !before) continue
    settled[field] = mergeTexts(textBefore(text, before), current[field], text)
  }
  return settled as E
}
