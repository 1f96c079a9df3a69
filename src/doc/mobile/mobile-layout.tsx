/*
 * Assembles the touch screen's frame around the outline and reacts to the app's state. The
 * keyboard's toolbar, the search and the tab bar at the bottom take turns, while the top bar, the
 * sheets and the registered components are drawn beside them. Effects tie the state to the
 * surroundings: the body's class and scroll lock to an open sheet, the native back button to
 * sheets and history, the iOS status bar to the theme. The global styles put here rely on the
 * class that MobileLayout sets on the body, and the stacking order of bars and fillers is fixed
 * here as well.
 */
import { useEffect, useLayoutEffect, useRef } from "react"
import { uiDecorators } from "../../metal/registries"
import { drawApart } from "../../org/errors/draw-pieces"
import { ErrorBoundary } from "../../org/errors/error-boundary"
import { useScrollLock } from "../../org/kit/hooks/use-scroll-lock"
import { Icon } from "../../org/kit/icons/icon"
import { bareButton } from "../../org/kit/style/bare-button"
import { cssClass } from "../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../org/kit/style/font-metrics"
import { putGlobalStyle } from "../../org/kit/style/global-style"
import type { Theme } from "../../org/kit/style/theme"
import { useTheme } from "../../org/kit/style/theme-context"
import { safeInset, safeInsets, TOUCH_BAR_HEIGHT } from "../../org/kit/style/units"
import { platformFlags } from "../../org/platform/flags"
import { shell } from "../../org/ports/shell"
import { phoneShell } from "../../org/ports/touch"
import { useAppState, useAppStateSelector } from "../../org/state/react-bindings"
import { getAppState, updateState } from "../../org/state/store"
import { addItemToTopOfSelected } from "../commands/items"
import { canNavigateBackward, Location, navigateBackward } from "../commands/location"
import { noticeHeightIn } from "../ui/page/page-styles"
import { AccessoryToolbar } from "./accessory-toolbar"
import { MobileBreadcrumbs } from "./breadcrumbs"
import { MobileSearchBox } from "./search-box"
import { LinkSheet, mobileComponents, OpenSheet, openSheet } from "./sheets"
import { endEditIfRowIsGone } from "./soft-keyboard"

declare module "../../metal/keys" {
  interface SlotProps {
    /** Both are cells of the tab bar. */
    "mobile-tab-bar:left-bar-toggle": { className: string }
    "mobile-tab-bar:add-item-btn": Record<never, never>
  }
}

