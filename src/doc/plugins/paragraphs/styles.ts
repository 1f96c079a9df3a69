import { important } from "../../../org/kit/style/css-class"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"

/** Cards and columns have their own spacing, and their own places for bullet, arrow and menu. */
const IN_LIST = "&:not(.boardColumn, .boardCard, .dashboard-card)"
const BELOW_TITLE = ".project.root > .children"

export function putTextStyles(theme: Theme, font: FontMetrics): void {
  /** Bullet, arrow and menu stand at the middle of the first line. They inherit the name's font size. */
  const controls = (lineHeight: number): StyleRecord => {
    const top = (size: number) => `calc(${font.descendantPaddingTop - size / 2}px + ${lineHeight / 2}em)`
    return {
      "> .bullet": { top: top(18) },
      "> .expand": { top: top(20) },
      "> .itemMenu": { top: top(24) },
      "&:not(:hover) > .bullet:not(.diamond)": { opacity: 0 },
    }
  }
  const heading = (fontSize: string): StyleRecord => ({
    "&:not(.boardColumn) > .name": { fontSize, lineHeight: 1.375 },
    "> .name": { fontWeight: "bold" },
    [IN_LIST]: { marginTop: 24, "> .name": { marginBottom: 8, ...controls(1.375) } },
    // The note belongs to its heading, so the space goes below it.
    [`${IN_LIST}.noted`]: { "> .name": { marginBottom: 0 }, "> .notes": { marginBottom: 5 } },
  })

  putGlobalStyle(`${BELOW_TITLE} .header1`, heading("1.6em"))
  putGlobalStyle(`${BELOW_TITLE} .header2`, heading("1.3em"))
  putGlobalStyle(`${BELOW_TITLE} .paragraph`, {
    "> .name > .content, > .notes > .content": { lineHeight: 1.5 },
    [IN_LIST]: {
      marginTop: 8,
      marginBottom: 8,
      "> .name": { lineHeight: 1.5, ...controls(1.5) },
      "> .children": { marginTop: 8 },
    },
  })
  // Without its bullet and arrow nothing would show that a row hides children.
  putGlobalStyle(`${BELOW_TITLE} .keeps-controls`, {
    "> .name > .bullet.keep-bullet": { opacity: important(1) },
    "> .name > .expand:has(+ .keep-bullet):not(:hover)": { color: theme.arrowColor },
  })
}
