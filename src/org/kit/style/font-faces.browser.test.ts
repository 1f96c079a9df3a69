/*
 * Measures one phrase on a canvas in each offered font set; two equal widths would mean that one
 * set fell back to the face of another.
 */
import { expect, test } from "vitest"
import { supplyFonts } from "./font-faces"
import { FONT_OPTIONS, getFont } from "./font-metrics"

test("every font set looks like itself on a machine that has none of the families", async () => {
  const widths = new Map<string, number>()
  const context = document.createElement("canvas").getContext("2d")!
  for (const { name } of FONT_OPTIONS) {
    const { fontFamily, fontWeight } = getFont(name)
    await supplyFonts(fontFamily)
    const font = `${fontWeight} 40px ${fontFamily}`
    // A new style sheet loads no font file by itself and a canvas doesn't wait for one, so the
    // face must be there before measuring.
    await document.fonts.load(font, "Quick brown foxes")
    context.font = font
    widths.set(name, context.measureText("Quick brown foxes").width)
  }
  expect(new Set(widths.values()).size).toBe(FONT_OPTIONS.length)
})