/** What stands around and over the outline on a touch screen. */
export function MobileLayout() {
  const theme = useTheme()
  const { sheet, mobileKeyboardShowingFor, searchFocused, searchQuery, currentItem, settings } = useAppState()
  const searchInput = useRef<HTMLInputElement>(null)

  useStillPage()
  useScrollLock(sheet !== null)
  // `void` drops the boolean that `toggle` returns, since React takes an effect's result for its
  // cleanup function.
  useEffect(() => void document.body.classList.toggle("sheetView", sheet !== null), [sheet])
  // A sheet belongs to the page it was opened on, so each change of location closes it. This runs
  // on the first mount, too.
  useEffect(() => openSheet(null), [Location.current])
  // Without a dependency list it runs after every render of the layout, since many kinds of change
  // can take the edited row away.
  useEffect(endEditIfRowIsGone)
  // Registered once, for the life of the layout. That works because handleBackButton reads the
  // state at the time of the press and not from this render. The app is left only when there was
  // neither a sheet to close nor a page to go back to.
  useEffect(() => {
    if (platformFlags.nativeAndroid) phoneShell.onBackButton(() => handleBackButton() || phoneShell.exitApp())
  }, [])
  useEffect(() => {
    if (platformFlags.nativeIOS) phoneShell.setStatusBarStyle(settings.theme === "dark" ? "DARK" : "LIGHT")
  }, [settings.theme])

  // Safari opens its keyboard only for a focus that is given while the tap is still being handled.
  const beginSearch = () => {
    // The order matters. The search box is mounted only while there is a query or `searchFocused`
    // is set, so the state is set first and drawn at once; before that the ref may still be null
    // and the focus would go nowhere.
    updateState({ searchFocused: true })
    shell.drawNow()
    searchInput.current?.focus()
    // What is typed now is another search.
    searchInput.current?.select()
  }

  // The tab bar gives way both to the keyboard's toolbar and to the search. Sheets, toolbar and
  // registered components each have an error boundary, so that one that fails doesn't take the
  // rest along; the sheets' boundary is given the open sheet to retry for.
  return (
    <>
      {!mobileKeyboardShowingFor && !searchFocused && <MobileTabBar onSearch={beginSearch} />}
      <ErrorBoundary>{mobileKeyboardShowingFor && <AccessoryToolbar item={mobileKeyboardShowingFor} />}</ErrorBoundary>
      {platformFlags.nativeIOS && <SafeAreaFillers />}
      <header className={topBarClass(theme)}>
        {(searchQuery || searchFocused) && <MobileSearchBox searchInputRef={searchInput} />}
        {currentItem && <MobileBreadcrumbs currentItem={currentItem} />}
      </header>
      <ErrorBoundary retryFor={sheet}>
        <OpenSheet />
        <LinkSheet />
      </ErrorBoundary>
      {drawApart(() => uiDecorators("app:mobile:pieces"))}
      {mobileComponents.map((Component, index) => (
        <ErrorBoundary key={index}>
          <Component />
        </ErrorBoundary>
      ))}
    </>
  )
}

/** The page makes room for notices. What is read or written stays in its place, however often they come. */
function useStillPage() {
  const noticeHeight = useAppStateSelector(noticeHeightIn)
  const before = useRef(noticeHeight)
  // A layout effect, so the correction is made before the browser paints and nothing is seen to
  // jump.
  useLayoutEffect(() => {
    // At the very top with no keyboard open, the content may move down to reveal the notice.
    // Elsewhere the page scrolls by the difference: when a notice of 40px appears at scrollY 200,
    // it goes to 240, and back to 200 when the notice leaves.
    const isInside = window.scrollY > 0 || getAppState().mobileKeyboardShowingFor
    if (isInside) window.scrollBy(0, noticeHeight - before.current)
    // Kept up to date even when nothing was scrolled; otherwise the next change would be measured
    // from an old height and move the page too far.
    before.current = noticeHeight
  }, [noticeHeight])
}

/** False when there is nothing to go back from. */
function handleBackButton(): boolean {
  // An open sheet covers the page, so it is closed first, and that uses up the press. Only the
  // next press goes back in the history.
  if (getAppState().sheet) openSheet(null)
  else if (canNavigateBackward()) navigateBackward()
  else return false
  return true
}

/**
 * Shared by the top bar and the tab bar. The zIndex of 3 keeps them above the fillers, which have
 * 2, and below the keyboard's toolbar with its 1001.
 */
const bar = (theme: Theme) => ({
  position: "fixed",
  left: safeInset("left"),
  right: safeInset("right"),
  zIndex: 3,
  background: theme.background,
  color: theme.headerButtonColor,
  fontFamily: SYSTEM_FONT.fontFamily,
  "@media print": { display: "none" },
})

const topBarClass = (theme: Theme) =>
  cssClass({ ...bar(theme), top: safeInset("top"), fontSize: 16, boxShadow: `0 1px ${theme.gray6}` })

const cellClass = cssClass({ ...bareButton, flex: 1, minWidth: 48, maxWidth: 150 })

