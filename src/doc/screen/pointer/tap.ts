import { platformFlags } from "../../../org/platform/flags"

type TapHandler = (this: HTMLElement, event: Event) => void

const TOLERANCE = 10

/** A tap on any element that matches, now and later; a finger that scrolls doesn't tap. */
export function onTap(selector: string, handler: TapHandler): void {
  let moved = false
  let first: Touch | undefined

  const on = (type: string, react: (element: HTMLElement, event: TouchEvent) => void) =>
    document.addEventListener(
      type,
      event => {
        const element = event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null
        if (element) react(element, event as TouchEvent)
      },
      { passive: type !== "touchend" },
    )

  on("touchstart", (element, event) => {
    moved = false
    first = event.touches[0]
    element.classList.add("tapped")
  })
  on("touchmove", (element, event) => {
    const touch = event.touches[0]
    const distance = first && touch ? Math.hypot(touch.screenX - first.screenX, touch.screenY - first.screenY) : 0
    if (!platformFlags.android && distance <= TOLERANCE) return
    moved = true
    element.classList.remove("tapped")
  })
  on("touchend", (element, event) => {
    element.classList.remove("tapped")
    // Whoever has used the touch, such as a drag that ends where it began, prevents the click after it.
    if (!moved && !event.defaultPrevented) handler.call(element, event)
  })
  on("touchcancel", element => element.classList.remove("tapped"))
}

/** A tap on touch screens, a click elsewhere. */
export function onClickOrTap(selector: string, { event: handler }: { event?: TapHandler }): void {
  if (!handler) return
  if (platformFlags.mobileLayout) {
    onTap(selector, function (event) {
      // The click that follows a tap would hit whatever the handler has moved under the finger.
      if (event.cancelable) event.preventDefault()
      handler.call(this, event)
    })
    return
  }
  document.addEventListener("click", event => {
    const element = event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null
    if (element) handler.call(element, event)
  })
}
