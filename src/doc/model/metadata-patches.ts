import { patched } from "../rules/patched"
import { ItemMetadata } from "./item-metadata"
import type { MetadataPatch } from "./metadata-patch"

/** The metadata after a change that this or another device made. */
export function applyPatches(metadata: object, patches: MetadataPatch[]): ItemMetadata {
  return ItemMetadata.from(patched(metadata, patches))
}
