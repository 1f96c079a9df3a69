import { cssClass } from "../../../org/kit/style/css-class"
import type { Theme } from "../../../org/kit/style/theme"
import { HEADER_HEIGHT } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"

/** The page's side paddings. */
export function pagePaddingsForWidth(width: number): { left: number; right: number } {
  if (!platformFlags.mobileLayout) return { left: 56, right: 56 }
  return width <= 576 ? { left: 16, right: 24 } : { left: 40, right: 40 }
}

type Sheet = Record<"isFullWidth" | "isSearching" | "isBoardPage" | "showsSearchBox", boolean>

/** The sheet that holds the outline. */
export function pageClass(theme: Theme, { isFullWidth, isSearching, isBoardPage, showsSearchBox }: Sheet) {
  const { left, right } = pagePaddingsForWidth(window.innerWidth)
  return cssClass({
    position: "relative",
    display: "flex",
    flexDirection: "column",
    minHeight: "calc(100vh - 146px)",
    maxWidth: isFullWidth ? "none" : 700,
    margin: isFullWidth ? `${HEADER_HEIGHT + 24}px 24px 0` : `${HEADER_HEIGHT + 24}px auto 0`,
    padding: `24px ${right}px ${isSearching ? 70 : 24}px ${left}px`,
    borderRadius: 6,
    ...(isBoardPage && {
      boxSizing: "border-box",
      height: `calc(100vh - ${HEADER_HEIGHT}px)`,
      maxWidth: "none",
      margin: `${platformFlags.mobileLayout ? 0 : HEADER_HEIGHT}px 0 0`,
      padding: `${showsSearchBox ? 77 : 72}px ${right}px ${platformFlags.mobileLayout ? 63 : 3}px ${left}px`,
      borderRadius: 0,
      "--page-padding-left": `${left}px`,
      "--page-padding-right": `${right}px`,
    }),
    backgroundColor: theme.pageBackground,
    boxShadow: theme.pageBoxShadow,
    userSelect: "none",
    WebkitUserSelect: "none",
    // The texts inherit these. Rules that name the texts would be worked out for every element that is drawn.
    "&::selection": { background: theme.selectionColor },
    ".notes::selection": { background: theme.selectionNoteBackground, color: theme.selectionNoteColor },
    "@media print": {
      display: "block",
      height: "auto",
      minHeight: 0,
      margin: "0 auto",
      padding: 0,
      backgroundColor: "transparent",
      boxShadow: "none",
    },
  })
}
