import { bodyScopedCssText } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"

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

/** The same rules for the head of an exported file. */
export function exportStylesheetText(): string {
  return Object.entries(EXPORT_STYLES)
    .map(([selector, record]) => bodyScopedCssText(selector, record))
    .join("\n      ")
}
