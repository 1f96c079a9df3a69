import type { RefObject } from "react"

/** A handler for clicks anywhere in the document: it calls back for those outside the element. */
export function useClickOutside<E extends { target: EventTarget | null }>(
  element: RefObject<HTMLElement | null>,
  callback: (event: E) => void,
): (event: E) => void {
  return event => {
    if (element.current && !element.current.contains(event.target as Node | null)) callback(event)
  }
}
