import { hooks } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import type { Item } from "../../classes/item"
import { isItemVisible, shouldShowCompletedProjects } from "../../classes/item-visibility"

declare module "../../../metal/keys" {
  interface HookValues {
    "item:is-scrollable-container:horizontal": { item: Item }
  }
}

interface Frame {
  item: Item
  next: number
  rows: number
}

/**
 * How many rows an item takes with all that is open below it; 0 when it isn't shown.
 *
 * The number is kept on the item until the item or something below it changes, so a drawing counts only what did. It
 * is a loop, since outlines can be deeper than the engine's stack.
 */
export function countRows(root: Item, showCompleted = shouldShowCompletedProjects()): number {
  const searching = search.isSearchActive()
  const known = (item: Item) =>
    searching || item.cachedShowCompleted !== showCompleted
      ? undefined
      : (item.cachedVisibleState as number | undefined)
  const keep = (item: Item, rows: number) => {
    item.cachedVisibleState = rows
    item.cachedShowCompleted = showCompleted
    return rows
  }

  const start = known(root)
  if (start !== undefined) return start
  const own = ownRows(root)
  if (own !== undefined) return keep(root, own)

  const frames: Frame[] = [{ item: root, next: 0, rows: 1 }]
  for (;;) {
    const frame = frames.at(-1)!
    const child = frame.item.children[frame.next]
    if (child) {
      frame.next += 1
      const rows = known(child) ?? ownRows(child)
      if (rows === undefined) frames.push({ item: child, next: 0, rows: 1 })
      else frame.rows += keep(child, rows)
      continue
    }
    frames.pop()
    keep(frame.item, frame.rows)
    const parent = frames.at(-1)
    if (!parent) return frame.rows
    parent.rows += frame.rows
  }
}

/** The rows of an item that needs no look at its children; nothing when it is open. */
function ownRows(item: Item): number | undefined {
  if (item.isMirror()) item.initChildrenIfNeeded()
  if (!isItemVisible(item) && !item.isBacklinkRoot) return 0
  return isScrollContainer(item) || !item.isVisuallyExpanded ? 1 : undefined
}

/** Its children scroll inside a box of their own, which draws as many of them as it needs. */
export function isScrollContainer(item: Item): boolean {
  return (
    hooks("item:is-scrollable-container:horizontal", { item }, false) ||
    hooks("item:is-scrollable-container:vertical", { item }, false)
  )
}
