import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"
import { firstLineMiddle } from "./first-line-middle"
import { perLook } from "./per-look"

const { mobileLayout } = platformFlags

/** Where a name's text begins, right of the row's edge: the bullet stands before it. */
const NAME_INDENT = 24
/** On touch screens the bullet grows with the text. */
export const nameIndent = (font: FontMetrics) =>
  mobileLayout ? Math.round((Number.parseInt(font.defaultFontSize, 10) + 20) / 1.3) : NAME_INDENT
/** How far a title's own box reaches left of its text. */
const TITLE_OVERHANG = 100
const BELOW_NOTE = 3
/** How far a name's box reaches left of its row. A card narrows it for what is inside. */
export const OVERHANG = "var(--name-left-overhang)"

/**
 * For a row, or for its name alone: bullet and arrow are positioned, so that rules can move them by `top`, `left` or
 * `right` and the name may be a block. The bullet's dot is an element, and the arrow is hidden by its colour.
 */
export const PLACED_CONTROLS = "placed-controls"
/** Weighs no more than the control's own class, so every feature's rule wins. */
export const WHEN_PLACED = `:where(.${PLACED_CONTROLS} > .name, .with-big-bullet > .name, .name.${PLACED_CONTROLS}) > &`
export const placesControls = (classes: string) =>
  classes.includes(PLACED_CONTROLS) || classes.includes("with-big-bullet")

export const BULLET_RING_BORDER = "1px solid currentColor"
/** On touch screens a chevron takes the place of a ringed bullet. */
export const TOUCH_CHEVRON: StyleRecord = {
  "> .zoomChevronIcon": { display: "block" },
  "> .zoomBulletIcon": { display: "none" },
  "> .mirrorDiamondIcon": { marginLeft: -24 },
}

/**
 * Puts a square control beside a name's first line, `left` of the row's edge, taking no room from the text. Margins do
 * it: every positioned element is a layer, and the browser goes through all layers of the page with each letter typed.
 */
export function besideName(font: FontMetrics, { left, size }: Control): StyleRecord {
  const top = firstLineMiddle(font) - font.descendantPaddingTop - size / 2
  return {
    flex: "none",
    alignSelf: "flex-start",
    width: size,
    height: size,
    margin: `${top}px ${NAME_INDENT - left - size}px ${-size}px ${left - NAME_INDENT}px`,
  }
}

/** The same place for a positioned control. */
export function placedBesideName(font: FontMetrics, { left, size }: Control): StyleRecord {
  return {
    position: "absolute",
    margin: 0,
    left: `calc(${OVERHANG} + ${left}px)`,
    top: firstLineMiddle(font) - size / 2,
  }
}

interface Control {
  left: number
  size: number
}

/** The classes of names and notes. */
export const rowPartClasses = perLook(makeClasses)

