/*
 * Draws the whole page from one application state. On each render it picks theme and font and
 * hands them to the render watchers; layout effects then bring the global styles and the body's
 * left padding in line. The outline, the bars, the popups and the registered components are drawn
 * inside providers for state, theme and font. A registered mobile layout takes the place of the
 * desktop controls when the platform flag asks for it.
 */
import { type FunctionComponent, type ReactNode, useLayoutEffect, useRef } from "react"
import { ioc, uiDecorators } from "../../../metal/registries"
import { drawApart, drawPieces } from "../../../org/errors/draw-pieces"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import { FontProvider } from "../../../org/kit/style/font-context"
import { getFont } from "../../../org/kit/style/font-metrics"
import { ThemeProvider } from "../../../org/kit/style/theme-context"
import { DEFAULT_THEME, getTheme } from "../../../org/kit/style/themes"
import { HEADER_HEIGHT } from "../../../org/kit/style/units"
import { MessageBanner, NoticeToast } from "../../../org/messages"
import { platformFlags } from "../../../org/platform/flags"
import type { AppState } from "../../../org/state/app-state"
import { AppStateProvider } from "../../../org/state/react-bindings"
import { renderWatchers } from "../../../org/state/render-watchers"
import { PasteBin } from "../../commands/clipboard"
import { OutlinePage } from "../../ui/page/outline-page"
import { Header } from "../header/header"
import { ItemHoverMenu } from "../item-menu/item-hover-menu"
import { ItemSelectionMenu } from "../item-selection-menu"
import { ItemTypePickerPopup } from "../item-type-picker"
import { leftBarOffset } from "../left-bar-offset"
import { FormattingPopup, LinkPopupHost } from "../text-popups"
import { applyGlobalStyles } from "./global-styles"
import { OfflineNotice } from "./offline-notice"
import { PageBoundary } from "./page-boundary"

type Piece = () => ReactNode

/**
 * Merged into the registry's own interface, which gives these two slots their prop types.
 */
declare module "../../../metal/keys" {
  interface SlotProps {
    "app:left-bar": Record<never, never>
    "app:right-bar": { pieces: Piece[] }
  }
}

/**
 * A plain list, not state: adding to it redraws nothing, and a component appears with the next
 * render of the root. Entries are only appended, so their index is a stable React key.
 */
const globalComponents: FunctionComponent[] = []

/** Adds a component that the root draws after everything else. */
export function registerGlobalComponent(component: FunctionComponent): void {
  globalComponents.push(component)
}

const Section = ErrorBoundary

// These follow the state by themselves. As elements that never change they cost nothing when the outline is drawn.
const pasteBin = <PasteBin />
/**
 * React skips an element that is the same object as in the last render, so these must be created
 * outside the component. Components in them still redraw when their own state or a context they
 * read changes.
 */
const notices = (
  <>
    <Section>
      <MessageBanner />
      <NoticeToast />
    </Section>
    <Section>
      <OfflineNotice />
    </Section>
    <Section>
      <ItemTypePickerPopup />
    </Section>
  </>
)
const formattingPopup = (
  <Section>
    <FormattingPopup />
  </Section>
)
const selectionMenu = (
  <Section>
    <ItemSelectionMenu />
  </Section>
)

/** Everything that the user sees. Each section stands in a boundary of its own: a failing one takes no other with it. */
export function AppRoot({ appState }: { appState: AppState }) {
  // Light text on the user's dark page would be lost on paper.
  const theme = appState.print ? DEFAULT_THEME : getTheme(appState.settings.theme)
  const font = getFont(appState.settings.font)
  // Runs while rendering and before the early return below, so watchers also get a state without a
  // current item.
  for (const watch of renderWatchers) watch(appState, theme, font)

  // A layout effect runs before the browser paints, so no frame shows new content in the old
  // colours. It depends on theme and font, so other state changes do not write the styles again.
  useLayoutEffect(() => {
    applyGlobalStyles(theme, font)
    // While printing the theme is the default one. Storing its colours would give the next loading
    // screen the wrong look for a user with another theme.
    if (appState.print) return
    try {
      // The next start's loading screen takes these before the page program runs.
      window.localStorage.setItem("loadingBackground", theme.loadingBackground)
      window.localStorage.setItem("loadingForeground", theme.loadingForeground)
    } catch (error) {
      // Storage can be full or blocked, and setItem then throws. The colours are a convenience for
      // the next start, so the page carries on.
      console.warn(error)
    }
  }, [theme, font])

  const offset = leftBarOffset()
  const isPlaced = useRef(false)
  useLayoutEffect(() => {
    // At the start the page stands in its place at once.
    const transition = isPlaced.current ? "padding-left .25s" : ""
    // An offset of 280 gives “280px”. Zero gives an empty string, which removes the inline padding
    // and leaves the style sheet's value in force.
    Object.assign(document.body.style, { paddingLeft: offset ? `${offset}px` : "", transition })
    isPlaced.current = true
  }, [offset])

  // Must stay below the hooks, which React needs in the same order on every render. Styles and
  // padding are therefore applied even when there is nothing to draw yet.
  if (!appState.currentItem) return null
  // With the flag off, or with no layout found, this is empty and the desktop controls are drawn.
  const MobileLayout = platformFlags.mobileLayout ? ioc.maybe("mobile:layout") : undefined
  return (
    <AppStateProvider state={appState}>
      <ThemeProvider value={theme}>
        <FontProvider value={font}>
          {pasteBin}
          <PageBoundary item={appState.currentItem}>
            <OutlinePage />
          </PageBoundary>
          {drawApart(() => uiDecorators("app:left-bar"))}
          {MobileLayout ? (
            <Section>
              <MobileLayout />
            </Section>
          ) : (
            desktopControls(appState)
          )}
          {notices}
          {!MobileLayout && drawApart(() => uiDecorators("app:pieces", drawPieces, { pieces: [] }))}
          {globalComponents.map((Component, index) => (
            <Section key={index}>
              <Component />
            </Section>
          ))}
        </FontProvider>
      </ThemeProvider>
    </AppStateProvider>
  )
}

/** What stands around and over the outline where there is a mouse. */
function desktopControls({ dateHelperPopover }: AppState): ReactNode {
  // These stand inside the root's providers and so can read state, theme and font from context.
  // Without a date popover its slot gets null as the project id, not undefined.
  return (
    <>
      <Section>
        <ItemHoverMenu />
      </Section>
      <Section>
        <LinkPopupHost />
        {drawApart(() => uiDecorators("app:link-teaser"))}
      </Section>
      {formattingPopup}
      {drawApart(() => uiDecorators("app:date-autocomplete"))}
      {drawApart(() => uiDecorators("app:date-popover", null, { projectId: dateHelperPopover?.projectId ?? null }))}
      <Section>
        <Header />
      </Section>
      <div className="right-bar" style={{ position: "fixed", top: HEADER_HEIGHT, right: 0 }}>
        {drawApart(() => uiDecorators("app:right-bar", drawPieces, { pieces: [] }))}
      </div>
      {selectionMenu}
    </>
  )
}
