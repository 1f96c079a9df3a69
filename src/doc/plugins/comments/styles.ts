/*
 * Puts the page-wide rules for comment rows, their containers and replies, the attribution line,
 * the header and the buttons. Colours come from the theme, the indent and the header's line height
 * from the font, and the mobile layout lifts the width limit and enlarges the reply button's touch
 * area. The rules find their rows by class alone, so whatever draws a comment has to set these
 * names.
 */
import { important } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { type FontMetrics, SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { Theme } from "../../../org/kit/style/theme"
import { platformFlags } from "../../../org/platform/flags"
import { nameIndent } from "../../ui/item/row-styles"

export function putCommentStyles(theme: Theme, font: FontMetrics): void {
  // Spread first wherever it is used, so that later keys win: the header ends up with 13px and the
  // font's own line height instead of 12px and 18px.
  const small = { color: theme.gray3, fontFamily: SYSTEM_FONT.fontFamily, fontSize: 12, lineHeight: "18px" }
  const textIndent = nameIndent(font)

  // In a 700px window a comment gets at most 560px; from 750px on the limit is 600px. A reply's
  // right margin of -8px takes back part of its parent's 12px padding and leaves 4px. The board
  // card rule has to stay below the container rule: both selectors weigh the same, so the later
  // one sets the margins.
  putGlobalStyle(".project.comment", {
    "&:not(.root)": { boxSizing: "border-box", maxWidth: platformFlags.mobileLayout ? "none" : "min(600px, 80vw)" },
    "&:not(.root, .comment-container)": {
      margin: "6px 0",
      padding: "6px 12px 8px 2px",
      border: `1px solid ${theme.gray6}`,
      borderLeft: `3px solid ${theme.gray5}`,
      borderRadius: 4,
      background: theme.gray7,
      "&.comment-alternate": { background: theme.gray8 },
      // The selection is painted behind the rows.
      ".addedToSelection &, &.addedToSelection": { background: "none" },
      // The text goes on right below its first line, and replies begin there too.
      "> .children": { marginLeft: 0, paddingLeft: 0, "> .comment": { marginLeft: textIndent, marginRight: -8 } },
    },
    ".nameHoverButtons": { paddingLeft: 24 },
    "> .name:not(:hover) > .bullet:not(.diamond)": { opacity: 0 },
    ".children": { borderLeft: important("none") },
    ".addSiblingButton": { display: "none" },
    "&.comment-container:not(.root) > .children": { marginLeft: textIndent, paddingLeft: 0 },
    "&.comment-container.boardCard > .children": { marginLeft: 0, marginRight: 8 },
  })

  putGlobalStyle(".commentAttribution", {
    ...small,
    display: "flex",
    paddingLeft: "var(--text-indent)",
    whiteSpace: "nowrap",
    ".root > &": { paddingLeft: 0 },
    ".commentAttributionName": { overflow: "hidden", textOverflow: "ellipsis", color: theme.gray2, fontWeight: 600 },
  })

  putGlobalStyle(".project > .name > .commentsHeader", {
    ...small,
    display: "flex",
    alignItems: "baseline",
    gap: 6,
    fontSize: 13,
    lineHeight: `${font.defaultLineHeight}px`,
    "> .icon": { marginBottom: "-0.2em" },
    "> .commentReply": { marginLeft: "auto" },
  })

  // `position: relative` anchors the mobile touch area, which reaches 8px to either side and 20px
  // below the button.
  putGlobalStyle(".commentReply", {
    ...small,
    position: "relative",
    padding: 0,
    border: "none",
    background: "none",
    cursor: "pointer",
    ...focusRing,
    textDecoration: "underline",
    // Room for a finger, though not above: there it means the text.
    ...(platformFlags.mobileLayout && {
      "&::after": { content: "''", position: "absolute", inset: "0 -8px -20px" },
    }),
    "&:hover": { color: theme.gray1 },
    "@media print": { display: "none" },
  })
  putGlobalStyle(".commentBottom", { flexBasis: "100%", lineHeight: "18px" })
  // In a run of neighbouring texts the last one keeps its bottom line: of three, the first two are
  // each followed by another and hide theirs.
  putGlobalStyle(".comment-text:has(+ .comment-text)", {
    "> .name > .commentBottom, > .children > .commentBottom": { display: "none" },
  })

  putGlobalStyle(".commentButton", {
    "> svg": { gridArea: "1 / 1" },
    "> .commentButtonGround": { color: theme.pageBackground },
    // Boards leave little room beside a name.
    ".boardColumn &": { fontSize: 14 },
    ".isInVewUpdatesMode &": { color: theme.headerButtonColorOn },
  })
}
