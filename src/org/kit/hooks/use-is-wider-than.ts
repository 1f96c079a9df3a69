import { useState } from "react"
import { useWindowResize } from "./use-window-resize"

/** Whether the page is at least so many pixels wide. */
export function useIsWiderThan(width: number): boolean {
  // The body may not be laid out yet; 15 px stand for its scroll bar.
  const [wider, setWider] = useState(() => window.innerWidth - 15 >= width)
  useWindowResize(() => setWider(document.body.clientWidth >= width))
  return wider
}
