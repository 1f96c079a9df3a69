import type { Metadata } from "../item"
import type { MirrorItem } from "../types/mirror-item"

type IdSet = "mirrorRootIds" | "backlinkMirrorRootIds"

/** Names the mirror in its original's metadata. */
export function attachToOriginal({ id, original }: MirrorItem, set: IdSet = "mirrorRootIds"): void {
  if (original.isReadOnly()) return
  const known = original.metadata.mirrorMetadata ?? {}
  if (known[set]?.[id]) return
  original.setMetadata(draft => {
    // Only the new id is written: mirrors that other devices make meanwhile keep theirs.
    const mirror = mirrorOf(draft, known)
    mirror[set] ??= {}
    mirror[set][id] = true
    if (set !== "mirrorRootIds") return
    // It would follow by itself, but then undoing the change would leave it behind.
    draft.virtualRootIds = { ...draft.virtualRootIds, [id]: true }
  })
}

/** Takes the mirror's name out of its original's metadata. */
export function detachFromOriginal({ id, original }: MirrorItem, set: IdSet = "mirrorRootIds"): void {
  if (original.isReadOnly()) return
  const known = original.metadata.mirrorMetadata ?? {}
  if (!known[set]?.[id]) return
  original.setMetadata(draft => {
    const mirror = mirrorOf(draft, known)
    delete mirror[set]![id]
    if (set === "backlinkMirrorRootIds" || Object.keys(mirror[set]!).length) return
    delete mirror[set]
    if (!Object.keys(mirror).length) delete draft.mirror
    delete draft.virtualRootIds
  })
}

/** The record to write to. Older items keep these fields at the top only. */
function mirrorOf(draft: Metadata, known: NonNullable<Metadata["mirror"]>): NonNullable<Metadata["mirror"]> {
  draft.mirror ??= { ...known }
  if (known.mirrorRootIds && !draft.mirror.mirrorRootIds) draft.mirror.mirrorRootIds = { ...known.mirrorRootIds }
  return draft.mirror
}
