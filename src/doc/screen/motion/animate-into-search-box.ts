import { COLOR_GRAY_1 } from "../../../org/kit/style/colors"
import { cloneForCrossfade, crossfade } from "./crossfade"
import { timings } from "./transition"

/** A clicked tag flies into the search box. */
export async function animateIntoSearchBox(element: HTMLElement): Promise<void> {
  const box = document.querySelector(".searchBoxInput")?.getBoundingClientRect()
  if (!box) return
  const source = cloneForCrossfade(element, { lineHeight: `${element.getBoundingClientRect().height}px` })
  const target = cloneForCrossfade(element, {
    fontSize: "13px",
    lineHeight: "16px",
    fontWeight: "normal",
    color: COLOR_GRAY_1,
  })
  if (source) source.element.style.background = "transparent"
  if (target) Object.assign(target.rect, { x: box.left + 32, y: box.top + 8 })
  await crossfade(source, target, timings.tagSearch)
}
