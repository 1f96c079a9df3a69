import { type RefObject, useLayoutEffect, useRef } from "react"
import { keepWriting } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useWindowResize } from "../../../org/kit/hooks/use-window-resize"
import { Icon } from "../../../org/kit/icons/icon"
import { BOARD_COLUMN_SLOT_WIDTH, BOARD_SEARCH_COLUMN_WIDTH } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { layoutLeft } from "../../../org/platform/layout-left"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { getVisibleChildItems, hasVisibleChildren } from "../../classes/item-visibility"
import { addChild } from "../../commands/items"
import { rowKey } from "../../lookups/item-rows"
import { HORIZONTAL_BOX_CLASS, rowOf } from "../../screen/rows"
import { ChildrenList } from "../children/children-list"
import { onExpandButtonClick } from "../item/expand-button"
import { ItemRow } from "../item/item-row"
import type { LayoutProps } from "../item/layout-props"
import { ListEndSpacer } from "../item/list-end-spacer"
import { PLACED_CONTROLS } from "../item/row-styles"
import {
  countedRows,
  fixedRenderBudget,
  ScrollDirection,
  useColumnWindow,
  useContainerEdgeScroll,
  useFirstMatch,
  useScrollMemory,
} from "../window"
import { BOARD_LAYOUT_STYLES, SEARCHED_BOARD_STYLES } from "./board-styles"

const boardContext = { itemType: "board", depth: 0 } as const

/** The steps and the zone. A phone shows one column at a time, and a wider zone would reach into the text of its cards. */
const EDGE_SCROLL = platformFlags.mobileLayout ? ([8, 3, 50] as const) : ([15, 5, 125] as const)

/** An item whose children stand side by side as columns, with theirs as cards. */
export function Board(given: LayoutProps) {
  const { item, isRoot = false, appState } = given
  const styles = appState.searchQuery ? SEARCHED_BOARD_STYLES : BOARD_LAYOUT_STYLES
  const props = { ...given, styles, itemTypeContext: boardContext }

  useLayoutEffect(() => {
    // The item may have been moved here from inside another board, where it was counted as a plain list.
    if (isRoot || (countedRows()(item) ?? 1) <= 1) return
    item.markChanged()
    void shell.rerenderApp()
  }, [item, isRoot])

  // An empty board has nothing to fold away, and shows where its first column is made.
  const isOpen = isRoot || item.isVisuallyExpanded || !hasVisibleChildren(item)
  return (
    <ItemRow {...props} typeClassName="board">
      {isOpen && <BoardColumnsStrip {...props} />}
    </ItemRow>
  )
}

function BoardColumnsStrip(props: LayoutProps) {
  const { item, isRoot = false, appState } = props
  const strip = useRef<HTMLDivElement>(null)
  useWindowResize(useRedraw())
  useWindowWidth(strip, !isRoot)

  const shown = getVisibleChildItems(item)
  const backlinks = shown.find(column => column.isBacklinkRoot)
  const columns = shown.filter(column => column !== backlinks)
  const slotWidth = appState.searchQuery ? BOARD_SEARCH_COLUMN_WIDTH : BOARD_COLUMN_SLOT_WIDTH
  // On a phone the next column always shows its edge.
  const inWindow = Math.ceil(window.innerWidth / Math.min(slotWidth, 0.9 * window.innerWidth))
  const isSearching = appState.searchQuery !== ""
  const { drawn, leftOut, columnWidth } = useColumnWindow(strip, item, columns, inWindow, slotWidth, isSearching)
  const remember = useScrollMemory(strip, item, columnWidth, isSearching)
  useFirstMatch(strip, columns, appState.searchQuery)
  const edges = useContainerEdgeScroll(strip, ScrollDirection.Horizontal, ...EDGE_SCROLL)

  return (
    <ChildrenList
      {...props}
      expanded
      isMainContainer
      maxToRenderByParent={{
        [rowKey(item)]: { value: columns.length, checkSum: 0, drawn: backlinks ? [...drawn, backlinks] : drawn },
        ...(backlinks && fixedRenderBudget(backlinks, 0)),
      }}
      childrenRef={strip}
      className={HORIZONTAL_BOX_CLASS}
      onPointerMove={edges.onPointerMoveWhenDragging}
      onPointerLeave={edges.onPointerLeave}
      onScroll={() => {
        remember()
        ioc.maybe("moving")?.placeDropLineIfNeeded()
      }}
    >
      <ListEndSpacer horizontal spaceAfter={leftOut * columnWidth} print={appState.print} />
      {drawAddButton(item, "addColumnButton", "Add a column")}
    </ChildrenList>
  )
}

/** A board inside a page is wider than the sheet: its strip reaches from the left bar to the window's edge. */
function useWindowWidth(strip: RefObject<HTMLElement | null>, isNested: boolean) {
  useLayoutEffect(() => {
    const element = strip.current
    const page = element?.closest(".page")
    const container = page?.parentElement
    if (!isNested || !element || !page || !container) return
    const place = () => {
      const indent = layoutLeft(element.parentElement!) - layoutLeft(container)
      element.style.setProperty("--strip-indent", `${indent}px`)
      element.style.setProperty("--strip-width", `${container.offsetWidth}px`)
    }
    place()
    // In the next frame: an observer must not resize what it observes.
    let frame = 0
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(place)
    })
    observer.observe(container)
    observer.observe(page)
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [strip, isNested])
}

/** A child of a board: its name, and its cards in a list that scrolls by itself. */
export function drawBoardColumn(props: LayoutProps) {
  const { item } = props
  const isOpen = item.isVisuallyExpanded
  const hidesCards = !isOpen && hasVisibleChildren(item)
  return (
    <ItemRow {...props} typeClassName={COLUMN_CLASSES}>
      <ChildrenList {...props} expanded={isOpen}>
        {!hidesCards && drawAddButton(item, "addCardButton", "Add a card")}
      </ChildrenList>
      {hidesCards && (
        <button type="button" className="expandColumnButton" onMouseDown={keepWriting} onClick={onExpandButtonClick}>
          <Icon icon="eye-slash" /> Expand column
        </button>
      )}
    </ItemRow>
  )
}

export function drawBoardCard(props: LayoutProps) {
  return (
    <ItemRow {...props} typeClassName={CARD_CLASSES}>
      {props.item.isVisuallyExpanded && <ChildrenList {...props} expanded />}
    </ItemRow>
  )
}

const COLUMN_CLASSES = `boardColumn ${PLACED_CONTROLS}`
const CARD_CLASSES = `boardCard ${PLACED_CONTROLS}`

/** The caret goes to the new item, which scrolls it into view. */
function drawAddButton(item: Item, className: string, label: string) {
  if (item.childrenAreInReadOnlyTree) return null
  const add = () => {
    if (!item.areChildrenVisible) item.isExpanded = true
    const created = addChild(item.projectReference, item.children.length)?.getItem()
    if (!created || !platformFlags.mobileLayout) return
    // A strip that snaps stays with its button, and would cut off the new column's name.
    requestAnimationFrame(() => rowOf(created)?.scrollIntoView({ block: "nearest", inline: "center" }))
  }
  return (
    <button type="button" className={className} aria-label={label} onMouseDown={keepWriting} onClick={add}>
      <Icon icon="plus" />
    </button>
  )
}
