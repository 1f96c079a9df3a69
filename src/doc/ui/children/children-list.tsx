import { createContext, type FunctionComponent, type PointerEventHandler, type ReactNode, type Ref, use } from "react"
import { hooks, ioc, uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { scrollBehavior } from "../../../org/platform/stillness"
import type { Item } from "../../classes/item"
import { getVisibleChildItems } from "../../classes/item-visibility"
import { rowKey } from "../../lookups/item-rows"
import { GAP_CLASS, VERTICAL_BOX_CLASS } from "../../screen/rows"
import { layoutClasses } from "../item/item-styles"
import type { ItemTypeContext, LayoutProps, RowGap } from "../item/layout-props"
import { rowLineHeight, useVisibleItemWindow } from "../window"
import { drawAddSiblingButton } from "./add-sibling-button"

declare module "../../../metal/keys" {
  interface SlotProps {
    "item:children": { root: Item; items: Item[]; renderedItems: ReactNode[]; children: ReactNode }
    "item:children:after": { item: Item; pieces: (() => ReactNode)[] }
  }
}

export interface ChildrenListProps extends LayoutProps {
  expanded: boolean
  childrenRef?: Ref<HTMLDivElement>
  /** Drawn after the rows: add buttons, spacers. */
  children?: ReactNode
  className?: string
  onScroll?(): void
  onPointerMove?: PointerEventHandler
  onPointerLeave?: PointerEventHandler
}

/** Draws an item in its layout. The page sets it, since layouts and lists draw each other. */
export const LayoutContext = createContext<FunctionComponent<LayoutProps>>(() => null)

/** The children of an open item, as many of them as the page has room for. */
export const ChildrenList = (props: ChildrenListProps) => drawChildrenList(props, useTheme(), useFont())

/** The same for a row to call: a component of its own would cost every open item of the page. */
export function drawChildrenList(props: ChildrenListProps, theme: Theme, font: FontMetrics): ReactNode {
  const { item, appState, maxToRenderByParent, children, expanded } = props
  const isBox = scrollsInBox(props)
  if (isBox && expanded) return <ScrollableChildrenList {...props} />
  return isBox || appState.print || maxToRenderByParent[rowKey(item)] ? drawPlainList(props, theme, font) : children
}

/** The zoomed item's list is scrolled by the window, whatever it is elsewhere. */
export const scrollsInBox = ({ item, isRoot }: LayoutProps): boolean =>
  !isRoot && hooks("item:is-scrollable-container:vertical", { item }, false)

function drawPlainList(props: ChildrenListProps, theme: Theme, font: FontMetrics): ReactNode {
  const { item, appState, depth, itemTypeContext, styles, maxToRenderByParent, expanded, children } = props
  const Layout = use(LayoutContext)
  const after = uiDecorators("item:children:after", drawPieces, { item, pieces: [] })
  if (!expanded) {
    return (
      <>
        {children}
        {after}
      </>
    )
  }

  // On paper everything is drawn.
  const chosen = appState.print ? getVisibleChildItems(item) : (maxToRenderByParent[rowKey(item)]?.drawn ?? [])
  const childContext = contextBelow(itemTypeContext)
  const draw = (child: Item) => (
    <Layout
      key={child.id}
      item={child}
      version={child.version}
      appState={appState}
      depth={depth + 1}
      itemTypeContext={childContext}
      maxToRenderByParent={maxToRenderByParent}
      styles={styles}
    />
  )
  const items: Item[] = []
  const rows: ReactNode[] = []
  let backlinks: ReactNode
  for (const entry of chosen) {
    if ("firstRow" in entry) rows.push(drawGap(entry, items.at(-1), rowLineHeight(font)))
    else if (entry.isBacklinkRoot) backlinks = draw(entry)
    else {
      items.push(entry)
      rows.push(draw(entry))
    }
  }
  const canAddSibling =
    !platformFlags.mobileLayout && !pageGlobals.READ_ONLY_MAIN_TREE && !item.parent?.childrenAreInReadOnlyTree
  const showsAddSibling = canAddSibling && !props.isMainContainer && rows.length > 0
  const listClass = layoutClasses(props, theme, font).children
  return (
    <div
      className={`children ${listClass} ${props.className ?? ""}`}
      ref={props.childrenRef}
      onScroll={props.onScroll}
      onPointerMove={props.onPointerMove}
      onPointerLeave={props.onPointerLeave}
    >
      {uiDecorators(
        "item:children",
        () => (
          <>
            {rows}
            {children}
            {after}
            {showsAddSibling && drawAddSiblingButton(theme, font)}
            {backlinks}
          </>
        ),
        { root: item, items, renderedItems: [...rows, backlinks], children },
      )}
    </div>
  )
}

const drawGap = ({ firstRow, rows, size }: RowGap, above: Item | undefined, lineHeight: number) => (
  <div
    key={`gap after ${above?.id}`}
    className={GAP_CLASS}
    data-first-row={firstRow}
    // When the gap is filled, the browser must keep a row in its place, not the gap.
    style={{ overflowAnchor: "none", ...(size ? { flexShrink: 0, ...size } : { height: rows * lineHeight }) }}
  />
)

const contexts = new Map<string, ItemTypeContext>()

/** The same record for every list of a level: a new one would draw all its rows again. */
function contextBelow({ itemType, depth }: ItemTypeContext): ItemTypeContext {
  const key = `${itemType}${depth}`
  let context = contexts.get(key)
  if (!context) contexts.set(key, (context = { itemType, depth: depth + 1 }))
  return context
}

/** A list that scrolls inside its own box, such as a board's column. It draws by its own scroll position. */
function ScrollableChildrenList(props: ChildrenListProps) {
  const { item, appState } = props
  const [budgets, , list] = useVisibleItemWindow(item, "box", appState.searchQuery)
  const box: ChildrenListProps = {
    ...props,
    maxToRenderByParent: budgets,
    childrenRef: list,
    className: `${props.className ?? ""} ${VERTICAL_BOX_CLASS}`,
    onScroll() {
      ioc.maybe("moving")?.placeDropLineIfNeeded()
      if (platformFlags.iOS) passScrollingOn(list.current!)
    },
  }
  return drawPlainList(box, useTheme(), useFont())
}

/** On iOS a box that has reached one of its ends doesn't scroll the page around it. */
function passScrollingOn(list: HTMLElement) {
  const { scrollTop, scrollHeight, clientHeight, offsetTop } = list
  const page = document.documentElement
  const show = (element: Element | null, block: "start" | "end") =>
    element?.scrollIntoView({ block, behavior: scrollBehavior() })
  if (scrollTop > 0) {
    if (scrollHeight <= clientHeight + scrollTop) show(list, "start")
  } else if (page.scrollHeight <= 1.5 * page.clientHeight) show(document.querySelector(".page > .project"), "end")
  else if (scrollHeight / 2 > list.getBoundingClientRect().top - offsetTop) show(list, "end")
}
