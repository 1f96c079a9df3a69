import { cssClass } from "../../../org/kit/style/css-class"
import type { Theme } from "../../../org/kit/style/theme"
import { HEADER_HEIGHT } from "../../../org/kit/style/units"

/** The page's side paddings. */
export function pagePaddingsForWidth(_width: number): { left: number; right: number } {
  return { left: 56, right: 56 }
}

/** The sheet that holds the outline. */
export function pageClass(theme: Theme, { isFullWidth, isSearching }: { isFullWidth: boolean; isSearching: boolean }) {
  const { left, right } = pagePaddingsForWidth(window.innerWidth)
  return cssClass({
    position: "relative",
    display: "flex",
    flexDirection: "column",
    boxSizing: "border-box",
    minHeight: "calc(100vh - 146px)",
    maxWidth: isFullWidth ? "none" : 700,
    margin: isFullWidth ? `${HEADER_HEIGHT + 24}px 24px 0` : `${HEADER_HEIGHT + 24}px auto 0`,
    padding: `24px ${right}px ${isSearching ? 70 : 24}px ${left}px`,
    borderRadius: 6,
    backgroundColor: theme.pageBackground,
    boxShadow: theme.pageBoxShadow,
    userSelect: "none",
    WebkitUserSelect: "none",
    // The texts inherit these. Rules that name the texts would be worked out for every element that is drawn.
    "&::selection": { background: theme.selectionColor },
    ".notes::selection": { background: theme.selectionNoteBackground, color: theme.selectionNoteColor },
    "@media print": { display: "block", minHeight: 0, margin: "0 auto", padding: 0, boxShadow: "none" },
  })
}
