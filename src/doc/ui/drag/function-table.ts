/*
 * Turns calls with positional arguments into calls on the one `MovingService` it is given, and
 * keeps no state of its own. The two ways to start a drag gather their arguments into the object
 * that the service takes; most other entries pass straight through. Arming a long press goes round
 * the service, and the drag state is handed out as it is.
 */
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import type { PointerRecord } from "../../screen/pointer"
import type { Row } from "../../screen/rows"
import { dndUIState } from "./drag-state"
import { armLongPress } from "./long-press"
import type { MovingService } from "./provider"

/** The service's functions as older features call them: by arguments in their order. */
export function functionTable(moving: MovingService) {
  // `MovingService` builds this table while its own fields are being set. `isValidDropPosition` is
  // read at that moment, so its field must stay above `deprecated`; the arrow functions look their
  // methods up when called.
  return {
    startDragging(
      reference: Reference,
      references: Reference[],
      pointer: PointerRecord,
      hidden?: HTMLElement | null,
      isSelection = false,
      shouldDuplicate = false,
      origin?: Element | null,
      shouldMirror = false,
    ): void {
      // The element itself serves as the drag image: it stays where it is, and removing the image
      // only clears its inline `visibility`.
      const showAgain = (element: HTMLElement) => () => ({
        element,
        move() {},
        remove: () => void (element.style.visibility = ""),
      })
      moving.startDragging({
        reference,
        references,
        pointer,
        origin: origin ?? reference.getElement() ?? undefined,
        isSelection,
        shouldDuplicate,
        shouldMirror,
        makeImage: hidden ? showAgain(hidden) : undefined,
      })
    },
    startDesktopDragging(
      row: Row,
      rows: Row[],
      bullet: HTMLElement,
      event: MouseEvent,
      isSelection = false,
      shouldDuplicate = false,
      shouldMirror = false,
    ): void {
      // A row whose reference yields no item drops out, so three rows may give two items.
      const items = rows.flatMap(each => getProjectReferenceFromDomProject(each).getItem() ?? [])
      moving.startDesktopDragging({ row, items, bullet, event, isSelection, shouldDuplicate, shouldMirror })
    },
    // Handles one touch that has already begun, whereas the function of this name in
    // `long-press.ts` installs the listener.
    setupMobileDragging: (event: TouchEvent) => armLongPress(event, ".page .content"),
    fileDragging: (event: DragEvent) => moving.fileDragging(event),
    finishFileDragging: (files: File[]) => moving.finishFileDragging(files),
    cancelDragging: () => moving.cancelDragging(),
    isMoving: () => moving.isMoving(),
    isNewParentValidForCurrentMove: (parent: Reference) => moving.isNewParentValidForCurrentMove(parent),
    isValidDropPosition: moving.isValidDropPosition,
    setLastFoundDropPosition: (...place: Parameters<MovingService["setLastFoundDropPosition"]>) =>
      moving.setLastFoundDropPosition(...place),
    placeDropLineIfNeeded: () => moving.placeDropLineIfNeeded(),
    notifyDomProjectTreeMayHaveChanged: () => moving.notifyDomProjectTreeMayHaveChanged(),
    flashProject(rows: Row[]): void {
      for (const row of rows) moving.flashProject(row)
    },
    dndUIState,
  }
}
