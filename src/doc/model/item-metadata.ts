import { enablePatches, Immer, immerable } from "immer"
import { reportWarn } from "../../org/errors/report"
import type { Metadata, MetadataObject, MirrorMetadata } from "../classes/item"
import type { MetadataPatch } from "./metadata-patch"

enablePatches()

// Freezing would reach the live metadata through the values that a recipe only read.
const immer = new Immer({ autoFreeze: false })

/**
 * The named values that features attach to an item, as its own fields.
 *
 * A live item's metadata never changes: a recipe becomes patches, the patches travel in an edit, and applying them
 * gives the item a new object.
 */
export class ItemMetadata implements MetadataObject {
  static readonly [immerable] = true

  // `declare`: a field that exists without a value would turn the patch "add" into "replace".
  declare mirror?: MirrorMetadata
  declare backlink?: Record<string, unknown>
  declare s3File?: Record<string, unknown>;
  [key: string]: any

  /** For the many items without metadata: one object serves them all. */
  static from(data?: object | null): ItemMetadata {
    if (data) for (const _key in data) return new ItemMetadata(data)
    return none
  }

  constructor(data?: object | null) {
    Object.assign(this, data)
    if (this.backlink) this.backlink = { ...this.backlink }
    if (this.s3File) this.s3File = { ...this.s3File }
    if (!this.mirror) return
    const { virtualRootIds } = this
    this.setMirrorMetadata(this.mirror)
    // An older program may have written mirrors here that the newer record doesn't name.
    if (virtualRootIds) this.virtualRootIds = { ...this.virtualRootIds, ...virtualRootIds }
  }

  /** The mirror fields, completed from the keys at the top where older records keep them. */
  get mirrorMetadata(): MirrorMetadata {
    const { mirror, originalId, isVirtualRoot, isVirtualSubRoot, virtualRootIds } = this
    const fields: MirrorMetadata = { ...mirror }
    if (fields.originalId === undefined && originalId !== undefined) fields.originalId = originalId
    if (fields.isMirrorRoot === undefined && isVirtualRoot !== undefined) fields.isMirrorRoot = isVirtualRoot
    if (fields.isMirrorSubRoot === undefined && isVirtualSubRoot !== undefined) {
      fields.isMirrorSubRoot = isVirtualSubRoot
    }
    if (fields.mirrorRootIds || virtualRootIds) fields.mirrorRootIds = { ...fields.mirrorRootIds, ...virtualRootIds }
    return fields
  }

  set mirrorMetadata(value: MirrorMetadata | undefined) {
    this.setMirrorMetadata(value)
  }

  setMirrorMetadata(value: MirrorMetadata | undefined): void {
    if (value) this.mirror = value
    else delete this.mirror
    this.setDeprecatedMetadataFieldIfNeeded("originalId")
    this.setDeprecatedMetadataFieldIfNeeded("isMirrorRoot", "isVirtualRoot")
    this.setDeprecatedMetadataFieldIfNeeded("isMirrorSubRoot", "isVirtualSubRoot")
    this.setDeprecatedMetadataFieldIfNeeded("mirrorRootIds", "virtualRootIds")
  }

  setDeprecatedMetadataFieldIfNeeded(field: string, deprecatedField = field): void {
    if (!this.mirror) return
    const value = this.mirror[field]
    if (value === undefined) delete this[deprecatedField]
    else this[deprecatedField] = value
  }

  /** Hands the changes that a recipe would make to the listener. The metadata itself stays as it is. */
  produceMetaData(
    recipe: (draft: Metadata) => unknown,
    onPatches: (patches: MetadataPatch[], inversePatches: MetadataPatch[]) => void,
  ): void {
    const [, patches, inversePatches] = immer.produceWithPatches(this as ItemMetadata, draft => {
      // Without a result: `draft => (draft.pinned = true)` would count as replacing the metadata by `true`.
      recipe(draft as Metadata)
    })
    if (patches.some(patch => Array.isArray(patch.value))) reportWarn("Cannot save array as metadata value")
    else onPatches(patches as MetadataPatch[], inversePatches as MetadataPatch[])
  }

  toJSON(): Record<string, unknown> {
    const fields: Record<string, unknown> = { ...this }
    if (this.mirror && !Object.keys(this.mirror).length) delete fields.mirror
    return fields
  }
}

const none = Object.freeze(new ItemMetadata())
