import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { MetadataPatch } from "../../model/metadata-patch"
import type { Item } from "../item"
import type { MirrorItem } from "../types/mirror-item"
import { isMirror } from "./is-mirror"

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
  return named.filter(mirror => isMirror(mirror) && mirror.toDestination().id === original.id)
}

function note({ id, original }: MirrorItem, isAttached: boolean, set: IdSet = "mirrorRootIds"): void {
  tellOriginalsOnce(() => {
    const ids = changes![set].get(original) ?? new Map<string, boolean>()
    changes![set].set(original, ids.set(id, isAttached))
  })
}

function changeIds(original: Item, set: IdSet, ids: ReadonlyMap<string, boolean>): void {
  if (original.isReadOnly()) return
  const { mirror, mirrorMetadata } = original.metadata
  const named = mirrorMetadata?.[set] ?? {}
  const changed = [...ids].filter(([id, isAttached]) => Boolean(named[id]) !== isAttached)
  if (!changed.length) return
  // Older items name their mirrors at the top only, where they go as soon as there is a record `mirror`.
  const older = Object.keys(mirrorMetadata?.mirrorRootIds ?? {}).filter(id => !mirror?.mirrorRootIds?.[id])
  const moved = older.map(id => patchFor("mirrorRootIds", id, true))
  const patches = changed.map(([id, isAttached]) => patchFor(set, id, isAttached))
  const inverse = changed.map(([id, isAttached]) => patchFor(set, id, !isAttached))
  original.applyLocalEdit(null, null, [...moved, ...patches], inverse)
}

/** Each mirror has a patch of its own, also the first and the last: those that other devices make meanwhile stay. */
function patchFor(set: IdSet, id: string, isAttached: boolean): MetadataPatch {
  const path = ["mirror", set, id]
  return isAttached ? { op: "add", path, value: true } : { op: "remove", path }
}
