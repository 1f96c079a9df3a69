import { bodyScopedCssText } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { BACKGROUND_COLOR_CLASSES, colorPaletteForTheme, TEXT_COLOR_CLASSES } from "../../text/kinds/colour-palette"

/** The look of items that leave the page as formatted text, whatever the user's theme and font. */
export const EXPORT_STYLES: Record<string, StyleRecord> = {
  "&": { fontFamily: "'Helvetica Neue', Arial, sans-serif", color: "#333", fontSize: "13px", lineHeight: "17px" },
  ".name,.note": { whiteSpace: "pre-wrap" },
  ul: { listStyle: "disc", margin: "0", padding: "0" },
  li: { margin: "4px 0 4px 20px", padding: "0" },
  "&>.name": { fontSize: "16px", lineHeight: "21px" },
  "&>.note": { fontSize: "13px", lineHeight: "17px" },
  "&>ul": { marginTop: "15px" },
  ".name.done": { textDecoration: "line-through", color: "#999" },
  ".note": { fontSize: "12px", color: "#666" },
}

/** The class of each text colour and highlight, with what it does. */
export const EXPORTED_COLORS: [name: string, style: string][] = Object.entries(colorPaletteForTheme()).flatMap(
  ([index, { text, highlightBackground, highlightText }]) => [
    [`${TEXT_COLOR_CLASSES[index]}`, `color: ${text}`],
    [`${BACKGROUND_COLOR_CLASSES[index]}`, `background-color: ${highlightBackground}; color: ${highlightText}`],
  ],
)

/** The same rules for the head of an exported file, with the colours that the file needs. */
export function exportStylesheetText(body = ""): string {
  const colors = EXPORTED_COLORS.filter(([name]) => body.includes(` ${name}"`))
  return [
    ...Object.entries(EXPORT_STYLES).map(([selector, record]) => bodyScopedCssText(selector, record)),
    ...colors.map(([name, style]) => `.${name} { ${style}; }`),
  ].join("\n      ")
}
