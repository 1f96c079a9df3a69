/**
 * The children after `ids` were put among them: together, in the given order, after `priority` children that aren't
 * among them. Serves what is new under this parent and what moves within it.
 */
export function placed(children: readonly string[], ids: readonly string[], priority: number): string[] {
  const moved = new Set(ids)
  const others = children.filter(id => !moved.has(id))
  const place = Math.min(Math.max(priority, 0), others.length)
  return others.slice(0, place).concat(ids, others.slice(place))
}
