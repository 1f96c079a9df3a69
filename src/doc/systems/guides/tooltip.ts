import { cssClass, cssKeyframes, important } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { isWriting } from "../../../org/platform/user-acts"
import { GUIDE_ITEM_REFERENCES } from "../../../org/ports/guides"
import type { GuideActions } from "../../model/guide"
import { BEAT, rowsOf, sleep } from "./outline-actions"
import { LAYERS, overlayLook } from "./screens"

const GROUND = "#1d2b36"
// In pixels.
const ARROW = 7
const BOB = 10
const HEIGHT = 50
const WINDOW_MARGIN = 8

let remove: (() => void) | undefined

/** Points at a bullet, or at whatever a selector finds, until the user does anything. */
export async function showTooltip(action: GuideActions["tooltip"]): Promise<void> {
  const { text, placement = "bottom", fixed } = action
  // Waits until the user has stopped typing: the next key, or saving the last one, would close the tooltip at once.
  do await sleep(BEAT)
  while (isWriting(2 * BEAT))

  const anchor = findAnchor(action)
  if (!anchor) return
  if (!anchor.getClientRects().length) {
    console.log("no tooltip offset")
    return
  }

  removeTooltip()
  anchor.classList.add(anchorClass)
  // A tour would wait for ever for a click on something that the user can't see.
  anchor.scrollIntoView({ block: "nearest" })
  const bubble = document.createElement("span")
  bubble.textContent = text.replaceAll(":click", platformFlags.mobileLayout ? "Tap" : "Click")
  const tooltip = Object.assign(document.createElement("div"), { id: "guideTooltip", role: "status" })
  tooltip.className = tooltipClass(placement === "top")
  tooltip.style.position = fixed ? "fixed" : "absolute"
  tooltip.append(bubble)
  document.body.append(tooltip)

  const place = () => {
    if (!anchor.isConnected) return
    const rect = anchor.getBoundingClientRect()
    const x = rect.left + rect.width / 2
    const y = placement === "top" ? rect.top : rect.bottom
    tooltip.style.left = `${x + (fixed ? 0 : window.scrollX)}px`
    tooltip.style.top = `${y + (fixed ? 0 : window.scrollY)}px`
    // The arrow stays at the point, and the bubble inside the window. At a row's start it keeps off the next row's text.
    const width = bubble.offsetWidth
    const left = anchor.matches(".bullet, .expand") ? x - width + 2 * ARROW : x - width / 2
    const rightmost = document.documentElement.clientWidth - WINDOW_MARGIN - width
    bubble.style.left = `${Math.max(WINDOW_MARGIN, Math.min(left, rightmost)) - x}px`
  }
  place()
  window.addEventListener("resize", place)
  // A side bar moves the page along, and a longer text moves the rows below it.
  const layout = new ResizeObserver(place)
  layout.observe(document.body)
  remove = () => {
    tooltip.remove()
    window.removeEventListener("resize", place)
    layout.disconnect()
    anchor.classList.remove(anchorClass)
  }
}

export function removeTooltip(): void {
  remove?.()
  remove = undefined
}

const anchorClass = cssClass({
  scrollMarginBottom: HEIGHT,
  // Arrows and some bullets show only under the pointer.
  opacity: important(1),
  "&.expand": { color: important("inherit"), "> svg": { display: important("block") } },
})

function findAnchor({ selector, target }: GuideActions["tooltip"]): Element | null | undefined {
  if (selector) return document.querySelector(selector)
  const reference = target ? GUIDE_ITEM_REFERENCES.get(target) : undefined
  return reference && rowsOf(reference)[0]?.querySelector(".bullet")
}

function tooltipClass(isAbove: boolean): string {
  const fade = cssKeyframes({ "0%": { opacity: 0 } })
  const bob = cssKeyframes({ "50%": { transform: `translateY(${BOB}px)` } })
  const side = isAbove ? "bottom" : "top"
  return cssClass({
    ...overlayLook,
    zIndex: LAYERS.tooltip,
    pointerEvents: "none",
    // Sets bubble and arrow off from a dark page.
    filter: "drop-shadow(0 0 1px #fff) drop-shadow(0 0 0.5px #fff)",
    marginTop: isAbove ? -BOB : 0,
    animation: `${fade} 1s, ${bob} 1s ease-in-out infinite`,
    "@media (prefers-reduced-motion: reduce)": { animation: "none" },
    "@media print": { display: "none" },
    // It would show above a dialog, which keeps the page from scrolling.
    "[style*='overflow: hidden'] > &": { visibility: "hidden" },
    "&::after": {
      content: "''",
      position: "absolute",
      left: -ARROW,
      [side]: -ARROW + 1,
      border: `${ARROW}px solid transparent`,
      [isAbove ? "borderTopColor" : "borderBottomColor"]: GROUND,
    },
    "> span": {
      position: "absolute",
      [side]: ARROW,
      padding: "7px 12px",
      borderRadius: 6,
      background: GROUND,
      color: "#fff",
      fontSize: 14,
      lineHeight: "18px",
      whiteSpace: "nowrap",
    },
  })
}
