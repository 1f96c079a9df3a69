import { focusRing } from "../../../org/kit/style/focus-ring"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import {
  BOARD_COLUMN_GAP,
  BOARD_COLUMN_WIDTH,
  BOARD_SEARCH_COLUMN_WIDTH,
  SMALL_SCREEN,
} from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { firstLineMiddle } from "../item/first-line-middle"
import { combineStyles, type ItemStyles, type StyleContext } from "../item/item-styles"
import { BULLET_RING_BORDER, OVERHANG, TOUCH_CHEVRON } from "../item/row-styles"
import { BULLET_LAYOUT_STYLES, CHILDREN_INDENT_MARGIN } from "./bullet-styles"

const { mobileLayout } = platformFlags
const GAP = BOARD_COLUMN_GAP
const BULLET_ROOM = 28

type Look = (context: StyleContext) => StyleRecord

/** The looks of the board, a column, a card, and all that is inside a card. */
const byLevel =
  (...looks: (Look | undefined)[]): Look =>
  context =>
    looks[Math.min(context.contextDepth, 3)]?.(context) ?? {}

/** The board is the page's root. */
const isZoomed = ({ zoomDepth, contextDepth }: StyleContext) => zoomDepth === contextDepth

// A name and a note have a class of their own beside the layout's: "&.name" and "&.notes" outweigh it.
const boardLayer: Partial<ItemStyles> = {
  item: byLevel(board, column, card, insideCard),
  children: byLevel(strip, cards, listInCard, listInCard),
  nameContainer: byLevel(boardName, columnName, cardName, () => hoverArea),
  noteContainer: byLevel(
    context => (isZoomed(context) ? { "&.notes": { flex: "none", maxHeight: "30%", overflowY: "auto" } } : {}),
    () => ({ "&.notes": { flex: "none", margin: `0 ${GAP}px 8px`, paddingLeft: 0, ...atMost("25vh") } }),
    () => ({ "&.notes": { marginLeft: 0, paddingLeft: 8 } }),
  ),
}

const searchLayer: Partial<ItemStyles> = {
  item: byLevel(undefined, () => ({
    "&.boardColumn": {
      contentVisibility: "visible",
      flexBasis: "auto",
      minWidth: BOARD_SEARCH_COLUMN_WIDTH,
      maxWidth: 400 + 2 * GAP,
    },
  })),
}

/** The look of a board and of all inside it, other boards too. */
export const BOARD_LAYOUT_STYLES = combineStyles(BULLET_LAYOUT_STYLES, boardLayer)
export const SEARCHED_BOARD_STYLES = combineStyles(BOARD_LAYOUT_STYLES, searchLayer)

const button = (theme: Theme): StyleRecord => ({
  all: "unset",
  boxSizing: "border-box",
  display: "flex",
  flex: "none",
  alignItems: "center",
  justifyContent: "center",
  borderRadius: 4,
  color: theme.gray3,
  cursor: "pointer",
  ...focusRing,
  "@media print": { display: "none" },
})

/** Paper doesn't scroll. */
const unclipped = { overflow: "visible", height: "auto", maxHeight: "none" }

/** A column is no higher than the window, so a text as long as that would push its cards out of reach. */
const atMost = (maxHeight: string): StyleRecord => ({ maxHeight, overflowY: "auto", "@media print": unclipped })

function board(context: StyleContext): StyleRecord {
  if (!isZoomed(context)) return {}
  return {
    display: "flex",
    flexDirection: "column",
    height: "100%",
    "@media print": { display: "block", height: "auto" },
  }
}

function boardName(context: StyleContext): StyleRecord {
  if (!isZoomed(context)) return { "> .content": { paddingRight: 16 } }
  return {
    "&.name": { flex: "none", fontSize: 18, fontWeight: "normal" },
    // The header shows the board's name, so this one is hidden until the caret comes here by key. It takes no room even
    // then: a click that ends it would miss its target, which moved up between press and release.
    "@media screen": {
      "&.name:not(:focus-within)": { height: 0, marginBottom: 0, overflow: "hidden" },
      "&.name:focus-within": {
        position: "absolute",
        left: "var(--page-padding-left)",
        right: "var(--page-padding-right)",
        // Above the button that a search for a day puts on top of the columns.
        ...(!mobileLayout && { top: 72 }),
        transform: "translateY(-100%)",
      },
    },
  }
}

