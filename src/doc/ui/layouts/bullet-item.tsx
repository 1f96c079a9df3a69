import { uiDecorators } from "../../../metal/registries"
import { drawChildrenList, scrollsInBox } from "../children/children-list"
import { AddChildButton } from "../item/add-child-button"
import { ItemRow } from "../item/item-row"
import type { ItemRowProps, LayoutProps } from "../item/layout-props"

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
