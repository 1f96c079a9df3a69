/*
 * Draws the fixed bar at the top of the page and leaves named slots in it for features to fill or
 * replace. `Header` follows the current item and the left bar, and works out from the widths which
 * buttons have room. The buttons are memoized components that read their own state, so a redraw of
 * the bar reaches them only through changed props. What doesn't fit here is left to `MoreMenu`,
 * whose entry for completed items uses the same width limit as the button.
 */
import { memo, type ReactNode, useMemo, useState } from "react"
import { uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useWindowResize } from "../../../org/kit/hooks/use-window-resize"
import { Icon, type IconName } from "../../../org/kit/icons/icon"
import { MenuButton } from "../../../org/kit/menus/menu-button"
import { GridOverlay } from "../../../org/kit/primitives/grid-overlay"
import { ToggleSwitch } from "../../../org/kit/primitives/toggle-switch"
import { blurBehind } from "../../../org/kit/style/blur-behind"
import { COLOR_YELLOW_DARK } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { HEADER_HEIGHT, SMALL_SCREEN } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { search } from "../../../org/ports/search"
import { LeftBarMode } from "../../../org/state/app-state"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { toggleCompletedVisibility } from "../../commands/completion"
import { Location, navigateBackward, navigateForward } from "../../commands/location"
import { isFeatureOn } from "../../features/feature"
import { getMainProjectTree } from "../../lookups/open-trees"
import { isLocationStarred, toggleStarLocation } from "../../starred/starred-locations"
import { Breadcrumbs } from "../../ui/breadcrumbs"
import { ItemTypePickerMenu, layoutOf, mayChangeLayout } from "../item-type-picker"
import { leftBarOffset } from "../left-bar-offset"
import { MoreMenu } from "./more-menu"

/**
 * What each slot hands to the features that draw in it; `Record<never, never>` marks a slot that
 * hands over nothing. The calls of `uiDecorators` in `Header` must pass props that match.
 */
declare module "../../../metal/keys" {
  interface SlotProps {
    "header:left-bar-toggle": Record<never, never>
    "header:search": { currentItem: Item }
    "header:controls": { currentItem: Item; pieces: (() => ReactNode)[] }
    "header:star": Record<never, never>
    "header:cta": Record<never, never>
  }
}

/** A narrower window has no room for the button that shows completed items. */
export const SHOW_COMPLETED_MIN_WIDTH = 530
/** Beside the left bar there may be even less. The menu must stay within reach; the star and the layouts have keys, too. */
const ALL_BUTTONS_MIN_WIDTH = 400

