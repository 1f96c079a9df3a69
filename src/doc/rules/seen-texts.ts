import { common } from "./compare-texts"
import { merge } from "./merge-texts"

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
  /** The texts in which it replaces words of others that its writer hasn't seen. */
  unseen?: { name?: true; description?: true }
}

export const textFields = ["name", "description"] as const
export type TextField = (typeof textFields)[number]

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

/**
 * The edit as it turns out on the texts that stand there now. `noteLoss` hears of each that loses words which its writer
 * hasn't seen.
 */
export function settledEdit<E extends EditedTexts>(
  edit: E,
  current: Record<TextField, string>,
  noteLoss: (field: TextField) => void = () => {},
): E {
  const { seen, unseen, ...settled } = edit
  for (const field of textFields) {
    const text = settled[field]
    if (text == null) continue
    const before = seen?.[field]
    const merged = before && merge(textBefore(text, before), current[field], text)
    if (merged) settled[field] = merged.text
    if (merged?.losesWords || unseen?.[field]) noteLoss(field)
  }
  return settled as E
}
