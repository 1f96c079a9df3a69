import { getCurrentItem } from "../lookups/current-item"
import { isBoard } from "./boards"
import type { Item } from "./item"
import { isItemVisible } from "./item-visibility"

/** The row below the item's own, in the order of the page. */
export function nextVisibleItem(item: Item): Item | undefined {
  const { parent } = item
  const childrenShow = item.areChildrenVisible || (!!parent && isBoard(parent) && parent.areChildrenVisible)
  const child = childrenShow && item.children.find(each => isItemVisible(each))
  if (child) return child
  for (let above: Item | null | undefined = item; above; above = above.visibleParent) {
    const sibling = nextVisibleSibling(above)
    if (sibling) return sibling
  }
  return undefined
}

export function previousVisibleItem(item: Item): Item | null | undefined {
  return previousVisibleSibling(item)?.lastVisibleLeaf ?? item.visibleParent
}

/** The last row that the item and what is open below it take. */
export function lastVisibleLeaf(item: Item): Item {
  let leaf = item
  while (leaf.areChildrenVisible) {
    const child = leaf.children.findLast(each => isItemVisible(each))
    if (!child) break
    leaf = child
  }
  return leaf
}

export function nextVisibleSibling(item: Item, ignoreSearch = false): Item | null {
  const { siblings } = item
  for (let place = item.priority + 1; place < siblings.length; place++) {
    if (isItemVisible(siblings[place]!, ignoreSearch)) return siblings[place]!
  }
  return null
}

export function previousVisibleSibling(item: Item, ignoreSearch = false): Item | null {
  const { siblings } = item
  for (let place = item.priority - 1; place >= 0; place--) {
    if (isItemVisible(siblings[place]!, ignoreSearch)) return siblings[place]!
  }
  return null
}

/** How deep the item stands on the page: the zoomed item is at 0. */
export function visualDepth(item: Item): number {
  const currentId = getCurrentItem()?.id
  let depth = 0
  let above = item
  while (above.id !== currentId && above.parent) {
    above = above.parent
    depth += 1
  }
  return depth
}
