import type { MetadataPatch } from "../model/metadata-patch"

/** The short id of the template that an item with this name makes copies of. */
export const templateNamedIn = (name = ""): string | undefined => /#use-template:(\w+)/.exec(name)?.[1]

/**
 * Whoever names the template in a button, or the original in a mirror, has made it: page and service note him as the
 * item's creator.
 */
export const makesAnew = ({ name, metadataPatches }: NamingEdit, former?: string): boolean =>
  (!!name?.includes("#use-template:") && templateNamedIn(name) !== templateNamedIn(former)) ||
  makesMirror(metadataPatches)

export const makesMirror = (patches: NamingEdit["metadataPatches"]): boolean =>
  !!patches?.length && JSON.stringify(patches).includes('"originalId"')

interface NamingEdit {
  name?: string
  metadataPatches?: MetadataPatch[]
}
