/*
 * Builds the global rules for a project drawn as a dashboard: the page around it, the wrapping row
 * of child cards, the inside of a card and two add buttons. One call of putDashboardStyles reads
 * the print flag and the theme setting from the app state and writes the theme's colours into the
 * rules as plain values, so the rules show the theme as it was at that call. The spacing constant
 * and the button base are shared between the rules, and the print variants undo the fixed sizes
 * that suit a screen.
 */
import { focusRing } from "../../../org/kit/style/focus-ring"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import { DEFAULT_THEME, getTheme } from "../../../org/kit/style/themes"
import { HEADER_HEIGHT } from "../../../org/kit/style/units"
import { getAppState } from "../../../org/state/store"
import { scrollBarRoom } from "../../ui/page/page-styles"

const GAP = 24

/**
 * `all: "unset"` has to stay first, because it would clear whatever is declared before it. For the
 * same reason the rules below spread this object ahead of their own keys.
 */
const button: StyleRecord = {
  all: "unset",
  display: "flex",
  alignItems: "center",
  justifyContent: "center",
  cursor: "pointer",
  ...focusRing,
  "@media print": { display: "none" },
}

export function putDashboardStyles(): void {
  const { print, settings } = getAppState()
  // While printing, the user's theme setting is passed over.
  const theme = print ? DEFAULT_THEME : getTheme(settings.theme)

  putGlobalStyle("@media screen", {
    ".page.dashboard-page": {
      maxWidth: "none",
      minHeight: `calc(100vh - ${2 * HEADER_HEIGHT}px)`,
      margin: `${HEADER_HEIGHT}px 0 0`,
      paddingLeft: 50,
      paddingRight: 50,
      borderRadius: 0,
      backgroundColor: theme.gray7,
      "&::after": scrollBarRoom(theme.gray7),
    },
  })
  // Below 1024px two cards and the gap between them fill a row: each is 50% less 12px, and 2 × 12
  // is the gap of 24. At 700px both media rules match, so the 100% rule must stay after the 50%
  // one.
  putGlobalStyle(".project.dashboard", {
    "> .name": { paddingRight: 44 },
    // The button after the cards takes its place.
    "> .addChildButton": { display: "none" },
    "> .children": {
      display: "flex",
      flexWrap: "wrap",
      gap: GAP,
      marginTop: GAP,
      "@media print": { display: "block" },
    },
    ".comment-container": { width: "90%" },
    "> .children > .comment-container": { width: "100%" },
    "> .children > .dashboard-card": {
      "@media (max-width: 1024px)": { flexBasis: `calc(50% - ${GAP / 2}px)` },
      "@media (max-width: 800px)": { flexBasis: "100%", maxWidth: "none" },
    },
  })
  // The card's height is fixed, so the notes may take at most 40% of it and the children get what
  // is left and scroll inside. Print lifts these limits, since paper can't scroll. The selection's
  // radius of 5 is the card's 6 less its border of 1.
  putGlobalStyle(".project.dashboard-card", {
    "--name-left-overhang": "40px",
    display: "flex",
    flexDirection: "column",
    flex: "1 1 400px",
    boxSizing: "border-box",
    maxWidth: 600,
    height: 480,
    border: `1px solid ${theme.gray5}`,
    borderRadius: 6,
    backgroundColor: theme.pageBackground,
    boxShadow: "0 4px 4px rgba(0, 0, 0, 0.06)",
    "&.project.addedToSelection::before, &.project.highlighted::before": { inset: 0, borderRadius: 5 },
    "> .name": { margin: 0, padding: "16px 62px 8px 28px", fontSize: 19, fontWeight: "bold", lineHeight: "26px" },
    "> .name > .content": { minHeight: 26 },
    "> .name > .bullet": { left: "auto", right: 40, top: 20 },
    "> .name > .expand": { left: 6, top: 19 },
    "> .name .itemMenu": { left: "auto", right: 6, top: 17 },
    "> .notes": { flex: "none", maxHeight: "40%", overflowY: "auto", margin: "0 28px 8px" },
    "> .children": {
      flex: "1 1 0",
      minHeight: 0,
      margin: 0,
      padding: "0 16px 16px 48px",
      border: "none",
      overflow: "hidden auto",
      "> .addSiblingButton": { display: "none" },
    },
    "> .addChildButton": { marginLeft: 48 },
    ".nameHoverButtons": { display: "none" },
    "@media print": {
      display: "block",
      height: "auto",
      maxWidth: "none",
      marginBottom: GAP,
      boxShadow: "none",
      "> .children, > .notes": { maxHeight: "none", overflow: "visible" },
    },
  })
  // The offset of 50 equals the page's right padding, which lines the button up with the cards'
  // edge.
  putGlobalStyle(".dashboard-button-top", {
    ...button,
    position: "absolute",
    zIndex: 1,
    right: 50,
    width: 32,
    height: 32,
    borderRadius: 6,
    backgroundColor: theme.gray6,
    "&:hover": { backgroundColor: theme.gray5 },
  })
  putGlobalStyle(".dashboard-add-button-bottom", {
    ...button,
    alignSelf: "center",
    width: 64,
    height: 64,
    borderRadius: 8,
    fontSize: 32,
    color: theme.gray4,
    "&:hover": { backgroundColor: theme.gray6 },
  })
}
