import { disappear } from "./moves"
import { nextFrame, prefersStillness, transition } from "./transition"

export interface CrossfadeCopy {
  element: HTMLElement
  /** In page coordinates. */
  rect: { x: number; y: number; width: number; height: number }
  fontSize: number
  lineHeight: number
}

const textStyles = [
  "fontSize",
  "fontFamily",
  "fontWeight",
  "fontStyle",
  "color",
  "letterSpacing",
  "lineHeight",
] as const
type Style = (typeof textStyles)[number] | "width"
export type CrossfadeOverrides = Partial<Record<Style, string>>

/** A detached copy of an element with the look that it has now, ready to fly over the page. */
export function cloneForCrossfade(
  element: HTMLElement | null | undefined,
  overrides: CrossfadeOverrides = {},
): CrossfadeCopy | undefined {
  if (!element) return undefined
  const { left, top, width, height } = element.getBoundingClientRect()
  if (width === 0 && height === 0) return undefined
  const computed = getComputedStyle(element)
  const look = (style: Style) => overrides[style] ?? computed[style]
  const copy = element.cloneNode(true) as HTMLElement
  copy.removeAttribute("id")
  for (const style of textStyles) copy.style[style] = look(style)
  Object.assign(copy.style, { maxWidth: look("width"), padding: "0", margin: "0", zIndex: "1000" })
  const fontSize = Math.round(Number.parseFloat(look("fontSize")))
  return {
    element: copy,
    rect: {
      x: left + Number.parseFloat(computed.paddingLeft),
      y: top + Number.parseFloat(computed.paddingTop) + window.scrollY,
      width,
      height,
    },
    fontSize,
    lineHeight: Math.round(Number.parseFloat(look("lineHeight"))) || fontSize,
  }
}

/** Lets the source copy fly and fade into the target copy, which grows out of it. */
export async function crossfade(
  source: CrossfadeCopy | undefined,
  target: CrossfadeCopy | undefined,
  duration = 5000,
): Promise<void> {
  if (!source || prefersStillness()) return
  if (!target) {
    place(source.element, source.rect.x, source.rect.y)
    await disappear(source.element, { dx: 0, dy: 0 }, duration)
    await nextFrame()
    source.element.remove()
    return
  }
  const from = source.rect
  const to = target.rect
  const grow = target.fontSize / source.fontSize
  const targetIsEmpty = to.width === 0 || to.height === 0
  const sourceIsEmpty = from.width === 0 || from.height === 0
  // The target's place is measured before the page scrolls to the top.
  const targetTop = to.y + window.scrollY
  const startX = sourceIsEmpty ? to.x : from.x
  const timed = { opacity: "1", transition: `opacity ${duration}ms, transform ${duration}ms`, transformOrigin: "0 20%" }
  Object.assign(source.element.style, timed)
  Object.assign(target.element.style, timed, { transform: `scale(${1 / grow})` })
  place(source.element, from.x, from.y)
  place(target.element, startX, from.y)
  const fly = async (element: HTMLElement, last: Partial<CSSStyleDeclaration>) => {
    await transition(element, () => Object.assign(element.style, last), duration + 100)
    // It covers the real one for a frame more: nobody waits for that, or the page would show as it was before.
    void nextFrame().then(() => element.remove())
  }
  await Promise.all([
    fly(source.element, {
      opacity: "0",
      transform: `translate(${targetIsEmpty ? 0 : to.x - from.x}px, ${targetTop - from.y}px) scale(${targetIsEmpty ? 0.5 : grow})`,
    }),
    fly(target.element, { transform: `translate(${to.x - startX}px, ${targetTop - from.y}px)` }),
  ])
}

function place(element: HTMLElement, x: number, y: number) {
  Object.assign(element.style, { position: "absolute", left: `${x}px`, top: `${y}px` })
  document.body.append(element)
}
