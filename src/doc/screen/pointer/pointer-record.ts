import { platformFlags } from "../../../org/platform/flags"

/** Where the pointer is, the same for mouse and touch. */
export interface PointerRecord {
  clientX: number
  clientY: number
  timestamp: number
  target: Element | null
  /** A finger. Tablets may have a mouse, too. */
  isTouch?: boolean
}

export function getPointerData(event: MouseEvent | TouchEvent): PointerRecord {
  const touch = platformFlags.mobileLayout && "touches" in event ? event.touches[0] : undefined
  const { clientX, clientY } = touch ?? (event as MouseEvent)
  const target = touch ? document.elementFromPoint(clientX, clientY) : (event.target as Element | null)
  return { clientX, clientY, timestamp: Date.now(), target, isTouch: touch !== undefined }
}
