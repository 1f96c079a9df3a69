import type { StyleRecord } from "../../../org/kit/style/style-record"
import { withDefaultStyles } from "../item/item-styles"

export const CHILDREN_INDENT_MARGIN = 10
export const CHILDREN_INDENT_PADDING = 25

const behind = (color: string, inset: Record<string, number>): StyleRecord => ({
  content: "''",
  position: "absolute",
  zIndex: -1,
  left: -5,
  right: -5,
  backgroundColor: color,
  "@media print": { display: "none" },
  ...inset,
})

/** When rows above come or go, the browser moves the list as a whole rather than going through all that is in it. */
const LIST_OF_ROWS = { position: "relative", contain: "layout style" }

/** The look of ordinary bullets: the base of every page. */
export const BULLET_LAYOUT_STYLES = withDefaultStyles({
  children: ({ theme, zoomDepth }) =>
    zoomDepth === 0
      ? LIST_OF_ROWS
      : {
          ...LIST_OF_ROWS,
          marginLeft: CHILDREN_INDENT_MARGIN,
          paddingLeft: CHILDREN_INDENT_PADDING,
          // The guide line falls under the middle of the parent's bullet.
          borderLeft: `1px solid ${theme.lineColor}`,
          ".addedToSelection &": { borderLeftColor: "transparent" },
        },
  item: ({ theme }) => ({
    // Only while it is marked: a positioned row is a layer, and each frame goes through all of them.
    "&.highlighted, &.moving, &.tapped, &.addedToSelection": { position: "relative", zIndex: 0 },
    // Far down, text leaves the sheet rather than standing in a column of single letters.
    minWidth: 160,
    "&.highlighted::before, &.moving::before, &.tapped::before": behind(theme.projectHighlightDark, {
      top: 0,
      bottom: 0,
      borderRadius: 5,
    }),
    "&.addedToSelection::before": behind(theme.selectionColor, { top: 2, bottom: -2 }),
    "body.windowBlurred &.addedToSelection::before": { backgroundColor: theme.selectionColorBlurred },
  }),
})