/** The bar at the top: back, forward, the path to the zoomed item, and what features add. */
export function Header() {
  // All hooks stand before the early return for a missing item: React needs the same hooks in the
  // same order at each drawing.
  const theme = useTheme()
  const currentItem = useAppStateSelector(state => state?.currentItem)
  const isDocked = useAppStateSelector(state => state?.leftBarMode === LeftBarMode.AlwaysOpen)
  const showGrids = useAppStateSelector(state => state?.showGrids)
  const isWide = useIsWiderThan(SHOW_COMPLETED_MIN_WIDTH)
  const left = leftBarOffset()
  // With the left bar 250 px wide, a window of 900 px leaves 650 and keeps all buttons, while one
  // of 600 px leaves 350 and loses the star and the layouts. Without an offset they stay however
  // narrow the window is.
  const hasRoom = left === 0 || window.innerWidth - left >= ALL_BUTTONS_MIN_WIDTH
  const redraw = useRedraw()
  // `hasRoom` reads the window's width while drawing, which no state reports, so a resize has to
  // redraw the bar. At offset 0 the width doesn't matter to it, and the redraw is spared.
  useWindowResize(() => left > 0 && redraw())
  const className = useMemo(() => headerClass(theme, left, isDocked), [theme, left, isDocked])
  if (!currentItem) return null
  const canStar = !currentItem.isMainDocumentRoot && !getMainProjectTree().isShared() && currentItem.isDisplayable()
  // Undefined without a search, which leaves the button visible. The wrapper below has no box of
  // its own, but its `visibility` is inherited, so the button turns invisible and still takes up
  // its width.
  const revealsCompleted = search.getActiveSearchQuery()?.shouldRevealMatchingCompletedItems()
  const hasSecondSpacer = isFeatureOn("experiment_update_notifications") && !isFeatureOn("update_notifications")
  // The plain class name `header` is more than a hook for styles: the F10 key in the menu looks
  // for it to tell whether the focus is in this bar.
  return (
    <header className={`header ${className}`}>
      {uiDecorators("header:left-bar-toggle", () => uiDecorators("left-bar:toggle"))}
      <BackForwardButtons />
      <Breadcrumbs currentItem={currentItem} version={currentItem.version} />
      {uiDecorators("header:search", null, { currentItem })}
      {hasSecondSpacer && <div style={{ flex: "1 1 0" }} />}
      {uiDecorators("header:controls", drawPieces, { currentItem, pieces: [] })}
      {canStar && hasRoom && uiDecorators("header:star", () => <StarButton id={currentItem.id} />)}
      {/* In a search that shows completed items anyway only its place is kept, or the buttons before it would move. */}
      <div style={{ display: "contents", visibility: revealsCompleted ? "hidden" : "inherit" }}>
        {isWide && <ShowCompletedButton />}
      </div>
      {hasRoom && mayChangeLayout(currentItem) && (
        <LayoutPickerButton item={currentItem} icon={layoutOf(currentItem).icon} />
      )}
      {!pageGlobals.IS_GUIDE_MODE && <MoreMenu />}
      {uiDecorators("header:cta")}
      {showGrids && <GridOverlay />}
    </header>
  )
}

/**
 * Beside the left bar the minimum width has to go: in a window of 500 px with an offset of 250, a
 * bar of at least 320 px would reach 70 px past the right edge. The fallback in `padding` needs
 * its unit, as `calc` can't add a bare 0 to a length. The fixed position and `zIndex` give the bar
 * its own stacking context, so the blurred layer at -1 lies behind the buttons and yet above the
 * page.
 */
const headerClass = (theme: Theme, left: number, isDocked: boolean) =>
  cssClass({
    position: "fixed",
    top: platformFlags.nativeIOS ? "var(--sat)" : 0,
    left,
    right: platformFlags.nativeIOS ? "var(--sar)" : 0,
    zIndex: 3,
    display: "flex",
    alignItems: "center",
    boxSizing: "border-box",
    height: HEADER_HEIGHT,
    minWidth: left ? 0 : 320,
    padding: "0 calc(8px + var(--scroll-bar-room, 0px)) 0 8px",
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: SYSTEM_FONT.uiFontSize,
    backgroundColor: theme.headerBackground,
    borderBottom: pageGlobals.IS_GUIDE_MODE || isDocked ? "none" : theme.headerBorder,
    userSelect: "none",
    transition: "left .25s",
    // Its own layer: inside a blurring element, the search box's menu couldn't blur the page.
    "&::before": { content: "''", position: "absolute", inset: 0, zIndex: -1, ...blurBehind(theme.headerBackground) },
    "@media print": { display: "none" },
  })

/**
 * Takes no props, so only the theme and the two flags draw it again, not each change of the
 * current item. A missing state counts as nowhere to go.
 */
const BackForwardButtons = memo(function Buttons() {
  const theme = useTheme()
  const canNavigateBackward = useAppStateSelector(state => state?.canNavigateBackward ?? false)
  const canNavigateForward = useAppStateSelector(state => state?.canNavigateForward ?? false)
  // Some themes' colour for what is disabled stands out on their dark header.
  const look = (isOn: boolean) => ({
    color: theme.headerButtonColor,
    cursor: isOn ? "pointer" : "default",
    opacity: isOn ? 1 : 0.35,
  })
  return (
    <>
      <IconButton
        label="Back"
        disabled={!canNavigateBackward}
        style={look(canNavigateBackward)}
        onClick={navigateBackward}
      >
        <Icon icon="chevron-left" size="lg" />
      </IconButton>
      <IconButton
        label="Forward"
        disabled={!canNavigateForward}
        style={{ ...look(canNavigateForward), [SMALL_SCREEN]: { display: "none" } }}
        onClick={navigateForward}
      >
        <Icon icon="chevron-right" size="lg" />
      </IconButton>
    </>
  )
})

