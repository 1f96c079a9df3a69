import { platformFlags } from "../../../org/platform/flags"

/** Where the pointer is, the same for mouse and touch. */
export interface PointerRecord {
  clientX: number
  clientY: number
  timestamp: number
  target: Element | null
}

export function getPointerData(event: MouseEvent | TouchEvent): PointerRecord {
  const timestamp = Date.now()
  const touch = platformFlags.mobileLayout && "touches" in event ? event.touches[0] : undefined
  if (!touch) {
    const { clientX, clientY, target } = event as MouseEvent
    return { clientX, clientY, timestamp, target: target as Element | null }
  }
  return {
    clientX: touch.clientX,
    clientY: touch.clientY,
    timestamp,
    target: document.elementFromPoint(touch.clientX, touch.clientY),
  }
}
