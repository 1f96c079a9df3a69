import { mergeTexts } from "./merge-texts"

/** An item is deleted because its name now stands in front of the one below it. Both as the user saw them. */
export interface JoinedText {
  name: string
  below: string
  /** The one below. Pages of former versions don't name it, and join only neighbours. */
  projectid?: string
}

/** In a shared list, whoever joins two items also leaves marks on them before the first one is deleted. */
export const mostBetween = 5

/** The joined text with what others have changed in the first part, which reads `current` by now. */
export function withNewsOfJoined(text: string, { name, below }: JoinedText, current: string): string {
  // Somebody who joins them again after an undo has the news in the text already.
  if (current === name || (current.startsWith(name) && text.startsWith(current))) return text
  return text.startsWith(name) ? current + text.slice(name.length) : mergeTexts(name + below, current + below, text)
}
