import { useLayoutEffect } from "react"
import { Platform } from "../../platform/ports"

/** Keeps the page from scrolling while the flag holds. Locks aren't counted: the first to let go frees the page. */
export function useScrollLock(locked: boolean): void {
  useLayoutEffect(() => {
    if (locked) Platform.scroll.disable()
    else Platform.scroll.enable()
  }, [locked])
  useLayoutEffect(() => () => Platform.scroll.enable(), [])
}
