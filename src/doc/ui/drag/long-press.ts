import { getCurrentlyFocusedContentOrInput } from "../../../editor/content"
import { hooks } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { getPointerData } from "../../screen/pointer"
import { getProject } from "../../screen/rows"
import { itemOf } from "../window/reveal-row"
import { Drag } from "./drag"
import { nameCopy } from "./drag-images"

const LONG_PRESS = 400
/** On a page that draws more slowly than this, the end of a tap comes late, and the tap would pass for a long press. */
const LONGEST_FRAME = 200

let isArmed = false

/** On a touch screen, a finger that rests on a name among the given contents picks its item up. */
export function setupMobileDragging(selector: string): void {
  const { android, chrome } = platformFlags
  if (android && !chrome) return
  // Only of a touch that began under a listener which isn't passive can the scrolling be prevented later.
  window.addEventListener("touchstart", event => armLongPress(event, selector), { passive: false })
}

export function armLongPress(event: TouchEvent, selector: string): void {
  const content = (event.target as Element).closest?.<HTMLElement>(selector)
  if (content && !isArmed && event.touches.length === 1) arm(event, content)
}

/** Only while a finger rests: frames asked for all the time would keep the phone from ever being idle. */
function watchFrames(signal: AbortSignal, onSlowFrame: () => void, last = performance.now()) {
  requestAnimationFrame(now => {
    if (signal.aborted) return
    if (now - last >= LONGEST_FRAME) onSlowFrame()
    else watchFrames(signal, onSlowFrame, now)
  })
}

function arm(event: TouchEvent, content: HTMLElement) {
  const row = getProject(content)
  const item = row && itemOf(row)
  if (!row || !item || row.matches(".selected:not(.boardColumn)") || content.closest(".name")?.parentElement !== row)
    return
  if (
    getCurrentlyFocusedContentOrInput() ||
    (event.target as Element).closest(".contentTag, .contentLink, .template > button")
  )
    return
  const reference = item.projectReference
  if (reference.isInReadOnlyTree() || !hooks("item:is-draggable", item, true)) return

  const listeners = new AbortController()
  const disarm = () => {
    isArmed = false
    listeners.abort()
    clearTimeout(timer)
  }
  const pickUp = () => {
    disarm()
    if (!row.isConnected) return
    const pointer = getPointerData(event)
    Drag.start({ reference, references: [reference], pointer, origin: row, makeImage: () => nameCopy(row, item) })
  }
  isArmed = true
  if (platformFlags.android) watchFrames(listeners.signal, disarm)
  // One more turn lets a move or an end arrive that was waiting behind the timer.
  let timer = setTimeout(() => (timer = setTimeout(pickUp)), LONG_PRESS)
  for (const type of ["touchmove", "touchend", "touchcancel"]) {
    content.addEventListener(type, disarm, { passive: true, signal: listeners.signal })
  }
}
