import { observable, runInAction } from "mobx"
import { blurFocusedContentOrInput, getCurrentlyFocusedContent } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { phoneShell } from "../../../org/ports/touch"
import { view } from "../../../org/ports/view"
import { batchStateUpdates } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { sayImmovable } from "../../commands/items"
import { setDragMode } from "../../commands/selection"
import {
  clearPageCursor,
  DragAutoScroller,
  getPointerData,
  type PointerRecord,
  setPageCursor,
} from "../../screen/pointer"
import { type DragImage, DropLine } from "./drag-images"
import { dndUIState, markAsMoving } from "./drag-state"
import { DraggedItems } from "./dragged-items"
import { type DropOptions, dropItems } from "./drop-items"
import { type DropTarget, DropTargetRegistry, type Point } from "./drop-targets"
import { type DropPlace, findDropPosition, OVER_DRAGGED } from "./find-drop-position"

export type DropPosition = DropPlace | DropTarget

export interface DragStart extends DropOptions {
  /** The item that was grabbed. A drag without one carries files. */
  reference?: Reference
  /** All that is dragged, in the page's order. Of a long selection only some have rows. */
  references: Reference[]
  pointer: PointerRecord
  /** The row or name that was grabbed. Its top edge looks for the place as it moves with the pointer. */
  origin?: Element
  /** Called once `origin` is measured. */
  makeImage?(): DragImage
}

const { mobileLayout } = platformFlags
/** A touch whose end the page never hears of must not hold it for ever. */
const WATCHDOG_INTERVAL = 1000
const LONGEST_STILLNESS = 5000

/** The pointer's place in the window while something is dragged. */
export const dragPoint = observable.box<Point | null>(null, { deep: false })
export const dropTargets = new DropTargetRegistry(() => dndUIState.movingItem && dragPoint.get())

/** One drag, from its start to the drop. */
export class Drag {
  static current: Drag | undefined

  /** Nothing for files. */
  readonly grabbed: Reference | undefined
  readonly dragged: DraggedItems
  readonly isColumn: boolean
  pointer: PointerRecord
  /** Stays in force until another is found, so the line doesn't flicker over margins and gaps. */
  private lastFound: DropPosition | null = null
  /** What the pointer is over, if the items can't go there. */
  private refusing: Item | undefined
  private readonly line = new DropLine()
  private readonly image: DragImage | undefined
  private readonly scroller: DragAutoScroller
  /** From the pointer to the point at which rows are looked for. */
  private readonly probeOffset: Point
  private readonly ending = new AbortController()
  /** On a touch screen, nobody who has put the keyboard away wants it back. */
  private readonly returnsCaret = !mobileLayout || getCurrentlyFocusedContent() !== null

  static start(start: DragStart): void {
    Drag.current?.end(false)
    if (start.reference && !start.reference.isValid()) return
    const drag = new Drag(start)
    Drag.current = drag
    if (start.reference) drag.takeOverPage()
    drag.follow(start.pointer)
  }

  private constructor(private readonly start: DragStart) {
    const { pointer, origin } = start
    view.lendCaret()
    this.grabbed = start.reference
    this.dragged = new DraggedItems(start.references)
    this.isColumn = origin?.classList.contains("boardColumn") ?? false
    this.pointer = pointer
    // A column's top edge is also its board's: only the pointer itself is sure to be over the other columns.
    const box = this.isColumn ? undefined : origin?.getBoundingClientRect()
    this.probeOffset = {
      x: box && mobileLayout ? box.left - pointer.clientX : 0,
      y: (box ? box.top - pointer.clientY : 0) - (mobileLayout ? 6 : 1),
    }
    this.scroller = new DragAutoScroller(
      () => this.pointer,
      () => this.placeDropLine(),
    )
    this.image = start.makeImage?.()
  }

  get position(): DropPosition | null {
    return this.lastFound
  }

  set position(position: DropPosition | null) {
    this.lastFound = position
    this.refusing = undefined
    if (position && "newParent" in position) this.line.show(position)
    else this.line.remove()
  }

  /** Every move of the pointer. */
  follow(pointer: PointerRecord): void {
    // Outside the window the events come from the document.
    this.pointer = pointer.target instanceof Element ? pointer : { ...pointer, target: null }
    const { clientX, clientY } = pointer
    runInAction(() => dragPoint.set({ x: clientX, y: clientY }))
    this.scroller.startOrStopScrollingIfNeeded()
    this.placeDropLine()
    // Last, or the measuring above would have to compute styles first.
    this.image?.move(clientX - this.start.pointer.clientX, clientY - this.start.pointer.clientY)
  }

