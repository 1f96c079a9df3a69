import { plainText } from "../../org/text/plain-text"
import type { UserId } from "../model/item-record"
import type { MetadataPatch } from "../model/metadata-patch"
import { templateNamedIn } from "./template-button"

/**
 * Whoever names the template in a button, or the original in a mirror, has made it: page and service note him as the
 * item's creator. An id that stood in the name before isn't his, in whatever form somebody has left it for him to mend,
 * nor is the button that he makes of it the former creator's: it is nobody's. Undefined if the creator stays.
 */
export function newMaker(edit: NamingEdit, item: { nm?: string; cb?: UserId }, editor: UserId): UserId | undefined {
  const former = item.nm ?? ""
  const template = templateNamedIn(edit.name)
  if (makesMirror(edit.metadataPatches)) return editor
  if (template === undefined || template === templateNamedIn(former)) return undefined
  const isThere = (text: string) => digitsIn(text).includes(digitsIn(template))
  if (!isThere(former) && !isThere(plainText(former))) return editor
  return item.cb === editor ? undefined : nobody
}

const nobody: UserId = -1
const digitsIn = (text: string) => text.toLowerCase().replace(/[^\da-f]/g, "")

export const makesMirror = (patches: NamingEdit["metadataPatches"]): boolean =>
  !!patches?.length && /"(originalId|backlink)"/.test(JSON.stringify(patches))

interface NamingEdit {
  name?: string
  metadataPatches?: MetadataPatch[]
}
