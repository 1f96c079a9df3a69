import type { FontMetrics } from "../../../org/kit/style/font-metrics"

/**
 * Where bullet and arrow have their middle, in px from the top of a name's box: in the middle of its first line, and in
 * fonts whose letters stand high or low in their line, on the letters.
 */
export function firstLineMiddle(font: FontMetrics): number {
  const { descendantPaddingTop, defaultLineHeight } = font
  const { capital, small } = letterMiddles(font)
  const middle = descendantPaddingTop + Math.min(Math.max(capital, defaultLineHeight / 2), small)
  // Halves go up: a dot that is a little high looks right, a low one doesn't.
  return Math.ceil(middle - 0.5)
}

/** Where a capital and a small letter have their middle, from the top of their line. */
function letterMiddles({ fontWeight, defaultFontSize, fontFamily, defaultLineHeight }: FontMetrics) {
  const context = document.createElement("canvas").getContext("2d")
  // Some extensions refuse canvas, since it tells one computer from another. Firefox 115 can't measure lines.
  if (!context || !("fontBoundingBoxAscent" in TextMetrics.prototype))
    return { capital: defaultLineHeight / 2, small: defaultLineHeight / 2 }
  context.font = `${fontWeight} ${defaultFontSize} ${fontFamily}`
  const middle = (letter: string) => {
    const { fontBoundingBoxAscent, fontBoundingBoxDescent, actualBoundingBoxAscent } = context.measureText(letter)
    const above = Math.floor((defaultLineHeight - fontBoundingBoxAscent - fontBoundingBoxDescent) / 2)
    return above + fontBoundingBoxAscent - actualBoundingBoxAscent / 2
  }
  return { capital: middle("H"), small: middle("x") }
}
