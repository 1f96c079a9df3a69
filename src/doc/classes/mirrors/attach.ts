import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { Item, Metadata, MirrorMetadata } from "../item"
import type { MirrorItem } from "../types/mirror-item"

type IdSet = "mirrorRootIds" | "backlinkMirrorRootIds"

/** By original, what became of its mirrors during an action: true for those that were made, false for deleted ones. */
let changes: Record<IdSet, Map<Item, Map<string, boolean>>> | undefined

/**
 * Runs an action that makes or deletes items. Originals learn at its end which mirrors came and went, each by one
 * change: every change copies the original's whole list of mirrors.
 *
 * For the model's own functions, not for a whole step of the user's: an original that is deleted later in the same action
 * wouldn't know the new mirror in which it must live on.
 */
export function tellOriginalsOnce<T>(action: () => T): T {
  if (changes) return action()
  const { mirrorRootIds, backlinkMirrorRootIds } = (changes = {
    mirrorRootIds: new Map(),
    backlinkMirrorRootIds: new Map(),
  })
  try {
    return action()
  } finally {
    changes = undefined
    for (const [original, ids] of mirrorRootIds) changeIds(original, "mirrorRootIds", ids)
    for (const [original, ids] of backlinkMirrorRootIds) changeIds(original, "backlinkMirrorRootIds", ids)
  }
}

/** Names the mirror in its original's metadata. */
export const attachToOriginal = (mirror: MirrorItem, set?: IdSet): void => note(mirror, true, set)

/** Takes the mirror's name out of its original's metadata. */
export const detachFromOriginal = (mirror: MirrorItem, set?: IdSet): void => note(mirror, false, set)

/**
 * The mirrors that an original names. In a shared list others write these names, too, and could name any item of the
 * user's: only those count that show this original.
 */
export function findAttached(original: Item, set: IdSet = "mirrorRootIds"): Item[] {
  const ids = Object.keys(original.metadata.mirrorMetadata?.[set] ?? {})
  const named = ids.flatMap(id => findItemByProjectIdGlobally(id) ?? [])
  return named.filter(mirror => mirror.toDestination().id === original.id)
}

function note({ id, original }: MirrorItem, isAttached: boolean, set: IdSet = "mirrorRootIds"): void {
  tellOriginalsOnce(() => {
    const ids = changes![set].get(original) ?? new Map<string, boolean>()
    changes![set].set(original, ids.set(id, isAttached))
  })
}

function changeIds(original: Item, set: IdSet, ids: ReadonlyMap<string, boolean>): void {
  if (original.isReadOnly()) return
  const known = original.metadata.mirrorMetadata ?? {}
  const named = known[set] ?? {}
  const changed = [...ids].filter(([id, isAttached]) => Boolean(named[id]) !== isAttached)
  if (!changed.length) return
  const gone = new Set(changed.filter(([, isAttached]) => !isAttached).map(([id]) => id))
  const isLast = changed.length === gone.size && Object.keys(named).every(id => gone.has(id))

  original.setMetadata(draft => {
    const mirror = mirrorOf(draft, known)
    if (isLast) {
      if (set === "backlinkMirrorRootIds") mirror[set] = {}
      else dropMirrorRootIds(draft, mirror)
      return
    }
    // Only what changed is written: mirrors that other devices make meanwhile keep theirs.
    mirror[set] ??= {}
    for (const [id, isAttached] of changed) {
      if (isAttached) mirror[set][id] = true
      else delete mirror[set][id]
    }
    // `ItemMetadata` copies this set into `virtualRootIds`. Written here as well, so undo removes it.
    if (set === "mirrorRootIds") draft.virtualRootIds ??= { ...mirror[set] }
  })
}

function dropMirrorRootIds(draft: Metadata, mirror: MirrorMetadata): void {
  delete mirror.mirrorRootIds
  if (!Object.keys(mirror).length) delete draft.mirror
  delete draft.virtualRootIds
}

/** The record to write to. Older items keep these fields at the top only. */
function mirrorOf(draft: Metadata, known: MirrorMetadata): MirrorMetadata {
  draft.mirror ??= { ...known }
  if (known.mirrorRootIds && !draft.mirror.mirrorRootIds) draft.mirror.mirrorRootIds = { ...known.mirrorRootIds }
  return draft.mirror
}