function makeClasses(theme: Theme, font: FontMetrics) {
  const line = `${font.defaultLineHeight}px`
  const indent = nameIndent(font)
  const titleIndent = TITLE_OVERHANG + (mobileLayout ? 6 : 0)
  // Pale text would be lost on the selection's colour.
  const onSelection = { color: theme.defaultFontColor, filter: "none", opacity: 0.6 } as const
  const shared = {
    position: "relative",
    display: "flex",
    flexWrap: "wrap",
    alignItems: "baseline",
    outline: "none",
    breakInside: "avoid",
    // By its own width a long text would go below its prefix, and be laid out twice. A piece after it that would leave
    // it too little room takes the next line.
    "> .content": { flex: "1 1 0", minWidth: "min(50%, 12em)", maxWidth: "100%" },
    "> .prefix:empty": { display: "none" },
    ".project.done > & > .content": {
      color: theme.completedTextColor,
      textDecoration: "line-through",
    },
    // A search's marks keep their colour.
    ".project.done > &:not(.fullMatch) > .content": { filter: "grayscale(1)" },
    ".project.done.addedToSelection > & > .content, .addedToSelection .project.done > & > .content": onSelection,
    ".project.done > & > .content .contentTag, .project.done > & > .content a": { color: "inherit" },
    ".project.references > & > .content": { color: theme.gray3 },
  } as const
  const clamped = {
    display: "-webkit-box",
    WebkitLineClamp: 1,
    WebkitBoxOrient: "vertical",
    overflow: "hidden",
  } as const
  const full = { display: "block", WebkitLineClamp: "none", maxHeight: "none", overflow: "visible" } as const
  const note = {
    display: "none",
    color: theme.noteColor,
    // Each line of a note has its own direction.
    "& > .content": { unicodeBidi: "plaintext" },
    ".project.noted > &, &.heldOpen": { display: "block" },
    ".addedToSelection &": onSelection,
    "> .content": {
      ...clamped,
      fontSize: font.descendantNoteFontSize,
      ...(mobileLayout ? { lineHeight: 1.3 } : { lineHeight: "17px", maxHeight: 30 }),
    },
    "> .content.active, > .content.showAsEditing, > .content.copyOrPasteInProgress, &.expandedNote > .content": full,
    // Safari puts no caret into an empty box that clamps its lines.
    "&.heldOpen > .content, > .content:empty": full,
    ".page.searching &.fullMatch > .content": full,
    "@media print": { "> .content": full },
  } as const
  return {
    name: cssClass({
      ...shared,
      marginLeft: `calc(-1 * ${OVERHANG})`,
      paddingLeft: `calc(${OVERHANG} + ${indent}px)`,
      paddingTop: font.descendantPaddingTop,
      ...(mobileLayout && { paddingBottom: 4, fontSize: font.defaultFontSize }),
      lineHeight: line,
      "> .content": { ...shared["> .content"], minHeight: font.minHeight },
    }),
    title: cssClass({
      ...shared,
      marginLeft: -TITLE_OVERHANG,
      paddingLeft: titleIndent,
      ...(mobileLayout ? { paddingTop: 10, paddingBottom: 6 } : { marginBottom: 10 }),
      fontSize: font.selectedNameFontSize,
      lineHeight: `${font.selectedNameLineHeight}px`,
      fontWeight: "bold",
      "> .content": { ...shared["> .content"], minHeight: font.selectedNameLineHeight },
    }),
    nameless: cssClass({
      ...shared,
      "> .content": {
        color: "transparent",
        // High contrast would give it a colour.
        forcedColorAdjust: "none",
        height: mobileLayout ? 6 : 30,
        cursor: "default",
        caretColor: "transparent",
        overflow: "hidden",
      },
      "&::selection": { background: "transparent" },
    }),
    note: cssClass({ ...note, marginLeft: indent, paddingBottom: BELOW_NOTE }),
    titleNote: cssClass({
      ...note,
      marginLeft: -TITLE_OVERHANG,
      paddingLeft: titleIndent,
      marginBottom: 12,
      "> .content": mobileLayout ? { ...note["> .content"], ...full } : { ...full, fontSize: 14, lineHeight: "20px" },
    }),
    notLoaded: cssClass({
      marginLeft: indent,
      padding: "4px 0",
      color: theme.noteColor,
      fontSize: font.descendantNoteFontSize,
      lineHeight: "17px",
    }),
  }
}

/** Rules that depend on the pointer's place in a row. They are put once for each look, not for each row. */
export function putRowStyles(theme: Theme): void {
  // What a finger has tapped counts as hovered until the next tap.
  if (!mobileLayout) {
    putGlobalStyle(".project > .name:hover", {
      "> .bullet, > .itemMenu": { opacity: 1 },
      "> .expand": { opacity: 1, color: theme.arrowColor },
      "> .expand:hover": { color: theme.expandButtonColor },
    })
  }
  putGlobalStyle(".project.mainTreeRoot > .name", { "> .bullet, > .expand, > .itemMenu": { visibility: "hidden" } })
  putGlobalStyle(".show-controls-on-hover > .name", {
    "> .bullet, > .expand, > .itemMenu": { transition: "opacity .2s", opacity: mobileLayout ? 1 : 0 },
  })
  putGlobalStyle(".with-big-bullet > .name > .bullet", {
    zIndex: 1,
    backgroundColor: "transparent",
    color: theme.gray4,
    "&::before": { content: "''", position: "absolute", inset: -9, zIndex: -1, borderRadius: 18 },
    "&:hover::before": { backgroundColor: theme.gray7 },
    ...(mobileLayout
      ? TOUCH_CHEVRON
      : {
          "&::after": { content: "''", position: "absolute", inset: 0, borderRadius: 1000, border: BULLET_RING_BORDER },
        }),
  })
  putGlobalStyle(".page.zooming", {
    ".addChildButton": { display: "none" },
    ".children": { borderColor: "transparent" },
  })
  putGlobalStyle(".nameHoverButtons", {
    position: "absolute",
    left: "100%",
    display: "flex",
    gap: 8,
    padding: "8px 0 8px 8px",
    transform: "translateY(-4.8px)",
    minWidth: 200,
    opacity: 0,
    "&:empty": { display: "none" },
    ".name:hover > &, &:hover": { opacity: 1 },
  })
  putGlobalStyle(".hoverButton", {
    display: "grid",
    placeItems: "center",
    width: 22,
    height: 22,
    padding: "0 0 5px",
    border: "none",
    background: "none",
    color: theme.gray4,
    fontSize: 17,
    cursor: "pointer",
    ...focusRing,
    "&:hover": { color: theme.headerButtonColorOn },
    "@media print": { display: "none" },
  })
}
