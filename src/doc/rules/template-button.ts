import { dropForbiddenCharacters, escapeMarkupText } from "../../org/text/plain-text"
import { textPieces } from "./read-elements"

/** The short id of the template that an item with this name makes copies of. */
export const templateNamedIn = (name = ""): string | undefined => /#use-template:(\w+)/.exec(name)?.[1]

/**
 * The name without what parts the letters that make it a button, such as an empty tag. That would go as soon as somebody
 * else edits the text or a copy of it, and he would have made the button.
 */
export function withWholeButtons(name: string): string {
  if (!name.includes("#")) return name
  const seen = dropForbiddenCharacters(name).replaceAll("\ufeff", "")
  const pieces = textPieces(seen)
  if (!pieces) return seen
  const buttonsIn = (text: string) => text.match(/#use-template:\w+/g)?.join()
  const text = pieces.join("")
  return buttonsIn(text) === buttonsIn(pieces.join("<")) ? seen : escapeMarkupText(text)
}
