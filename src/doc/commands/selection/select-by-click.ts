import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import { platformFlags } from "../../../org/platform/flags"
import { getAppState } from "../../../org/state/store"
import { monotonicNow } from "../../../org/util/monotonic-now"
import type { Item } from "../../classes/item"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { type ContentElement, getProject, getProjectReferenceFromElement } from "../../screen/rows"
import { addToSelection, clearItemSelection, coveringItem, removeFromSelection } from "./change-selection"
import { mostRecentEntry, nextOutside } from "./select-by-keyboard"
import { itemSelection } from "./selection-store"
import { blurAndClearTextSelection } from "./text-focus"

/** The right-clicked text of a selected row: its focus doesn't end the selection, since the menu acts on it. */
let rightClicked: Element | null = null

/** Text that gets the focus ends the selection of items. */
export function notifyContentFocused(content: Element): void {
  const keeps = rightClicked === content
  rightClicked = null
  if (!keeps && itemSelection.entries.length) clearItemSelection()
}

/** A press on a name with a modifier key selects items. True when it did. */
export function handleSelectionPress(event: MouseEvent, content: ContentElement): boolean {
  const item = getProjectReferenceFromElement(content).getItem()
  if (!item) return false
  if (event.button === 2 || (event.ctrlKey && platformFlags.macOS)) {
    if (coveringItem(item)) {
      rightClicked = content
      requestAnimationFrame(blurAndClearTextSelection)
    }
    return true
  }
  if (event.button !== 0 || event.ctrlKey) return true
  if (!event.metaKey && !event.altKey && !event.shiftKey) return false
  // A click on a tag deletes it, or searches for it.
  if ((event.target as Element).closest(".contentTag")) return true
  if (event.metaKey || event.altKey) {
    toggleItem(item)
  } else {
    if (content === getCurrentlyFocusedContent()) return true
    selectRange(item)
  }
  blurAndClearTextSelection()
  event.preventDefault()
  return true
}

/** A plain press anywhere ends the selection, but on the bullet of a selected row it begins a drag. */
export function itemSelectionDocumentClickHandler(event: MouseEvent | React.MouseEvent): void {
  const { altKey, button, ctrlKey, metaKey, shiftKey, target } = event
  if (!itemSelection.entries.length || button !== 0 || altKey || ctrlKey || metaKey || shiftKey) return
  const bullet = (target as Element).closest(".bullet")
  const row = bullet && getProject(bullet)
  const item = row && getProjectReferenceFromDomProject(row).getItem()
  if (!item || !coveringItem(item)) clearItemSelection()
}

function toggleItem(item: Item) {
  const covering = coveringItem(item)
  if (covering) {
    removeFromSelection([covering])
    return
  }
  addToSelection([item])
  setPivot(item, [])
}

function selectRange(clicked: Item) {
  const pivot = findPivot()
  if (!pivot) return
  addToSelection([pivot])
  const entry = itemSelection.entries.find(each => each.item.id === pivot.id)
  const former = entry?.lastShiftClickSelectedItems.filter(item => item.id !== pivot.id) ?? []
  if (former.length) removeFromSelection(former)
  if (clicked.id === pivot.id) return
  const added = itemsBetween(pivot, clicked)
  addToSelection(added)
  setPivot(pivot, added)
}

/** From the pivot, the pivot left out, to the clicked item. */
function itemsBetween(pivot: Item, clicked: Item): Item[] {
  const down = isAfter(clicked, pivot)
  const items: Item[] = []
  let current: Item | null | undefined = pivot
  while (current && current.id !== clicked.id) {
    current = down ? nextOutside(current) : current.previousVisibleItem
    if (!current || (down ? isAfter(current, clicked) : isAfter(clicked, current))) break
    items.push(current)
  }
  if (!items.some(item => item.isAncestor(clicked))) items.push(clicked)
  return items
}

/** In the order of the page, where either may have no row. */
function isAfter(item: Item, other: Item): boolean {
  const [path, otherPath] = [pathTo(item), pathTo(other)]
  const fork = path.findIndex((step, depth) => step.id !== otherPath[depth]?.id)
  return fork >= 0 && path[fork]!.priority > (otherPath[fork]?.priority ?? -1)
}

const pathTo = (item: Item) => [item, ...item.getAncestors()].reverse()

function findPivot(): Item | undefined {
  const entries = itemSelection.entries
  if (entries.length) {
    const pivots = entries.filter(entry => entry.lastShiftClickPivotTime > 0)
    const latest = pivots.sort((a, b) => b.lastShiftClickPivotTime - a.lastShiftClickPivotTime)[0]
    return (latest ?? mostRecentEntry())?.item
  }
  const focused = getCurrentlyFocusedContent()
  const item = focused && getProjectReferenceFromElement(focused).getItem()
  return item ?? getAppState().currentItem?.potentiallyVisibleChildren[0]
}

function setPivot(pivot: Item, selected: Item[]) {
  for (const entry of itemSelection.entries) {
    const isPivot = entry.item.id === pivot.id
    entry.lastShiftClickSelectedItems = isPivot ? selected : []
    if (isPivot) entry.lastShiftClickPivotTime = monotonicNow()
  }
}
