/*
 * Draws the sheet around the zoomed item and hands its rows the state they need as one record. The
 * outer component picks the current item and wraps the page in the touch screen's component where
 * one is registered; the inner one subscribes to the state, works out the sheet's classes and
 * draws the tree of items. When drawing fails, the error boundary draws the tree a second time
 * with a boundary around each row below the zoomed item. Features add their parts through the
 * slots and hooks declared here.
 */
import { type FunctionComponent, type PropsWithChildren, type ReactNode, useMemo } from "react"
import { hooks, ioc, uiDecorators } from "../../../metal/registries"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import { GridOverlay } from "../../../org/kit/primitives/grid-overlay"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { search } from "../../../org/ports/search"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { isBoard } from "../../classes/boards"
import type { Item } from "../../classes/item"
import { itemSelectionDocumentClickHandler } from "../../commands/selection"
import { LayoutContext } from "../children/children-list"
import type { LayoutProps, RowAppState } from "../item/layout-props"
import { BULLET_LAYOUT_STYLES } from "../layouts/bullet-styles"
import { ItemLayout } from "../layouts/item-layout"
import { fileDropHandlers, useFileDragEnd } from "./file-drop-zone"
import { noticeHeightIn, pageClass } from "./page-styles"
import { useSidewaysReach } from "./use-sideways-reach"

declare module "../../../metal/keys" {
  interface Services {
    /** On touch screens it stands around the page: it slides it in at a zoom, and lets its rows be swiped. */
    "mobile:page": FunctionComponent<PropsWithChildren<{ item: Item }>>
  }
  interface HookValues {
    "page:classes": { currentItem: Item; classes: string[] }
  }
  interface HookAnswers {
    "page:classes": string[]
  }
  interface SlotProps {
    "page:extras:top": { item: Item; extras: FunctionComponent[] }
    "page:search:counter": { style: React.CSSProperties; hideCompleted: boolean }
    /** Lists that open at the caret, placed from the sheet's corner. */
    "page:suggestions": object
    "page:extras": { extras: FunctionComponent[] }
  }
}

const backgroundImageClass = cssClass({
  position: "fixed",
  inset: 0,
  width: "100%",
  height: "100%",
  objectFit: "cover",
  zIndex: -1,
  "@media print": { display: "none" },
})

/**
 * Costs only the item that can't be drawn. Boundaries around thousands of rows take time, so they come when the page has
 * failed without them.
 */
const GuardedLayout = (props: LayoutProps) => (
  <ErrorBoundary fallback={() => brokenRow} retryFor={props.version}>
    <ItemLayout {...props} />
  </ErrorBoundary>
)

/**
 * One element, made when the module loads and shared by the rows that fail. It reads nothing from
 * the item, so whatever broke the row can't break this too.
 */
const brokenRow = (
  <p role="alert" className={cssClass({ margin: "4px 0 4px 24px", fontStyle: "italic" })}>
    This item couldn't be shown. Nothing in it has been lost.
  </p>
)

/** The sheet in the middle of the window: the zoomed item and everything below it. */
export function OutlinePage(): ReactNode {
  // The check stands here because the hooks of ZoomedItemPage must run in the same order on each
  // render and can't follow an early return.
  const item = useAppStateSelector(state => state?.currentItem)
  if (!item) return null
  const TwoSlotPage = ioc.maybe("mobile:page")
  const page = <ZoomedItemPage item={item} />
  return TwoSlotPage ? <TwoSlotPage item={item}>{page}</TwoSlotPage> : page
}

function ZoomedItemPage({ item }: { item: Item }) {
  const theme = useTheme()
  const appState = useRowAppState()
  const showGrids = useAppStateSelector(state => state?.showGrids)
  useFileDragEnd()
  const reach = useSidewaysReach(item)

  // This reads the search without subscribing to it; a changed query renders the component again
  // through useRowAppState.
  const isSearching = search.isSearchActive()
  const isFullWidth = Boolean(appState.settings.features.full_width_page)
  const isBoardPage = isBoard(item)
  const showsSearchBox = useAppStateSelector(state => Boolean(state?.searchQuery || state?.searchFocused))
  const noticeHeight = useAppStateSelector(noticeHeightIn)
  // The class is worked out again only when one of these values changes. With a message 40 px high
  // over the offline notice of 25, the height is 40, and it stays 40 when the connection returns,
  // so the class is kept.
  const sheetClass = useMemo(
    () => pageClass(theme, { isFullWidth, isSearching, isBoardPage, showsSearchBox, noticeHeight }),
    [theme, isFullWidth, isSearching, isBoardPage, showsSearchBox, noticeHeight],
  )
  const classes = [
    "page active",
    sheetClass,
    isSearching && "searching",
    appState.showCompleted && "showCompleted",
    ...hooks("page:classes", { currentItem: item, classes: [] }, value => value.classes),
  ]
  // The context tells the lists below which layout to draw their rows with, which is how the
  // fallback gets its boundaries in. The key gives another zoomed item a fresh tree, while a new
  // version of the same item updates the one that is there.
  const drawItems = (Layout: FunctionComponent<LayoutProps>) => (
    <LayoutContext value={Layout}>
      <ItemLayout
        key={item.id}
        item={item}
        version={item.version}
        appState={appState}
        isRoot
        depth={0}
        itemTypeContext={rootContext}
        maxToRenderByParent={noBudgets}
        styles={BULLET_LAYOUT_STYLES}
      />
    </LayoutContext>
  )
  // The empty div after the sheet belongs to useSidewaysReach, whose effect reads the ref without
  // a check, so it must be part of each render.
  return (
    <main className="pageContainer" onMouseDown={itemSelectionDocumentClickHandler}>
      {theme.backgroundImage && (
        <img
          id="backgroundImage"
          className={`backgroundImage ${backgroundImageClass}`}
          src={theme.backgroundImage}
          srcSet={theme.backgroundImageSet}
          alt=""
        />
      )}
      <div className={classes.filter(Boolean).join(" ")} {...fileDropHandlers}>
        {uiDecorators("page:extras:top", ({ extras }) => extras.map(drawExtra), { item, extras: [] })}
        {uiDecorators("page:search:counter", null, { style: {}, hideCompleted: false })}
        <ErrorBoundary fallback={() => drawItems(GuardedLayout)} retryFor={item}>
          {drawItems(ItemLayout)}
        </ErrorBoundary>
        {uiDecorators("page:suggestions")}
        {showGrids && <GridOverlay />}
      </div>
      <div ref={reach} />
      {uiDecorators("page:extras", ({ extras }) => extras.map(drawExtra), { extras: [] })}
    </main>
  )
}

/**
 * Kept outside the component so that a render passes the same objects on and not new, equal ones.
 */
const rootContext = { itemType: "bullet", depth: 0 } as const
const noBudgets = {}
const drawExtra = (Extra: FunctionComponent, index: number) => <Extra key={index} />

/** The same record as long as none of its fields changes, so that other changes of the state reach no row. */
function useRowAppState(): RowAppState {
  const searchQuery = useAppStateSelector(state => state?.searchQuery ?? "")
  const showCompleted = useAppStateSelector(state => state?.showCompleted ?? true)
  // The assertion holds because OutlinePage draws this component only when the state has a current
  // item.
  const settings = useAppStateSelector(state => state!.settings)
  const print = useAppStateSelector(state => state?.print ?? false)
  return useMemo(() => ({ searchQuery, showCompleted, settings, print }), [searchQuery, showCompleted, settings, print])
}