function MobileTabBar({ onSearch }: { onSearch(): void }) {
  const theme = useTheme()
  // Only fades the icon. The button isn't disabled, and a tap still calls navigateBackward.
  const canGoBack = useAppStateSelector(state => state?.canNavigateBackward)
  const look = cssClass({
    ...bar(theme),
    bottom: safeInset("bottom"),
    display: "flex",
    justifyContent: "space-evenly",
    height: TOUCH_BAR_HEIGHT,
    borderTop: theme.headerBorder,
    fontSize: 18,
  })
  return (
    <nav className={`hideForSheetView ${look}`}>
      {uiDecorators("mobile-tab-bar:left-bar-toggle", drawLeftBarCell, { className: cellClass })}
      {/* Android has a key for it. */}
      {!platformFlags.android && (
        <button type="button" aria-label="Back" className={cellClass} onClick={navigateBackward}>
          <Icon icon="chevron-left" size="lg" style={{ opacity: canGoBack ? 1 : 0.5 }} />
        </button>
      )}
      <button type="button" aria-label="New item" className={cellClass} onClick={addItemToTopOfSelected}>
        {uiDecorators("mobile-tab-bar:add-item-btn", () => (
          <Icon icon="plus" size="lg" />
        ))}
      </button>
      <button type="button" aria-label="Search" className={cellClass} onClick={onSearch}>
        <Icon icon="search" size="lg" />
      </button>
    </nav>
  )
}

const toggleStyle = { margin: 0, width: "100%", height: "100%", borderRadius: 0, fontSize: "inherit" }

/**
 * The toggle itself comes from another slot. It is stretched over the whole cell, so that the cell
 * has no dead margin around it.
 */
const drawLeftBarCell = ({ className }: { className: string }) => (
  <div className={className}>{uiDecorators("left-bar:toggle", null, { style: toggleStyle })}</div>
)

/** Hides the rows that scroll through the screen's notch and corners. */
function SafeAreaFillers() {
  // A frame over the whole screen whose borders are as thick as the safe insets and have the
  // page's colour. It lies over the rows but under the bars, and lets touches through to what is
  // below.
  const frame = { position: "fixed", inset: 0, zIndex: 2, borderStyle: "solid", pointerEvents: "none" }
  return <div className={cssClass({ ...frame, borderWidth: safeInsets(), borderColor: useTheme().background })} />
}

export function putMobileGlobalStyles(theme: Theme): void {
  putGlobalStyle(".page.searching .project.root:not(.board) > .children > .project:not(.board) .children", {
    "&:not(.board *)": { marginLeft: 9, paddingLeft: 0, borderLeft: `1px solid ${theme.lineColor}` },
  })
  putGlobalStyle(".content .tapped", { backgroundColor: theme.tagBackgroundHover })
  putGlobalStyle(".page .project .content .contentTag.tapped .contentMatch", { background: "none !important" })
  // The doubled class only raises the selector's weight, so that the flash wins over other rules
  // for the row. AccessoryToolbar sets "tapped" on a row when it completes an item.
  putGlobalStyle(".project.project.tapped::before", { backgroundColor: `${theme.selectionColor} !important` })
  // Android's fonts stand high in their line.
  if (platformFlags.android) putGlobalStyle(".root > .children .name > .content", { paddingTop: 1, marginBottom: -1 })
  // Anything with this class, such as the tab bar, fades out while a sheet is open. It stays in
  // the layout, so nothing shifts when the sheet closes.
  putGlobalStyle(".hideForSheetView", { transition: "opacity .2s", ".sheetView &": { opacity: 0 } })
  putGlobalStyle("body.sheetView", { height: "100vh", background: theme.sheetBackground })
  // The page can be scrolled up above an open flyout.
  putGlobalStyle(".fly .pageContainer", { paddingBottom: "20vh" })
  // The fixed bars cover the top and bottom of the page. What the browser scrolls into view stops
  // a bar's height and 8px short of either edge, and so isn't hidden beneath them.
  putGlobalStyle("html:root", { scrollPadding: `${TOUCH_BAR_HEIGHT + 8}px 0` })
  // If it could scroll, a caret in a page that is still sliding in would scroll it sideways for good.
  putGlobalStyle("body > #app", { overflow: "clip", margin: `${safeInset("top")} 0 ${safeInset("bottom")}` })
}
