import type { Item } from "../../classes/item"
import type { MetadataPatch } from "../../model/metadata-patch"

/**
 * Patches for single entries of a metadata record that several people write. A recipe would add the missing record as a
 * whole: that, and undoing it, would wipe out the entries that others wrote meanwhile.
 */
export class EntryPatches {
  readonly patches: MetadataPatch[] = []
  readonly inversePatches: MetadataPatch[] = []

  constructor(
    private readonly item: Item,
    private readonly record: "changes" | "participants",
  ) {}

  get(key: string): unknown {
    const record: unknown = this.item.metadata[this.record]
    return typeof record === "object" && record && Object.hasOwn(record, key) ? Reflect.get(record, key) : undefined
  }

  /** `undefined` removes the entry. An unchanged one makes no patch. */
  set(key: string, value: unknown): this {
    const former = this.get(key)
    if (JSON.stringify(former) === JSON.stringify(value)) return this
    const path = [this.record, key]
    const patchTo = (to: unknown): MetadataPatch =>
      to === undefined ? { op: "remove", path } : { op: "add", path, value: to }
    this.patches.push(patchTo(value))
    this.inversePatches.unshift(patchTo(former))
    return this
  }

  /** Makes the edit, if there is anything to change and the user may change it. */
  apply(): void {
    const { item, patches, inversePatches } = this
    const tree = item.projectTree
    if (patches.length && item.valid && tree?.isReadOnly() === false) {
      tree.applyLocalEdit(item, null, null, patches, inversePatches)
    }
  }
}
