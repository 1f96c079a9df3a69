import { type ReactNode, type Ref, useContext, useRef } from "react"
import { hooks, ioc, uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import { pageGlobals } from "../../../org/platform/page-globals"
import type { Item } from "../../classes/item"
import { itemSelection } from "../../commands/selection"
import { GAP_CLASS } from "../../screen/rows"
import { layoutClasses } from "../item/item-styles"
import type { ItemTypeContext, LayoutProps, RowGap } from "../item/layout-props"
import { ListEndSpacer } from "../item/list-end-spacer"
import { rowLineHeight, type ScrollData, useScrollMemory, useVisibleItemWindow } from "../window"
import { AddSiblingButton } from "./add-sibling-button"
import { chooseChildren } from "./choose-children"
import { LayoutContext } from "./layout-context"

const NESTED_CONTAINER_ROW_LIMIT = 25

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
}

/** The children of an open item, as many of them as the page has room for. */
export function ChildrenList(props: ChildrenListProps) {
  const { item, appState, maxToRenderByParent, children } = props
  if (hooks("item:is-scrollable-container:vertical", { item }, false)) return <ScrollableChildrenList {...props} />
  return appState.print || maxToRenderByParent[item.id] ? <PlainList {...props} /> : children
}

function PlainList(props: ChildrenListProps) {
  const { item, appState, depth, itemTypeContext, styles, maxToRenderByParent, expanded, children } = props
  const Layout = useContext(LayoutContext)
  const theme = useTheme()
  const font = useFont()
  const after = uiDecorators("item:children:after", drawPieces, { item, pieces: [] })
  if (!expanded) {
    return (
      <>
        {children}
        {after}
      </>
    )
  }

  const chosen = chooseChildren(item, maxToRenderByParent, appState.print)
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
  const canAddSibling = !pageGlobals.READ_ONLY_MAIN_TREE && !item.parent?.childrenAreInReadOnlyTree
  const showsAddSibling = canAddSibling && !props.isMainContainer && rows.length > 0
  const listClass = layoutClasses(props, theme, font).children
  return (
    <div className={`children ${listClass} ${props.className ?? ""}`} ref={props.childrenRef} onScroll={props.onScroll}>
      {uiDecorators(
        "item:children",
        () => (
          <>
            {rows}
            {children}
            {after}
            {showsAddSibling && addSiblingButton}
            {backlinks}
          </>
        ),
        { root: item, items, renderedItems: [...rows, backlinks], children },
      )}
    </div>
  )
}

const drawGap = ({ firstRow, rows }: RowGap, above: Item | undefined, lineHeight: number) => (
  <div
    key={`gap after ${above?.id}`}
    className={GAP_CLASS}
    data-first-row={firstRow}
    // When the gap is filled, the browser must keep a row in its place, not the gap.
    style={{ height: rows * lineHeight, overflowAnchor: "none" }}
  />
)

const addSiblingButton = <AddSiblingButton />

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
  const { item, appState, depth, expanded, children } = props
  const list = useRef<HTMLDivElement>(null)
  const saved = useRef((item.scrollData as ScrollData | undefined)?.initialMaxToRender ?? 0)
  const fits = depth === 1 ? window.innerHeight / rowLineHeight(useFont()) : NESTED_CONTAINER_ROW_LIMIT
  const [budgets, leftOut, budget] = useVisibleItemWindow(
    item,
    item.isCurrentItem ? undefined : list,
    Math.max(saved.current, fits),
    itemSelection.entries.length > 0,
  )
  const isOpen = expanded || item.isCurrentItem
  const remember = useScrollMemory(list, item, budget, isOpen)
  return (
    <PlainList
      {...props}
      expanded={isOpen}
      maxToRenderByParent={budgets}
      childrenRef={list}
      className={`${props.className ?? ""} vertical-scrollable-container`}
      onScroll={() => {
        remember()
        ioc.maybe("moving")?.placeDropLineIfNeeded()
      }}
    >
      {isOpen && <ListEndSpacer spaceAfter={leftOut} print={appState.print} />}
      {children}
    </PlainList>
  )
}
