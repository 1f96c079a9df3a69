/*
 * Turns a mouse drag that starts in a name into a selection of whole items. A press stores a
 * DragSelection in `drag`, whose window listeners pass mouse moves to `move`; that begins the drag
 * if needed, then `update` turns the pointer's height into rows and the rows into store entries.
 * What `begin` locks or switches on, `end` must undo. After a redraw the drag has to be resumed,
 * because its finder holds row elements.
 */
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import type { Item } from "../../classes/item"
import {
  clearPageCursor,
  DragAutoScroller,
  getPointerData,
  hideSelectionHighlight,
  type PointerRecord,
  setPageCursor,
  showSelectionHighlight,
} from "../../screen/pointer"
import { type ContentElement, getProjectReferenceFromElement, rowOf } from "../../screen/rows"
import { clearItemSelection, createEntry, markSelectedRows } from "./change-selection"
import { type ItemSelectionEntry, itemSelection } from "./selection-store"
import { blurAndClearTextSelection } from "./text-focus"
import { VerticalRangeFinder } from "./vertical-range-finder"

/**
 * Set from the press on, so it also exists before the pointer has moved; `isDragging` tells the
 * two apart.
 */
let drag: DragSelection | undefined

export function isDragSelecting(): boolean {
  return drag?.isDragging ?? false
}

/** Begins with a press in a name. Once the pointer leaves that name, whole items are selected. */
export function startDragSelection(content: ContentElement): void {
  const item = getProjectReferenceFromElement(content).getItem()
  // An earlier drag whose mouseup never arrived would otherwise keep its listeners and the menu
  // lock.
  drag?.end()
  drag = item && new DragSelection(item, content)
}

/** The page was drawn anew during a drag. False when none is under way. */
export function resumeDragSelection(): boolean {
  if (!drag) return false
  drag.resume()
  return true
}

class DragSelection {
  isDragging = false
  private finder: VerticalRangeFinder | undefined
  private scroller: DragAutoScroller | undefined
  private pointer: PointerRecord | undefined
  private readonly listeners = new AbortController()

  constructor(
    private readonly startItem: Item,
    private readonly startContent: ContentElement,
  ) {
    const { signal } = this.listeners
    window.addEventListener("mousemove", event => this.move(event), { signal })
    window.addEventListener("mouseup", () => this.end(), { signal })
    // Selected text or a link is being dragged: that isn't a selection.
    window.addEventListener(
      "dragstart",
      () => {
        // `end` deselects the text behind selected items. The browser would then copy it instead of moving it.
        clearItemSelection()
        this.end()
      },
      { signal },
    )
  }

  resume() {
    if (!rowOf(this.startItem)) {
      this.end()
      clearItemSelection()
    } else if (this.isDragging) {
      // The former finder measured elements from before the redraw. This one starts from the first
      // row alone, and `update` passes the others again up to the last known pointer.
      this.finder = new VerticalRangeFinder(rowOf(this.startItem)!)
      this.update()
    }
  }

  end() {
    this.listeners.abort()
    drag = undefined
    // After a press without movement `begin` hasn't run, so there is nothing more to undo.
    if (!this.isDragging) return
    this.isDragging = false
    // Must precede the clearing of the text selection below, since it puts a text range back.
    if (pageGlobals.READ_ONLY_MAIN_TREE) this.keepTextSelection()
    this.scroller?.stopScrollingIfStarted()
    clearPageCursor()
    showSelectionHighlight()
    setDragMode(false)
    if (itemSelection.entries.length) blurAndClearTextSelection()
    itemSelection.unLockItemSelectionMenu()
  }

  private move(event: MouseEvent) {
    this.pointer = getPointerData(event)
    if (!this.isDragging) this.begin()
    this.update()
  }

  private begin() {
    const row = rowOf(this.startItem)
    if (!row) {
      this.end()
      return
    }
    if (pageGlobals.READ_ONLY_MAIN_TREE) this.startContent.contentEditable = "true"
    itemSelection.lockItemSelectionMenu()
    clearItemSelection()
    // `move` stores the pointer before it calls this, so the pointer is set here.
    this.finder = new VerticalRangeFinder(row, DragAutoScroller.boundaryByMoveData(this.pointer!).element)
    setPageCursor("text")
    this.isDragging = true
    setDragMode(true)
  }

  private update() {
    // The finder is missing when `begin` gave up because the first item has no row.
    if (!this.finder || !this.pointer) return
    // The finder counts from the top of the page, not of the window: clientY 300 on a page
    // scrolled by 1200 gives 1500.
    const ranges = this.finder.getRangesBetweenPositionAndStartInclusive(this.pointer.clientY + window.scrollY)
    const seen = new Set<string>()
    const entries: ItemSelectionEntry[] = []
    for (const range of ranges) {
      const item = range.projectReference.getItem()
      if (!item) continue
      // Only the topmost rows of the covered block are selected: they bring their children along.
      if (!(item.parent && seen.has(item.parent.id))) {
        // The time when the row was first passed, not the present one, so that repeated updates
        // leave the order of the entries' times alone.
        entries.push(createEntry(item, { addedTime: range.creationTimestamp }))
      }
      // Noted for skipped rows too. With A, its child B and B's child C covered, B is skipped
      // because of A, and C because of B.
      seen.add(item.id)
    }
    // Read before `selectItems` below, while the store still holds the result of the previous
    // update.
    const wasEmpty = itemSelection.entries.length === 0
    markSelectedRows(entries)
    if (wasEmpty && entries.length) {
      hideSelectionHighlight()
      this.scroller ??= new DragAutoScroller(
        () => this.pointer!,
        () => this.update(),
      )
    } else {
      if (!wasEmpty && !entries.length) showSelectionHighlight()
      this.scroller?.startOrStopScrollingIfNeeded()
    }
    itemSelection.selectItems(entries)
  }

  /**
   * Fetches the text range before the blur and puts it back afterwards, provided that it lies
   * within the name where the drag began.
   */
  private keepTextSelection() {
    const selection = window.getSelection()
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    this.startContent.blur()
    if (range && this.startContent.contains(range.commonAncestorContainer)) {
      selection?.removeAllRanges()
      selection?.addRange(range)
    }
    this.startContent.contentEditable = "false"
  }
}

let dragMode = false

/** Items are being dragged, or selected by a drag. */
export function isDragMode(): boolean {
  return dragMode
}

export function setDragMode(on: boolean): void {
  if (on === dragMode) return
  dragMode = on
  if (!platformFlags.mobileLayout) return
  for (const type of ["touchstart", "touchend"]) {
    // A passive listener can't prevent the default, hence the explicit option. Removal works
    // because both calls pass the same function.
    if (on) document.body.addEventListener(type, swallow, { passive: false })
    else document.body.removeEventListener(type, swallow)
  }
}

function swallow(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}
