import type { MirrorItem } from "../types/mirror-item"

/** The mirrors that are on the page, and so listen to their originals. */
export const watchingMirrors = new Set<MirrorItem>()

/**
 * Mirrors hear nothing when their original is deleted, when its tree is opened, closed or replaced by a fresh copy, or
 * while a merge has taken them out of the outline. Typing into one that stayed stale would overwrite newer text.
 */
export function letMirrorsCatchUp(): void {
  for (const mirror of [...watchingMirrors]) mirror.catchUp()
}
