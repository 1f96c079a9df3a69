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
 * Where new items go: behind the sibling that they were written below. Others may have put something before it since, and
 * by its number alone the place would then be above that sibling.
 */
export function placeBehind(after: unknown, priority: number, indexOf: (id: string) => number): number {
  const place = typeof after === "string" ? indexOf(after) : -1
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
