import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import { countedRows, countRows, isRowShown, isScrollContainer } from "./count-rows"

// The rows below a page's title are numbered from 0 in document order, whether they are drawn or not.

/** Nothing for an item that has no place on the page. One inside a scrolling box answers the number of the box. */
export function rowNumberOf(root: Item, item: Item): number | undefined {
  const counted = countedRows()
  let number = -1
  for (let current = item; current.id !== root.id; ) {
    const { parent } = current
    if (!parent || (counted(current) ?? Number(isRowShown(current))) === 0) return undefined
    if (parent.id !== root.id && !parent.isVisuallyExpanded) return undefined
    if (parent.id !== root.id && isScrollContainer(parent)) {
      number = -1
    } else {
      number += 1
      for (const sibling of inPageOrder(parent)) {
        if (sibling.id === current.id) break
        number += counted(sibling) ?? countRows(sibling)
      }
    }
    current = parent
  }
  return number < 0 ? undefined : number
}

/** The last row for a number beyond it. */
export function itemAtRow(root: Item, number: number): Item | undefined {
  const counted = countedRows()
  let found: Item | undefined
  for (let parent = root, left = number; left >= 0; parent = found, left -= 1) {
    let rows = 0
    for (const child of inPageOrder(parent)) {
      const next = counted(child) ?? countRows(child)
      if (!next) continue
      if (left < rows) break
      left -= rows
      rows = next
      found = child
    }
    if (!found || rows <= 1) break
  }
  return found
}

/** The children, with the list of backlinks after all others. */
export function* inPageOrder(parent: Item): Generator<Item> {
  let backlinks: Item | undefined
  for (const child of parent.children) {
    if (child.isBacklinkRoot) backlinks = child
    else yield child
  }
  if (backlinks && isItemVisible(backlinks)) yield backlinks
}
