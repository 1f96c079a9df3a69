import { type ReactNode, useEffect } from "react"
import { trackAppEvent } from "../../../org/bookkeeper"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon, type IconName } from "../../../org/kit/icons/icon"
import { BlueDot } from "../../../org/kit/primitives/blue-dot"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { units } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { isMentionsView, MENTIONS_QUERY, UPDATES_QUERY } from "../../collaboration"
import { Location, navigate } from "../../commands/location"
import { getMainProjectTree } from "../../lookups/open-trees"
import { runSearch } from "../../search/actions"
import { mentionsCountToShow, updatesCountToShow } from "./counters"
import { leaveUpdatesView } from "./search-view"

export interface View {
  name: "Updates" | "Mentions"
  query: string
  icon: IconName
  countOf(item: Item): number
}

export const updatesView: View = { name: "Updates", query: UPDATES_QUERY, icon: "history", countOf: updatesCountToShow }

export const mentionsView: View = {
  name: "Mentions",
  query: MENTIONS_QUERY,
  icon: "comment-alt-lines",
  countOf: mentionsCountToShow,
}

/**
 * For the zoomed item, while the view has something to show. An open view keeps its button until it is left: the next
 * one would move under the pointer that has just opened it.
 */
export function HeaderButton({ view, item }: { view: View; item: Item }) {
  const isPushed = useAppStateSelector(state => state?.searchQuery === view.query)
  return (isPushed || view.countOf(item) > 0) && <ViewButton view={view} isPushed={isPushed} />
}

function ViewButton({ view, isPushed }: { view: View; isPushed: boolean }) {
  const theme = useTheme()
  useEffect(() => void trackAppEvent(`${view.name}: Header notification shown`), [view])
  const toggle = () => {
    trackAppEvent(`${view.name}: Header button click`)
    if (isPushed) leaveUpdatesView()
    else runSearch(view.query)
  }
  const pushed = { color: theme.headerButtonColorOn, background: theme.headerButtonBackgroundHover }
  return (
    <IconButton
      tooltip={view.name}
      style={{ cursor: "pointer", color: theme.headerButtonColor, ...(isPushed && pushed) }}
      onClick={toggle}
    >
      <Icon icon={view.icon} size="lg" />
    </IconButton>
  )
}

/** For the whole outline. */
export function LeftBarEntry({ view, count }: { view: View; count: number }) {
  const theme = useTheme()
  const isActive = useAppStateSelector(
    state => state?.searchQuery === view.query && Boolean(state.currentItem?.isMainDocumentRoot),
  )
  useEffect(() => void trackAppEvent(`${view.name}: Left bar notification shown`), [view])
  const toggle = () => {
    trackAppEvent(`${view.name}: Left bar button click`)
    if (isActive) leaveUpdatesView()
    else navigate(getMainProjectTree().rootProject.projectReference, view.query, false)
  }
  const look = cssClass({
    display: "flex",
    alignItems: "center",
    gap: units(1),
    boxSizing: "border-box",
    width: "100%",
    height: platformFlags.mobileLayout ? 44 : 32,
    padding: `0 ${units(2)}px`,
    border: "none",
    background: isActive ? theme.gray6 : "none",
    color: theme.sidebarTextColor,
    fontWeight: platformFlags.mobileLayout ? 400 : 700,
    cursor: "pointer",
    ...focusRing,
    "&:hover": { background: theme.gray6 },
  })
  return (
    <button type="button" className={look} aria-pressed={isActive} onClick={toggle}>
      <Icon icon={view.icon} fixedWidth />
      {view === updatesView ? "All updates" : "Mentions"}
      {view === mentionsView && <CountBadge count={count} />}
    </button>
  )
}

export function CountBadge({ count, style }: { count: number; style?: React.CSSProperties }) {
  const { accent } = useTheme()
  return (
    <span className={badgeClass} style={{ background: accent, ...style }}>
      {count}
    </span>
  )
}

const badgeClass = cssClass({
  marginLeft: "auto",
  padding: "0 6px",
  borderRadius: 8,
  color: "#fff",
  fontSize: 9,
  fontWeight: 500,
  lineHeight: "16px",
})

/** The dot beside a starred page that holds unread mentions. */
export function MentionsMark({ location }: { location: Location }) {
  const theme = useTheme()
  const item = location.toItem()
  const count = useCount(mentionsView, item)
  const isShown = useAppStateSelector(() => isMentionsView() && Boolean(Location.current?.is(location.zoomedProjectId)))
  if (!item || !count) return null
  const toggle = (event: React.MouseEvent) => {
    if (platformFlags.mobileLayout) return
    event.preventDefault()
    event.stopPropagation()
    if (isShown) leaveUpdatesView()
    else navigate(item.projectReference, MENTIONS_QUERY, false)
  }
  return (
    <button type="button" className={markClass} aria-label="Mentions" onClick={toggle}>
      <BlueDot style={isShown ? { color: theme.gray4 } : undefined} />
    </button>
  )
}

const markClass = cssClass({
  position: "absolute",
  top: "calc(50% - 8px)",
  left: 0,
  display: "flex",
  padding: 4,
  border: "none",
  background: "none",
  cursor: "pointer",
  transition: "transform .1s",
  ...focusRing,
  "&:hover": { transform: "scale(1.5)" },
})

/** The left bar's toggle, with a dot while mentions wait anywhere in the outline. */
export function WithMentionsDot({ children }: { children: ReactNode }) {
  const count = useCount(mentionsView, getMainProjectTree().rootProject)
  return (
    <div className={toggleClass}>
      {children}
      {count > 0 && <BlueDot style={{ position: "absolute", top: 6, right: 4, pointerEvents: "none" }} />}
    </div>
  )
}

const toggleClass = cssClass({
  position: "relative",
  display: "flex",
  // A pinned bar has no toggle, only a spacer.
  "&:not(:has([role=button], button)) > .blue-circle": { visibility: "hidden" },
})

/** Counts change without the item's parents drawing the component again. */
const useCount = (view: View, item: Item | null | undefined) =>
  useAppStateSelector(() => (item ? view.countOf(item) : 0))
