import type { Item } from "../../classes/item"

/** Splits items into runs of neighbours; hidden items between them don't part them. Each run moves as one. */
export function groupSiblings(items: readonly Item[]): Item[][] {
  const groups: Item[][] = []
  let previous: Item | undefined
  for (const item of items) {
    if (previous && item.getPreviousPotentiallyVisibleSibling()?.id === previous.id) groups.at(-1)!.push(item)
    else groups.push([item])
    previous = item
  }
  return groups
}
