import type { StyleRecord } from "../../../org/kit/style/style-record"
import { SMALL_SCREEN } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { withDefaultStyles } from "../item/item-styles"

const { mobileLayout } = platformFlags

export const CHILDREN_INDENT_MARGIN = mobileLayout ? 11 : 10
export const CHILDREN_INDENT_PADDING = mobileLayout ? 15 : 25

/** A tablet has its arrows left of the rows. A phone indents deep lists ever less, or no room would be left for text. */
const touchIndent = (depth: number): StyleRecord => ({
  paddingLeft: 46,
  [SMALL_SCREEN]: {
    paddingLeft: depth < 4 ? CHILDREN_INDENT_PADDING : 0,
    marginLeft: depth < 8 ? CHILDREN_INDENT_MARGIN : depth < 16 ? 3 : -1,
  },
})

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
          ...(mobileLayout && touchIndent(zoomDepth)),
          // The guide line falls under the middle of the parent's bullet.
          borderLeft: `1px solid ${theme.lineColor}`,
          ".addedToSelection &": { borderLeftColor: "transparent" },
        },
  item: ({ theme }) => ({
    // Only while it is marked: a positioned row is a layer, and each frame goes through all of them.
    "&.highlighted, &.moving, &.tapped, &.addedToSelection": { position: "relative", zIndex: 0 },
    // Far down, text leaves the sheet rather than standing in a column of single letters.
    minWidth: 160,
    ...(mobileLayout && { minWidth: 100, padding: "2px 0" }),
    "&.highlighted::before, &.moving::before, &.tapped::before": behind(theme.projectHighlightDark, {
      top: 0,
      bottom: 0,
      borderRadius: 5,
    }),
    "&.addedToSelection::before": behind(theme.selectionColor, { top: 2, bottom: -2 }),
    "body.windowBlurred &.addedToSelection::before": { backgroundColor: theme.selectionColorBlurred },
  }),
})
