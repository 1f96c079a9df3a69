import type { KeyboardEvent } from "react"

/** Enter and the space bar press a control that isn't a button by itself. */
export function clickByKey(event: KeyboardEvent<HTMLElement>): void {
  if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return
  event.preventDefault()
  event.currentTarget.click()
}
