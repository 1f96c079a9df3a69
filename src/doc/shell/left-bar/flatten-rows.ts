import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { hasVisibleChildren, isItemVisible } from "../../classes/item-visibility"
import { Location } from "../../commands/location"

/** One line of a page tree. */
export interface LeftBarRowRecord {
  location: Location
  item: Item
  depth: number
  /** False for the "New node" line under a page without children. */
  isLocation: boolean
  isExpanded: boolean
  noChildren: boolean
  /** Where the line's expansion is kept: apart from the outline's, and from the same item's under another top page. */
  context: string[]
}

const LONGEST_CONTEXT = 3

/** The first `limit` lines of a page tree. Nothing after them is looked at, so long lists cost no more than short ones. */
export function flattenLeftBarRows(
  locations: Iterable<Location>,
  context: string[],
  limit: number,
): LeftBarRowRecord[] {
  const rows: LeftBarRowRecord[] = []
  const open = [{ locations: locations[Symbol.iterator](), context }]
  while (open.length && rows.length < limit) {
    const list = open.at(-1)!
    const next = list.locations.next()
    if (next.done) {
      open.pop()
      continue
    }
    const location = next.value
    const item = location.toItem()
    if (!item || isHiddenAsCompleted(item)) continue

    // A mirror has children only once they are asked for.
    item.initChildrenIfNeeded()
    const context = list.context.length < LONGEST_CONTEXT ? [...list.context, location.uniqueId] : list.context
    const isExpanded = !location.hasSearch() && item.projectTreeOrThrow.projectIdIsExpanded(item.id, context)
    const noChildren = !hasVisibleChildren(item)
    const row = { location, item, depth: open.length - 1, isLocation: true, isExpanded, noChildren, context }
    rows.push(row)
    if (!isExpanded) continue
    if (!noChildren) open.push({ locations: childLocations(item), context })
    else if (takesChildren(item) && rows.length < limit) rows.push({ ...row, isLocation: false })
  }
  return rows
}

/** The pages under an item, made one by one. A search in the outline doesn't thin them out. */
export function* childLocations(item: Item): Generator<Location> {
  for (const child of item.children) if (isItemVisible(child, true)) yield Location.of(child.projectReference)
}

export const takesChildren = (item: Item): boolean => !item.childrenAreInReadOnlyTree && !item.isBacklinkRoot

const isHiddenAsCompleted = (item: Item) => item.isCompleted && !getAppState().showCompleted
