import { hooks, ioc } from "../../../metal/registries"
import { listen } from "../../../org/platform/listen"
import type { Item } from "../../classes/item"
import { Location } from "../../commands/location"
import { getPointerData } from "../../screen/pointer"
import type { LeftBarRowRecord } from "./flatten-rows"

/** One level of a page tree. */
export const INDENT = 12
const DRAG_DISTANCE = 10
/** A pointer this far into a name means "inside". */
const INSIDE = 24

const nameIn = (row: Element) => row.querySelector<HTMLElement>(".leftBarName")!

/** Starts to drag the item once the pointer has moved some way with the button down. */
export function dragWhenPulled(press: React.MouseEvent, item: Item, onStart: () => void): void {
  const moving = ioc.maybe("moving")
  const reference = item.projectReference
  // On a Mac, Ctrl+click opens the browser's menu, which swallows the release.
  const mayPull = press.button === 0 && !press.ctrlKey
  if (!moving || !mayPull || reference.isInReadOnlyTree() || !hooks("item:is-draggable", item, true)) return
  const { clientX, clientY, nativeEvent } = press
  const origin = nameIn(press.currentTarget)
  const follow = (move: MouseEvent) => {
    if (Math.max(Math.abs(move.clientX - clientX), Math.abs(move.clientY - clientY)) <= DRAG_DISTANCE) return
    stop()
    onStart()
    moving.startDragging({ reference, references: [reference], pointer: getPointerData(nativeEvent), origin })
  }
  const stop = listen(window, { mousemove: follow, mouseup: () => stop() })
}

/** Tells a running drag where the pointer over this row would put the items. */
export function offerDropPosition(event: React.MouseEvent, row: LeftBarRowRecord, onlyInto: boolean): void {
  const moving = ioc.maybe("moving")
  const { item, isExpanded, context } = row
  const { parent } = item
  if (!moving?.isMoving() || !parent) return
  const box = event.currentTarget.getBoundingClientRect()
  const name = nameIn(event.currentTarget).getBoundingClientRect()
  const isUpper = event.clientY < box.top + box.height / 2
  const isRight = event.clientX > name.left + INSIDE
  const offer = (newParent: Item, newPriority: number, indent: number) =>
    moving.offerDropPosition({
      newParent: newParent.projectReference,
      newPriority,
      top: (isUpper ? box.top : box.bottom) + window.scrollY,
      left: name.left + indent,
      width: name.width - indent,
    })

  if (!isUpper && (isExpanded || isRight)) {
    offer(item, 0, isExpanded ? INDENT : INSIDE)
    return
  }
  if (onlyInto) return
  const previous = isUpper && isRight ? item.getPreviousPotentiallyVisibleSibling(true) : null
  if (previous && moving.isNewParentValidForCurrentMove(previous.projectReference)) {
    // At the top of a list each page has a context of its own.
    const itsContext = row.depth ? context : [...context.slice(0, -1), Location.of(previous.projectReference).uniqueId]
    const isOpen = previous.projectTreeOrThrow.projectIdIsExpanded(previous.id, itsContext)
    offer(previous, isOpen ? previous.children.length : 0, INSIDE)
  } else {
    offer(parent, isUpper ? item.priority : item.priority + 1, 0)
  }
}