/** Stars the page itself. A search in it has its own star, in the search box. */
const StarButton = memo(function Star({ id }: { id: string }) {
  const theme = useTheme()
  // Kept for as long as the id stays the same, so the selector and the click work with one and the
  // same location.
  const page = useMemo(() => new Location(id), [id])
  // The selector ignores the state that it is given, because `isLocationStarred` looks up the
  // answer by itself. It yields a plain boolean, so an unrelated change makes no difference to the
  // button.
  const isStarred = useAppStateSelector(() => isLocationStarred(page))
  return (
    <IconButton
      tooltip={isStarred ? "Unstar" : "Star"}
      style={{ color: isStarred ? COLOR_YELLOW_DARK : theme.headerButtonColor, cursor: "pointer" }}
      onClick={() => toggleStarLocation(page)}
    >
      <Icon icon="star" pack={isStarred ? "fas" : "far"} size="lg" />
    </IconButton>
  )
})

/**
 * The button and the row in its menu share one `toggle`, so a click works without the menu, too.
 * Both handle the mouse press as well as the click: a browser moves the focus on the press, before
 * any click arrives.
 */
const ShowCompletedButton = memo(function CompletedSwitch() {
  const theme = useTheme()
  const showCompleted = useAppStateSelector(state => state?.showCompleted ?? true)
  const toggle = () => void toggleCompletedVisibility()
  return (
    <MenuButton
      actOnHover
      label="Show completed"
      button={
        <IconButton
          onMouseDown={keepFocus}
          style={{ color: showCompleted ? theme.headerButtonColorOn : theme.headerButtonColor }}
          onClick={toggle}
        >
          <Icon icon="check" size="lg" />
        </IconButton>
      }
    >
      <div
        className={cssClass({
          display: "flex",
          alignItems: "center",
          gap: 12,
          padding: "8px 16px",
          whiteSpace: "nowrap",
          color: theme.menuTextColor,
          cursor: "pointer",
        })}
        onMouseDown={keepFocus}
        onClick={toggle}
      >
        Show completed
        <ToggleSwitch on={showCompleted} />
      </div>
    </MenuButton>
  )
})

/**
 * `memo` compares props by identity. The icon is a prop of its own, so a new layout redraws the
 * button even when `item` is still the same object.
 */
const LayoutPickerButton = memo(function LayoutButton({ item, icon }: { item: Item; icon: IconName }) {
  const theme = useTheme()
  const [isOpen, setIsOpen] = useState(false)
  // The picker is called as a function and only while the menu is open, so a closed menu costs
  // nothing, and what the call returns becomes the menu's direct content. The tooltip is switched
  // off meanwhile.
  return (
    <MenuButton
      className="itemTypePickerMenu"
      label="Change layout"
      button={
        <IconButton tooltip={!isOpen && "Change layout"} style={{ color: theme.headerButtonColor, cursor: "pointer" }}>
          <Icon icon={icon} size="lg" />
        </IconButton>
      }
      expanded={isOpen}
      setExpanded={setIsOpen}
      onShow={() => trackAppEvent("Global nav: Item Type button clicked")}
    >
      {isOpen && ItemTypePickerMenu({ item })}
    </MenuButton>
  )
})

/** Whether the page is at least so many pixels wide. */
function useIsWiderThan(width: number): boolean {
  // The body may not be laid out yet; 15 px stand for its scroll bar.
  const [wider, setWider] = useState(() => window.innerWidth - 15 >= width)
  // From the first resize on, the measured width replaces the estimate; `clientWidth` leaves out
  // the scroll bar. For a limit of 530, a window of 545 px starts as wide enough and one of 544
  // doesn't. Setting the value that is already there causes no redraw, so in effect only crossing
  // the limit counts.
  useWindowResize(() => setWider(document.body.clientWidth >= width))
  return wider
}