function strip(context: StyleContext): StyleRecord {
  const { theme } = context
  const place = isZoomed(context)
    ? {
        flex: "1 1 0",
        minHeight: 0,
        margin: "0 calc(-1 * var(--page-padding-right)) 0 calc(-1 * var(--page-padding-left))",
        paddingLeft: mobileLayout ? 0 : CHILDREN_INDENT_MARGIN + 24,
      }
    : {
        maxHeight: "max(60vh, 240px)",
        // The first column stays in line with the board's bullet.
        width: "var(--strip-width)",
        margin: "8px 0 8px calc(-1 * var(--strip-indent))",
        paddingLeft: mobileLayout ? 0 : `calc(var(--strip-indent) + ${CHILDREN_INDENT_MARGIN}px)`,
      }
  return {
    marginLeft: undefined,
    [SMALL_SCREEN]: {},
    borderLeft: "none",
    display: "flex",
    boxSizing: "border-box",
    overflow: "auto hidden",
    ...place,
    ...(mobileLayout && { scrollSnapType: "x proximity" }),
    "&::-webkit-scrollbar": { height: 10 },
    "&:not(:hover)::-webkit-scrollbar-thumb": { backgroundColor: "transparent" },
    "> .addColumnButton": {
      ...button(theme),
      width: 48,
      height: 48,
      margin: 24,
      scrollSnapAlign: "start",
      "&:hover": { backgroundColor: theme.gray7 },
    },
    "@media print": { ...unclipped, flexWrap: "wrap", width: "auto", margin: 0, paddingLeft: 0 },
  }
}

function column(context: StyleContext): StyleRecord {
  const { theme } = context
  const border = `1px solid ${theme.gray6}`
  return {
    display: "flex",
    flexDirection: "column",
    flex: `0 0 ${BOARD_COLUMN_WIDTH}px`,
    padding: 0,
    boxSizing: "border-box",
    overflow: "hidden",
    backgroundColor: theme.pageBackground,
    borderRight: border,
    // Columns that were scrolled past stay in the page, where each would make every letter dearer. Those of a nested
    // board give it its height, so the browser can't skip them.
    ...(isZoomed(context) ? { contentVisibility: "auto" } : { borderLeft: border, marginRight: -1 }),
    ...(mobileLayout && { scrollSnapAlign: "start", [SMALL_SCREEN]: { flexBasis: "90vw", scrollSnapAlign: "center" } }),
    "&.references": { borderLeft: border },
    "&.highlighted::before, &.moving::before, &.tapped::before": {},
    "& > .name > .nameHoverButtons": {
      flexDirection: "column",
      alignItems: "flex-end",
      left: -3,
      minWidth: 0,
      paddingLeft: 0,
    },
    ".addCardButton": {
      ...button(theme),
      width: `calc(100% - ${2 * GAP}px)`,
      margin: `8px ${GAP}px`,
      padding: 16,
      "&:hover": { backgroundColor: theme.gray7 },
    },
    "> .expandColumnButton": {
      ...button(theme),
      justifyContent: "flex-start",
      gap: 8,
      margin: `8px ${GAP}px`,
      fontSize: "0.9em",
      "&:hover": { color: theme.gray2 },
    },
    "@media print": { ...unclipped, display: "block", contentVisibility: "visible" },
  }
}

function columnName(context: StyleContext): StyleRecord {
  const { font } = context
  const line = isZoomed(context) ? font.selectedNameLineHeight : font.defaultLineHeight
  return {
    "&.name": {
      flex: "none",
      margin: `0 ${GAP}px 0 0`,
      padding: `8px 0 8px ${GAP}px`,
      fontSize: isZoomed(context) ? font.selectedNameFontSize : font.defaultFontSize,
      lineHeight: `${line}px`,
    },
    "&.name > .content": {
      minHeight: line,
      paddingRight: BULLET_ROOM,
      boxSizing: "border-box",
      ...atMost(isZoomed(context) ? "40vh" : "25vh"),
    },
    "&.name > .expand": { left: mobileLayout ? 4 : 10, top: 8 + line / 2 - 10, ...(mobileLayout && { opacity: 0.3 }) },
    "&.name > .itemMenu": { top: 8 + line / 2 - 12 },
    "&.name > .nameHoverButtons": { top: 8 + line / 2 - 17, transform: "none" },
    ...ringBullet(context.theme, 8 + line / 2, { backgroundColor: context.theme.gray7, borderRadius: 18 }),
  }
}

