/*
 * Decides whether a mouse press on a bullet ends as a zoom or as a drag. The press marks the
 * bullet in `pressed` and watches the window's mouse; moving far enough removes the mark and hands
 * over to the `moving` service. The click that follows zooms only if it still finds the mark, so
 * the press must come first.
 */
import { hooks, ioc } from "../../../metal/registries"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { listen } from "../../../org/platform/listen"
import { guides } from "../../../org/ports/guides"
import type { Item } from "../../classes/item"
import {
  clearItemSelection,
  getItemSelectedContainer,
  isProjectElementWithinSelection,
  selectEntries,
} from "../../commands/selection"
import { zoomTo } from "../../commands/zoom"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { getProject } from "../../screen/rows"

const DRAG_DISTANCE = 3

/** Bullets that were pressed and not dragged since: their click zooms. */
const pressed = new WeakSet<Element>()

/** A press may become a click or, after three pixels, a drag: of this item, or of all that are selected. */
export function pressBullet(event: React.MouseEvent<HTMLElement>): void {
  const bullet = event.currentTarget
  pressed.add(bullet)
  // The mark is set before this and the later returns, so an item that can't be dragged can still
  // be zoomed into.
  if (event.button !== 0 || event.ctrlKey || event.metaKey) return
  event.preventDefault()

  const row = getProject(bullet)!
  const isSelection = isProjectElementWithinSelection(row)
  const shouldDuplicate = event.altKey
  // Alt wins over Shift: with both held, the items are duplicated and not mirrored.
  const shouldMirror = event.shiftKey && !event.altKey
  const grabbed = getProjectReferenceFromDomProject(isSelection ? getItemSelectedContainer(row) : row).getItem()
  // Duplicating leaves its source in place, so read-only items pass here, though a hook may still
  // refuse them.
  const isDraggable = (item: Item) =>
    (shouldDuplicate || !item.projectReference.isInReadOnlyTree()) && hooks("item:is-draggable", item, true)
  const moves = ioc.maybe("moving")
  if (!moves || !grabbed || !isDraggable(grabbed)) return

  const { clientX, clientY, nativeEvent } = event
  const follow = (move: MouseEvent) => {
    // Measured in a straight line from the press: 2 across and 2 down is about 2.8 and still a
    // click, 3 across is a drag.
    if (Math.hypot(move.clientX - clientX, move.clientY - clientY) < DRAG_DISTANCE) return
    // Stops listening first, or each further move would start another drag.
    stop()
    pressed.delete(bullet)
    const items = isSelection ? selectEntries().filter(isDraggable) : [grabbed]
    // Passes the press, not the move, so the drag begins at the point where the bullet was
    // grabbed.
    moves.startDesktopDragging({ row, items, bullet, event: nativeEvent, isSelection, shouldDuplicate, shouldMirror })
  }
  const stop = listen(window, { mousemove: follow, mouseup: () => stop() })
}

export function clickBullet(event: React.MouseEvent<HTMLElement>): void {
  const bullet = event.currentTarget
  const row = getProject(bullet)
  // With these keys a browser opens the link elsewhere.
  if (event.ctrlKey || event.metaKey) return
  event.preventDefault()
  // Taking the mark away lets one press zoom once at most.
  if (!row || !pressed.delete(bullet)) return
  if (isProjectElementWithinSelection(row)) {
    clearItemSelection()
    return
  }
  window.focus()
  ignoreSecondClick()
  void zoomTo(getProjectReferenceFromDomProject(row)).then(() => guides.fireTrackerEvent("zoomedIn"))
}
