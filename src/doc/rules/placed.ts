/**
 * The children after `ids` were put among them: together, in the given order, after `priority` children that aren't
 * among them. Serves what is new under this parent and what moves within it.
 * A single one goes into the given list itself.
 */
export function placed(children: string[], ids: readonly string[], priority: number): string[] {
  const others = without(children, ids)
  const place = Math.min(Math.max(priority, 0), others.length)
  if (ids.length > 1) return others.slice(0, place).concat(ids, others.slice(place))
  others.splice(place, 0, ...ids)
  return others
}

/**
 * Where items go, also those that come back: behind the sibling that they stood below. Others may have put something
 * before it since, and by its number alone the place would then be above that sibling. `siblings` are without the items.
 */
export function placeBehind<T>(
  after: unknown,
  priority: number,
  siblings: readonly T[],
  idOf: (sibling: T) => string,
): number {
  if (typeof after !== "string") return priority
  const isAt = (place: number) => siblings[place] !== undefined && idOf(siblings[place]) === after
  // Others have seldom changed much. Thousands of items that come back one by one must not each search the whole list.
  const expected = Math.min(priority, siblings.length) - 1
  for (let distance = 0; distance <= siblings.length; distance++) {
    if (isAt(expected - distance)) return expected - distance + 1
    if (isAt(expected + distance)) return expected + distance + 1
  }
  return priority
}

/**
 * The children that aren't among `ids`. A single one is taken out of the given list itself: thousands of single moves
 * follow each other when a large one is undone, and a copy of the list for each would take many seconds.
 */
export function without(children: string[], ids: readonly string[]): string[] {
  if (ids.length > 1) {
    const leaving = new Set(ids)
    return children.filter(id => !leaving.has(id))
  }
  const place = children.indexOf(ids[0]!)
  if (place >= 0) children.splice(place, 1)
  return children
}
