import { dropForbiddenCharacters, escapeMarkupText, plainText } from "../../org/text/plain-text"
import type { MetadataPatch } from "../model/metadata-patch"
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

/**
 * Whoever names the template in a button, or the original in a mirror, has made it: page and service note him as the
 * item's creator. An id that stood in the name before isn't his, in whatever form somebody has left it for him to mend.
 */
export function makesAnew({ name, metadataPatches }: NamingEdit, former = ""): boolean {
  const template = templateNamedIn(name)
  const isThere = (text: string) => digitsIn(text).includes(digitsIn(template!))
  return (template !== undefined && !isThere(former) && !isThere(plainText(former))) || makesMirror(metadataPatches)
}

const digitsIn = (text: string) => text.toLowerCase().replace(/[^\da-f]/g, "")

export const makesMirror = (patches: NamingEdit["metadataPatches"]): boolean =>
  !!patches?.length && /"(originalId|backlink)"/.test(JSON.stringify(patches))

interface NamingEdit {
  name?: string
  metadataPatches?: MetadataPatch[]
}
