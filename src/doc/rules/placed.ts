/**
 * The children after `ids` were put among them: together, in the given order, after `priority` children that aren't
 * among them. Serves what is new under this parent and what moves within it.
 */
export function placed(children: readonly string[], ids: readonly string[], priority: number): string[] {
  const others = without(children, ids)
  const place = Math.min(Math.max(priority, 0), others.length)
  if (ids.length > 1) return others.slice(0, place).concat(ids, others.slice(place))
  others.splice(place, 0, ...ids)
  return others
}

/**
 * Where new items go, and those that come back: behind the sibling that they stood below. Others may have put something
 * before it since, and by its number alone the place would then be above that sibling.
 */
export function placeBehind<T>(
  after: unknown,
  priority: number,
  siblings: readonly T[],
  idOf: (sibling: T) => string,
): number {
  const above = siblings[priority - 1]
  // Nearly always nobody has. Thousands of items that come back one by one must not each search for it.
  if (typeof after !== "string" || (above !== undefined && idOf(above) === after)) return priority
  const place = siblings.findIndex(sibling => idOf(sibling) === after)
  return place < 0 ? priority : place + 1
}

/** The children that aren't among `ids`. */
export function without(children: readonly string[], ids: readonly string[]): string[] {
  if (ids.length > 1) {
    const leaving = new Set(ids)
    return children.filter(id => !leaving.has(id))
  }
  // Thousands of single moves follow each other when a large one is undone.
  const rest = [...children]
  const place = rest.indexOf(ids[0]!)
  if (place >= 0) rest.splice(place, 1)
  return rest
}
