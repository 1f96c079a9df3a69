import { plainText } from "../../org/text/plain-text"
import type { MetadataPatch } from "../model/metadata-patch"
import { templateNamedIn } from "./template-button"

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
