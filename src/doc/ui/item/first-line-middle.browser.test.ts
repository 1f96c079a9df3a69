/*
 * Checks that `firstLineMiddle` lands between the middles of a capital and a small letter for each
 * entry of `FONTS`, and at half the line height when there is no canvas context. `letters` reads
 * the baseline from an element laid out in the page, while the tested function works it out from
 * font metrics, so each run compares two separate calculations.
 */
import { expect, test, vi } from "vitest"
import { FONTS } from "../../../org/kit/style/font-metrics"
import { firstLineMiddle } from "./first-line-middle"

/** The middles of a small and a capital letter, measured in a name's first line. */
function letters({ fontFamily, defaultFontSize, defaultLineHeight, descendantPaddingTop }: (typeof FONTS)[string]) {
  const name = document.createElement("div")
  name.style.font = `${defaultFontSize}/${defaultLineHeight}px ${fontFamily}`
  name.style.paddingTop = `${descendantPaddingTop}px`
  // An empty inline-block stands with its bottom edge on the baseline, so its rectangle tells
  // where that is.
  name.innerHTML = '<span style="display: inline-block"></span>x'
  document.body.append(name)
  const baseline = name.firstElementChild!.getBoundingClientRect().bottom - name.getBoundingClientRect().top
  const context = document.createElement("canvas").getContext("2d")!
  context.font = getComputedStyle(name).font
  const middle = (letter: string) => baseline - context.measureText(letter).actualBoundingBoxAscent / 2
  name.remove()
  return { small: middle("x"), capital: middle("H") }
}

test.each(Object.keys(FONTS))("bullets stand beside the letters of the font %s", font => {
  const { small, capital } = letters(FONTS[font]!)
  const middle = firstLineMiddle(FONTS[font]!)
  // Offsets grow downwards, so the capital's middle is the lower bound. The half pixel allows for
  // rounding to whole pixels.
  expect(middle).toBeGreaterThanOrEqual(capital - 0.5)
  expect(middle).toBeLessThanOrEqual(small + 0.5)
})

test("where an extension refuses canvas, they stand in the middle of the line", () => {
  const [font] = Object.values(FONTS)
  const refusal = vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null)
  const middle = firstLineMiddle(font!)
  refusal.mockRestore()
  // With no padding and a line of 25 px, 12.5 becomes 12.
  expect(Math.abs(middle - font!.descendantPaddingTop - font!.defaultLineHeight / 2)).toBeLessThanOrEqual(0.5)
})