  placeDropLine(): void {
    const target = dropTargets.hovered
    if (target) this.position = target
    if (target || ioc.maybe("left-bar")?.hovered()) return
    const { pointer, probeOffset } = this
    const place = findDropPosition(this, { x: pointer.clientX + probeOffset.x, y: pointer.clientY + probeOffset.y })
    if (place === OVER_DRAGGED) this.position = null
    else if (place) this.offer(place)
  }

  /** Takes a place that the items may go to. Letting go over a list that refuses them, or over themselves, is no drop. */
  offer(place: DropPlace): void {
    const parent = place.newParent.getItem()
    if (this.dragged.mayMoveUnder(place.newParent)) this.position = place
    else if (parent && !parent.isBacklinkRoot && !parent.isBacklink) {
      this.position = null
      if (!this.dragged.covering(parent)) this.refusing = parent
    }
  }

  /** The outline was changed from elsewhere. */
  followOutline(): void {
    const item = this.grabbed?.getItem()
    if (this.grabbed && !item) {
      this.end(false)
      return
    }
    // A fresh copy of the tree has other objects.
    if (item) runInAction(() => (dndUIState.movingItem = item))
    this.dragged.forgetAnswers()
    this.placeDropLine()
  }

  end(drops: boolean): void {
    if (Drag.current !== this) return
    const { position, grabbed, start, refusing } = this
    const imageBox = this.image?.element.getBoundingClientRect()
    // Before the drop, so that nothing is left behind when it fails.
    this.cleanUp()
    // A menu that was closed by this press has given the caret back by now, but the drop may draw its row anew.
    if (grabbed) {
      view.lendCaret()
      blurFocusedContentOrInput()
    }
    const item = grabbed?.getItem()
    if (drops && position && item) {
      void batchStateUpdates(() => {
        const { references } = this.dragged
        if ("accept" in position) position.accept({ item, items: references.flatMap(each => each.getItem() ?? []) })
        else dropItems(item, references, position, start, imageBox)
      })
    }
    if (drops && refusing) sayImmovable(refusing)
    // A copy has taken the caret already.
    if (this.returnsCaret) view.returnCaret()
  }

  /** Files are dragged by the browser, which has its own cursor and events. */
  private takeOverPage() {
    const { signal } = this.ending
    const options = { signal, passive: false }
    blurFocusedContentOrInput()
    runInAction(() => (dndUIState.movingItem = this.grabbed!.getItem()!))
    signal.addEventListener("abort", markAsMoving(this.dragged.ids))
    // Also while the key that makes copies or mirrors is held.
    const cancel = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return
      event.preventDefault()
      event.stopImmediatePropagation()
      this.end(false)
    }
    window.addEventListener("keydown", cancel, { signal, capture: true })
    // The wheel works during a drag.
    window.addEventListener("scroll", () => this.placeDropLine(), { signal })

    if (this.start.pointer.isTouch) {
      const on = (type: "touchmove" | "touchend" | "touchcancel", handle: (event: TouchEvent) => void) => {
        const listener = (event: TouchEvent) => {
          if (event.cancelable) event.preventDefault()
          handle(event)
        }
        document.body.addEventListener(type, listener, options)
      }
      on("touchmove", event => this.follow(getPointerData(event)))
      on("touchend", () => this.end(true))
      on("touchcancel", () => this.end(false))
      // The browser's own long press would open a menu and cancel the touch.
      window.addEventListener("contextmenu", event => event.preventDefault(), options)
      const watchdog = setInterval(() => this.cancelIfForgotten(), WATCHDOG_INTERVAL)
      signal.addEventListener("abort", () => clearInterval(watchdog))
    } else {
      setPageCursor("grabbing")
      const release = (event: MouseEvent) => {
        const { clientX, clientY } = this.pointer
        // The move that started the drag may have been the only one.
        if (event.clientX !== clientX || event.clientY !== clientY) this.follow(getPointerData(event))
        this.end(true)
      }
      window.addEventListener("mousemove", event => this.follow(getPointerData(event)), options)
      window.addEventListener("mouseup", release, options)
    }
    setDragMode(true)
    phoneShell.setNativeScrolling(false)
  }

  private cancelIfForgotten() {
    const lastSign = Math.max(this.pointer.timestamp, this.scroller.getMostRecentNewScrollTimestamp() ?? 0)
    if (Date.now() - lastSign > LONGEST_STILLNESS) this.end(false)
  }

  private cleanUp() {
    Drag.current = undefined
    this.ending.abort()
    this.scroller.stopScrollingIfStarted()
    this.line.remove()
    this.image?.remove()
    clearPageCursor()
    setDragMode(false)
    phoneShell.setNativeScrolling(true)
    runInAction(() => {
      dndUIState.movingItem = null
      dragPoint.set(null)
    })
  }
}