/** At the right end of a name, with a halo under the pointer. */
function ringBullet(theme: Theme, middle: number, halo: StyleRecord): StyleRecord {
  return {
    "&.name > .bullet.bullet": {
      left: "auto",
      right: 4,
      top: middle - 9,
      zIndex: 1,
      color: theme.gray4,
      backgroundColor: "transparent",
      ...(mobileLayout
        ? TOUCH_CHEVRON
        : {
            opacity: 0,
            transition: "opacity .2s",
            "&::after": {
              content: "''",
              position: "absolute",
              inset: 0,
              borderRadius: "50%",
              border: BULLET_RING_BORDER,
            },
            "&:hover": { color: theme.gray3 },
            "&:hover::before": { content: "''", position: "absolute", inset: -9, zIndex: -1, ...halo },
          }),
    },
    // The diamond stands beside the chevron.
    ...(mobileLayout && { "&.name > .bullet.diamond ~ .content": { paddingRight: BULLET_ROOM + 24 } }),
    "&.name:hover > .bullet.bullet, .boardCard:hover > &.name > .bullet.bullet": { opacity: 1 },
    "&.name > .bullet.bullet.diamond": { opacity: 1 },
    "&.name:not(:hover) > .bullet.bullet.diamond::after": { border: "none" },
  }
}

function cards(): StyleRecord {
  return {
    flex: "1 1 auto",
    minHeight: 0,
    marginLeft: 0,
    marginBottom: mobileLayout ? 48 : 0,
    [SMALL_SCREEN]: {},
    paddingLeft: 0,
    borderLeft: "none",
    overflow: "hidden scroll",
    // The caret's card shows whole, and the last one with the button below it.
    scrollPadding: "16px 0 80px",
    "&::-webkit-scrollbar": { width: 6 },
    "@media print": unclipped,
  }
}

function card({ theme, font }: StyleContext): StyleRecord {
  const overlay = (backgroundColor: string) => ({
    content: "''",
    position: "absolute",
    inset: 0,
    zIndex: -1,
    borderRadius: 3,
    backgroundColor,
    "@media print": { display: "none" },
  })
  return {
    minWidth: 0,
    // Less the column's scroll bar.
    margin: `0 ${GAP - 6}px 12px ${GAP}px`,
    padding: mobileLayout ? 8 : "4px 8px 8px",
    border: `1px solid ${theme.gray7}`,
    borderRadius: 4,
    backgroundColor: theme.gray7,
    breakInside: "avoid",
    "&:hover": { borderColor: theme.gray5 },
    "&:focus-within": { borderColor: theme.gray4 },
    "&.open, &.collapsed": { borderLeft: `3px solid ${theme.gray5}`, paddingLeft: 6 },
    "&.shared": { borderLeft: `3px solid ${theme.accent}`, paddingLeft: 6 },
    "&.highlighted::before, &.moving::before, &.tapped::before": overlay(theme.projectHighlightDark),
    "&.addedToSelection::before": overlay(theme.selectionColor),
    "> .children > .addSiblingButton": { display: "none" },
    // Below the menu's dots: the gap between two columns has no room beside them, and in the card is text.
    ".nameHoverButtons": {
      zIndex: 1,
      flexDirection: "column",
      alignItems: "center",
      gap: 0,
      left: "auto",
      right: -35,
      top: firstLineMiddle(font) + 8,
      width: 24,
      minWidth: 0,
      paddingLeft: 0,
    },
    "@media print": { borderColor: theme.gray5 },
  }
}

/** The pointer keeps the name's controls alive on its way to them. */
const hoverArea: StyleRecord = {
  "&:hover::after": { content: "''", position: "absolute", inset: `-8px ${-GAP}px -8px 100%` },
}

function cardName({ theme, font }: StyleContext): StyleRecord {
  return {
    ...hoverArea,
    "&.name": { paddingLeft: `calc(${OVERHANG} + 8px)` },
    "&.name > .content": { paddingRight: BULLET_ROOM, boxSizing: "border-box" },
    "&.name > .expand": { left: `calc(${OVERHANG} - ${mobileLayout ? 38 : 32}px)` },
    "&.name > .nameHoverButtons": {
      alignItems: "flex-end",
      left: `calc(${OVERHANG} - 46px)`,
      right: "auto",
      top: firstLineMiddle(font) - 17,
      width: 22,
      transform: "none",
    },
    ...ringBullet(theme, firstLineMiddle(font), { backgroundColor: theme.gray6, borderRadius: 4 }),
  }
}

function listInCard({ contextDepth }: StyleContext): StyleRecord {
  const marginLeft = contextDepth === 2 ? 0 : CHILDREN_INDENT_MARGIN
  return { marginLeft, paddingLeft: 11, borderLeft: "none", [SMALL_SCREEN]: {} }
}

function insideCard({ theme }: StyleContext): StyleRecord {
  return {
    minWidth: 80,
    ...(mobileLayout && { "& > .name > .expand": { left: "auto", right: -4 }, "& > .name": { paddingRight: 20 } }),
    "> .name > .bullet": { color: theme.gray4 },
    "&.collapsed > .name > .bullet": { backgroundColor: "transparent", boxShadow: `inset 0 0 0 1px ${theme.gray5}` },
    "&.project > .name > .bullet:hover": { backgroundColor: theme.gray5 },
  }
}
