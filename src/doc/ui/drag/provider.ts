import { computed } from "mobx"
import { createElement, type ReactNode } from "react"
import type { Provider } from "../../../metal/app"
import { ioc, reactor } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { getPointerData } from "../../screen/pointer"
import type { Row } from "../../screen/rows"
import { Drag, type DragStart, type DropPosition, dragPoint, dropTargets } from "./drag"
import { bulletStack } from "./drag-images"
import { dndUIState } from "./drag-state"
import { isValidDropPosition } from "./dragged-items"
import { type DropOptions, flash } from "./drop-items"
import { type DropTargetOptions, type DropTargetRenderer, DropTargetView, type Point } from "./drop-targets"
import type { DropPlace } from "./find-drop-position"
import { functionTable } from "./function-table"

declare module "../../../metal/keys" {
  interface Services {
    moving: MovingService
    "dnd:ui:state": typeof dndUIState
  }
  interface ReactorEvents {
    /** Files from outside were dropped: they are to become children of `target`, from `priority` on. */
    "Dropzone/drop": { files: File[]; target: Item; priority: number }
  }
}

/** Dragging items by mouse and finger, and dropping files on the outline. */
const dragProvider: Provider = {
  name: "doc/ui/drag",

  register(app) {
    const moving = new MovingService()
    app.resolver("moving", () => moving)
    app.resolver("dnd:ui:state", () => dndUIState)
  },
}

export default dragProvider

interface BulletDrag extends DropOptions {
  row: Row
  /** All that is dragged, in the page's order. */
  items: Item[]
  bullet: HTMLElement
  /** The press. */
  event: MouseEvent
}

/** The browser reports dragged files all the time, moving or not. */
const FILE_DRAG_INTERVAL = 100

export class MovingService {
  readonly targets = dropTargets
  readonly isValidDropPosition = isValidDropPosition
  readonly deprecated = functionTable(this)

  /** The pointer in the window during a drag. Observable. */
  get point(): Point | null {
    return dragPoint.get()
  }

  /** The same as `isMoving`, but observable. */
  get happening(): boolean {
    return isHappening.get()
  }

  isMoving(): boolean {
    return Drag.current !== undefined
  }

  /** An element that items can be dropped on while it is shown. */
  target(render: DropTargetRenderer, options: DropTargetOptions): ReactNode {
    return createElement(DropTargetView, { ...options, targets: dropTargets, render })
  }

  startDragging(start: DragStart): void {
    Drag.start(start)
  }

  startDesktopDragging({ row, items, bullet, event, ...options }: BulletDrag): void {
    const hidesBullet = !options.isSelection && !options.shouldDuplicate
    Drag.start({
      ...options,
      reference: getProjectReferenceFromDomProject(row),
      references: items.map(item => item.projectReference),
      pointer: getPointerData(event),
      origin: row,
      makeImage: () => bulletStack(bullet, items, { x: event.clientX, y: event.clientY }, hidesBullet),
    })
  }

  cancelDragging(): void {
    Drag.current?.end(false)
  }

  fileDragging(event: DragEvent): void {
    const pointer = getPointerData(event)
    const drag = Drag.current
    if (drag) {
      const { timestamp, clientX, clientY } = drag.pointer
      const hasMoved = pointer.clientX !== clientX || pointer.clientY !== clientY
      if (!hasMoved || pointer.timestamp - timestamp < FILE_DRAG_INTERVAL) return
    }
    // The bar hears of no mouse while the browser drags.
    ioc.maybe("left-bar")?.unhover()
    if (drag) drag.follow(pointer)
    else Drag.start({ references: [], pointer })
  }

  /** Without files it only ends the drag. */
  finishFileDragging(files: File[]): void {
    const drag = Drag.current
    if (!drag || drag.grabbed) return
    const { position } = drag
    drag.end(false)
    if (!files.length || !position || !("newParent" in position) || !isValidDropPosition([], position.newParent)) return
    const target = position.newParent.getItem()!
    reactor.fire("Dropzone", "drop", {
      files,
      target,
      priority: Math.min(position.newPriority, target.children.length),
    })
  }

  isNewParentValidForCurrentMove(parent: Reference): boolean {
    return Drag.current?.dragged.mayMoveUnder(parent) ?? false
  }

  /** For lists that find their own places: the drop goes there if the dragged items may. */
  offerDropPosition(place: DropPlace): void {
    Drag.current?.offer(place)
  }

  setLastFoundDropPosition(position: DropPosition | null): void {
    if (Drag.current) Drag.current.position = position
  }

  placeDropLineIfNeeded(): void {
    Drag.current?.placeDropLine()
  }

  notifyDomProjectTreeMayHaveChanged(): void {
    Drag.current?.followOutline()
  }

  /** Lights up a row that has just moved. */
  flashProject(row: Row): void {
    flash([getProjectReferenceFromDomProject(row).projectid])
  }
}

/** Computed, so that its observers run when a drag begins or ends, and not with every move. */
const isHappening = computed(() => dragPoint.get() !== null)
