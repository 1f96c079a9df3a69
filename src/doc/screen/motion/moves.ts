/*
 * Moves, fades and slides elements by describing a first and a last look, which `animate` turns
 * into a CSS transition. Slides also pass through `withRowsBelow`, which animates the bottom
 * margin alongside so that the layout follows. Inline opacity and transform are cleared at the
 * end, so a lasting change is up to the caller. When stillness is preferred, the promises resolve
 * without any style being touched.
 */
import { nextFrame, prefersStillness, transition } from "./transition"

export interface Offset {
  dx: number
  dy: number
}

type Styles = Partial<Record<"opacity" | "transform" | "transition" | "willChange" | "transformOrigin", string>>

const translate = ({ dx, dy }: Offset) => `translate(${dx}px, ${dy}px)`

/** Sets the first look, waits a frame when that look must show, moves to the last one and leaves no style behind. */
async function animate(
  element: HTMLElement,
  duration: number,
  { before = {}, showBefore = false, after }: { before?: Styles; showBefore?: boolean; after: Styles },
): Promise<void> {
  if (prefersStillness()) return
  Object.assign(element.style, before)
  if (showBefore) await nextFrame()
  // Only these two are animated; anything else in `after` would apply at once. They share one
  // duration because the first end reported on the element finishes the wait for both.
  const moving = Object.keys(after).filter(name => name === "opacity" || name === "transform")
  await transition(
    element,
    () => {
      element.style.transition = moving.map(name => `${name} ${duration}ms`).join(", ")
      Object.assign(element.style, after)
    },
    duration + 100,
  )
  // The element falls back to its stylesheet look, so after `fadeOut` it shows again unless the
  // caller hides or removes it.
  Object.assign(element.style, { transform: "", opacity: "", transition: "", willChange: "" })
}

export const appear = (element: HTMLElement, offset: Offset, duration = 5000) =>
  animate(element, duration, {
    before: { transform: translate(offset), opacity: "0" },
    showBefore: true,
    after: { transform: "translate(0, 0)", opacity: "1" },
  })

/**
 * Without a first look it starts from however the element looks now.
 */
export const disappear = (element: HTMLElement, offset: Offset, duration = 5000) =>
  animate(element, duration, { after: { transform: translate(offset), opacity: "0" } })

export const fadeIn = (element: HTMLElement, duration = 5000) =>
  animate(element, duration, { before: { opacity: "0" }, showBefore: true, after: { opacity: "1" } })

export const fadeOut = (element: HTMLElement, duration = 5000) =>
  animate(element, duration, { before: { opacity: "1" }, showBefore: true, after: { opacity: "0" } })

/**
 * Scaling from the top left corner keeps the upper edge in place while the height shrinks or
 * grows.
 */
const sliding: Styles = { transformOrigin: "0 0", willChange: "transform, opacity" }

export const slideUp = (element: HTMLElement, duration = 5000) =>
  withRowsBelow(element, duration, "close", {
    before: { ...sliding, transform: "none" },
    after: { opacity: "0", transform: "scale(0.2, 0)" },
  })

export const slideDown = (element: HTMLElement, duration = 5000) =>
  withRowsBelow(element, duration, "open", {
    before: { ...sliding, opacity: "0", transform: "scale(0.2, 0)" },
    after: { opacity: "1", transform: "scale(1, 1)" },
  })

/** What stands below closes up, or makes room, while the element slides. Else it would jump at the end. */
async function withRowsBelow(
  element: HTMLElement,
  duration: number,
  gap: "open" | "close",
  looks: Parameters<typeof animate>[2],
): Promise<void> {
  if (prefersStillness()) return
  // A transform leaves the layout alone, so a negative margin has to pull up what follows. At a
  // height of 80 px, closing runs from 0 to -80px and opening the other way round.
  const margins = ["0", `${-element.offsetHeight}px`]
  if (gap === "open") margins.reverse()
  // The margin starts before the transition does and so may end sooner; the fill holds its last
  // value until the cancel below.
  const below = element.animate({ marginBottom: margins }, { duration, easing: "ease", fill: "both" })
  await animate(element, duration, looks)
  below.cancel()
}

/**
 * The shift is dropped at the end, so the element returns to its old place unless the page has
 * been redrawn by then.
 */
export const move = (element: HTMLElement, offset: Offset, duration = 5000) =>
  animate(element, duration, { after: { transform: translate(offset) } })

export const moveFrom = (element: HTMLElement, offset: Offset, duration = 5000) =>
  animate(element, duration, {
    before: { transform: translate(offset) },
    showBefore: true,
    after: { transform: "none" },
  })

/**
 * All slide at the same time, and the same array comes back once the last has finished.
 */
export async function slideUpAll(elements: HTMLElement[], duration = 5000): Promise<HTMLElement[]> {
  await Promise.all(elements.map(element => slideUp(element, duration)))
  return elements
}
