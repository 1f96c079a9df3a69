import type { Item } from "../item"
import type { MirrorItem } from "../types/mirror-item"

/** The mirrors that are on the page, and so listen to their originals. */
export const watchingMirrors = new Set<MirrorItem>()

/** The mirrors that are hidden because their original is missing. It may come back as another object, or in another tree. */
export const orphanedMirrors = new Set<Item>()

/** A shared list that the user has removed stays open for a while, but nothing typed into it would be sent any more. */
export function lacksOriginal(mirror: Item): boolean {
  const destination = mirror.toDestination()
  return destination.isOriginalNotFound || !destination.valid || destination.projectTree?.isInGlobalTree() === false
}

/**
 * Mirrors hear nothing when their original is deleted, when its tree is opened, closed or replaced by a fresh copy, or
 * while they are deleted themselves, be it by a merge for a moment. Typing into one that stayed stale would overwrite
 * newer text.
 */
export function letMirrorsCatchUp(): void {
  for (const mirror of [...watchingMirrors]) mirror.catchUp()
  for (const mirror of [...orphanedMirrors]) {
    if (mirror.projectTree?.isDefunct === false && lacksOriginal(mirror)) continue
    orphanedMirrors.delete(mirror)
    mirror.markChanged()
  }
}
