/**
 * What the rules need to know of an outline. The page answers from its items, the service from its tables, so that
 * both decide alike and end with the same outline.
 */
export interface OutlineView {
  isLive(id: string): boolean
  /** The parent's id, also of a deleted item; null above the root. */
  parentOf(id: string): string | null
  /** The item itself and all that it lies in. */
  pathOf(id: string): ReadonlySet<string>
  childrenOf(id: string): readonly string[]
  /** Another user's outline: null parents are allowed, placeholders aren't. */
  isFollowed: boolean
  shareOf(id: string): { byLink: boolean; emails: readonly string[] } | null
  /** The shared item itself, or the placeholder that already shows it. */
  standsFor(shareId: string): string | null
  /** The item whose deletion took this one along. */
  deletedWith(id: string): string | null
  isPlaceholder(id: string): boolean
  record(id: string): { nm?: string; no?: string; metadata?: { s3File?: unknown } } | undefined
}

/** The item itself and all that it lies in, from the inside outwards. */
export function pathOf(id: string, { parentOf }: Pick<OutlineView, "parentOf">): Set<string> {
  const path = new Set<string>()
  for (let above: string | null = id; above !== null; above = parentOf(above)) path.add(above)
  return path
}
