/*
 * Keeps one flag for a drag under way and, on the mobile layout, swallows touchstart and touchend
 * on the body for as long as the flag is on.
 */
import { platformFlags } from "../../../org/platform/flags"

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
    if (on) document.body.addEventListener(type, swallow, { passive: false })
    else document.body.removeEventListener(type, swallow)
  }
}

function swallow(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}
