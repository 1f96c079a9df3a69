import { current, enablePatches, Immer, immerable, isDraft } from "immer"
import { reportWarn } from "../../org/errors/report"
import type { Metadata, MirrorMetadata } from "../classes/item"
import type { MetadataPatch } from "./metadata-patch"

enablePatches()

// Immer would also freeze the values that a recipe has only read, which the live metadata still holds.
const immer = new Immer({ autoFreeze: false })

/**
 * The named values that features attach to an item, as its own fields.
 *
 * A live item's metadata never changes: a recipe becomes patches, the patches travel in an edit, and applying them
 * gives the item a new object.
 */
export class ItemMetadata {
  static readonly [immerable] = true

  // `declare`: a field that exists without a value would turn the patch "add" into "replace".
  declare mirror?: MirrorMetadata
  declare backlink?: Metadata["backlink"]
  declare s3File?: Record<string, unknown>;
  [key: string]: any

  /** For the many items without metadata: one object serves them all. */
  static from(data?: object | null): ItemMetadata {
    if (data) for (const _key in data) return new ItemMetadata(data)
    return none
  }

  constructor(data?: object | null) {
    for (const [key, value] of Object.entries(data ?? {})) if (isSound(key, value)) this[key] = value
    if (this.backlink) this.backlink = { ...this.backlink }
    if (this.s3File) this.s3File = { ...this.s3File }
    if (!this.mirror) return
    const { virtualRootIds } = this
    this.setMirrorMetadata(this.mirror)
    // An older program may have written mirrors here that the newer record doesn't name.
    if (virtualRootIds) this.virtualRootIds = union(this.virtualRootIds, virtualRootIds)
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
    if (fields.mirrorRootIds || virtualRootIds) fields.mirrorRootIds = union(fields.mirrorRootIds, virtualRootIds)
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

  setDeprecatedMetadataFieldIfNeeded(field: keyof MirrorMetadata, deprecatedField: string = field): void {
    if (!this.mirror) return
    const value = this.mirror[field]
    if (value === undefined) delete this[deprecatedField]
    else this[deprecatedField] = value
  }

  /**
   * Hands the changes that a recipe would make to the listener. The metadata itself stays as it is. A recipe changes its
   * draft, or returns the record that is to replace it.
   */
  produceMetaData(
    recipe: (draft: Metadata) => unknown,
    onPatches: (patches: MetadataPatch[], inversePatches: MetadataPatch[]) => void,
  ): void {
    const [, patches, inversePatches] = immer.produceWithPatches(this as ItemMetadata, draft => {
      const result = recipe(draft as Metadata)
      // An assignment has a value, too: `draft => (draft.file = file)` doesn't mean that `file` replaces the metadata.
      if (!isRecord(result) || isDraft(result) || current(draft) !== this || holds(this, result)) return
      const values = result instanceof ItemMetadata ? result.toJSON() : result
      for (const key of Object.keys(draft)) if (!Object.hasOwn(values, key)) delete draft[key]
      for (const [key, value] of Object.entries(values)) if (isSound(key, value)) draft[key] = value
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

type IdSet = Record<string, boolean>
/** Usually both are one: an item may have thousands of mirrors, and copying their ids takes milliseconds. */
const union = (ids: IdSet | undefined, older: IdSet | undefined) => (ids === older ? ids : { ...ids, ...older })

const isText = (value: unknown) => typeof value === "string"
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === "object" && value !== null
const holds = (value: unknown, part: object): boolean =>
  value === part || (isRecord(value) && Object.values(value).some(each => holds(each, part)))

/**
 * Other people write metadata, too. A key must not hide a member ("toJSON", "__proto__"), and what the outline itself
 * reads must have its type. Anything else is left out here; the service keeps it.
 */
function isSound(key: string, value: unknown): boolean {
  switch (key) {
    case "fmt":
    case "layoutMode":
    case "originalId":
      return value == null || isText(value)
    case "mirrorRootIds":
    case "backlinkMirrorRootIds":
    case "virtualRootIds":
      return value == null || isRecord(value)
    case "mirror":
      return value == null || (isRecord(value) && Object.entries(value).every(([key, part]) => isSound(key, part)))
    case "backlink":
      return value == null || (isRecord(value) && Object.values(value).every(isText))
    default:
      return !(key in ItemMetadata.prototype)
  }
}

const none = Object.freeze(new ItemMetadata())
