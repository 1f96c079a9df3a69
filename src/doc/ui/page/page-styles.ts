import { cssClass } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"
import type { Theme } from "../../../org/kit/style/theme"
import { HEADER_HEIGHT, SMALL_SCREEN, TOUCH_BAR_HEIGHT, TOUCH_SEARCH_HEIGHT } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import type { AppState } from "../../../org/state/app-state"

interface Sheet extends Record<"isFullWidth" | "isSearching" | "isBoardPage" | "showsSearchBox", boolean> {
  /** Of what stands below a phone's top bar. */
  noticeHeight: number
}

/** The page's side paddings. A board's strip reads them too. */
const sidePaddings = (left: number, right: number) => ({
  "--page-padding-left": `${left}px`,
  "--page-padding-right": `${right}px`,
})
const left = "var(--page-padding-left)"
const right = "var(--page-padding-right)"

const OFFLINE_NOTICE_HEIGHT = 25
/** Higher, since this notice also says why the service refuses to save. */
const REFUSAL_NOTICE_HEIGHT = 84

/** A message lies over the offline notice. */
export function noticeHeightIn(state: AppState | null): number {
  const offlineHeight = state?.refusal ? REFUSAL_NOTICE_HEIGHT : OFFLINE_NOTICE_HEIGHT
  return Math.max(state?.isOffline ? offlineHeight : 0, state?.messageHeight ?? 0)
}

/** As wide as the screen, between the bar at its top and the one at its bottom. */
function touchSheet({ isBoardPage, showsSearchBox, noticeHeight }: Sheet): StyleRecord {
  const covered = TOUCH_BAR_HEIGHT + (showsSearchBox ? TOUCH_SEARCH_HEIGHT : 0) + noticeHeight
  return {
    ...sidePaddings(40, 40),
    [SMALL_SCREEN]: sidePaddings(16, 24),
    maxWidth: "none",
    margin: 0,
    boxSizing: "border-box",
    // In a phone held sideways, the keyboard would leave the cards no height, and the browser mixes up what is typed there.
    ...(isBoardPage
      ? { height: "100dvh", minHeight: covered + 264, padding: `${covered + 8}px ${right} 63px ${left}` }
      : { minHeight: "100dvh", padding: `${covered}px ${right} ${showsSearchBox ? 130 : 80}px ${left}` }),
  }
}

/** The sheet that holds the outline. */
export function pageClass(theme: Theme, sheet: Sheet) {
  const { isFullWidth, isSearching, isBoardPage, showsSearchBox } = sheet
  return cssClass({
    position: "relative",
    display: "flex",
    flexDirection: "column",
    // The room below a search's results counts too: a short page has nothing to scroll.
    minHeight: `calc(100vh - ${isSearching ? 192 : 146}px)`,
    maxWidth: isFullWidth ? "none" : 700,
    margin: isFullWidth ? `${HEADER_HEIGHT + 24}px 24px 0` : `${HEADER_HEIGHT + 24}px auto 0`,
    ...sidePaddings(56, 56),
    padding: `24px ${right} ${isSearching ? 70 : 24}px ${left}`,
    borderRadius: 6,
    ...(isBoardPage && {
      boxSizing: "border-box",
      height: `calc(100vh - ${HEADER_HEIGHT}px)`,
      maxWidth: "none",
      margin: `${HEADER_HEIGHT}px 0 0`,
      padding: `${showsSearchBox ? 77 : 72}px ${right} 3px ${left}`,
      borderRadius: 0,
      "&::after": scrollBarRoom(theme.pageBackground),
    }),
    ...(platformFlags.mobileLayout && touchSheet(sheet)),
    backgroundColor: theme.pageBackground,
    boxShadow: theme.pageBoxShadow,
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

/** What a page that reaches to the window's edge shows in the place of the scroll bar while there is none. */
export const scrollBarRoom = (background: string): StyleRecord => ({
  content: '""',
  position: "fixed",
  inset: `${HEADER_HEIGHT}px 0 0 auto`,
  width: "var(--scroll-bar-room, 0px)",
  background,
  "@media print": { display: "none" },
})
