import { observer } from "mobx-react-lite"
import { focusItemNameEnd } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content"
import { uiDecorators } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { getAppState } from "../../../org/state/store"
import { addChild } from "../../commands/items"
import { itemSelection } from "../../commands/selection"
import { isNavigable, type Row } from "../../screen/rows"
import { drawChildrenList, scrollsInBox } from "../children/children-list"
import { AddChildButton } from "../item/add-child-button"
import { ItemRow } from "../item/item-row"
import type { ItemRowProps, LayoutProps } from "../item/layout-props"
import { ListEndSpacer } from "../item/list-end-spacer"
import { useVisibleItemWindow } from "../window"

/** An ordinary item with its list of children. */
export function drawBulletItem(props: LayoutProps & Pick<ItemRowProps, "containerRef">) {
  const { item, appState, isRoot = false, isMainContainer } = props
  const isOpen = isRoot || item.isVisuallyExpanded
  // An empty box still shows what features put after its rows, such as a button that adds the first.
  const hasList = isOpen || scrollsInBox(props)
  const drawList: ItemRowProps["drawList"] = hasList
    ? (theme, font) => drawChildrenList({ ...props, expanded: isOpen }, theme, font)
    : undefined
  if (!isMainContainer) return <ItemRow {...props} drawList={drawList} />
  const canGrow = !appState.searchQuery && !item.childrenAreInReadOnlyTree
  return (
    <ItemRow {...props} drawList={drawList}>
      {canGrow && uiDecorators("add-child-button", drawAddChildButton, { item })}
    </ItemRow>
  )
}

const drawAddChildButton = ({ item }: Pick<LayoutProps, "item">) => <AddChildButton item={item} />

/** The zoomed item with everything below it that is open. The window scrolls it. */
export const PageRootList = observer(function RootList(props: LayoutProps) {
  const [budgets, leftOut, row] = useVisibleItemWindow(props.item, "page", props.appState.searchQuery)
  return (
    <>
      {drawBulletItem({ ...props, isRoot: true, maxToRenderByParent: budgets, containerRef: row })}
      {/* One pixel more, so that there is always a place to click below the last row. */}
      <ListEndSpacer spaceAfter={leftOut + 1} print={props.appState.print} onClick={clickBelowPage} />
    </>
  )
})

/** Goes on writing at the end of the page. */
function clickBelowPage() {
  // A press that closes a menu gives the caret back to the text, and any other takes it away.
  if (itemSelection.entries.length || getCurrentlyFocusedContent()) return
  const rows = [...document.querySelectorAll<Row>(".page .project.selected .project")]
  const last = rows.findLast(isNavigable)
  const zoomed = getAppState().currentItem
  if (last) focusItemNameEnd(last)
  else if (zoomed && !search.isSearchActive()) addChild(zoomed.projectReference, zoomed.children.length)
}
