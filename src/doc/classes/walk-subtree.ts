import type { Item } from "./item"

/**
 * Visits an item and everything below it, parents first; a visit that answers true leaves out what is below.
 *
 * The visits may move or delete what they are given: an item that takes the place of one that left comes next. An
 * item inside a mirror that leads back to itself is left out with all below it, since it has no end.
 */
export function walkSubtree(top: Item, visit: (item: Item) => unknown, skipTop = false): void {
  if (top.identity.isCircular || (!skipTop && visit(top) === true)) return
  const path = [{ parent: top, place: 0 }]
  for (let step = path.at(-1); step; step = path.at(-1)) {
    const child = step.parent.children[step.place]
    if (!child) {
      path.pop()
      // All children are done: go on behind the parent, unless a visit has removed it and the next one moved up.
      const above = path.at(-1)
      if (above?.parent.children[above.place]?.id === step.parent.id) above.place += 1
      continue
    }
    if (!child.identity.isCircular && visit(child) !== true && child.children.length) {
      path.push({ parent: child, place: 0 })
    } else if (step.parent.children[step.place]?.id === child.id) step.place += 1
  }
}

/** How many items are below one, as far as the limit. What mirrors show isn't below them: it counts where it stands. */
export function countDescendants(top: Item, limit = Number.POSITIVE_INFINITY): number {
  let count = 0
  const waiting = [top]
  for (let item = waiting.pop(); item && count < limit; item = waiting.pop()) {
    if (item.identity.mirroringMetadata) continue
    const { children } = item
    count += children.length
    for (const child of children) waiting.push(child)
  }
  return Math.min(count, limit)
}
