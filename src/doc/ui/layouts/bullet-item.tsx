import { uiDecorators } from "../../../metal/registries"
import { ChildrenList } from "../children/children-list"
import { AddChildButton } from "../item/add-child-button"
import { ItemRow } from "../item/item-row"
import type { ItemRowProps, LayoutProps } from "../item/layout-props"

/** An ordinary item with its list of children. */
export function drawBulletItem(props: LayoutProps & Pick<ItemRowProps, "containerRef">) {
  const { item, appState, isRoot = false, isMainContainer } = props
  const list = (isRoot || item.isVisuallyExpanded) && <ChildrenList {...props} expanded />
  if (!isMainContainer) return <ItemRow {...props}>{list}</ItemRow>
  const canGrow = !appState.searchQuery && !item.childrenAreInReadOnlyTree
  return (
    <ItemRow {...props}>
      {list}
      {canGrow && uiDecorators("add-child-button", drawAddChildButton, { item })}
    </ItemRow>
  )
}

const drawAddChildButton = ({ item }: Pick<LayoutProps, "item">) => <AddChildButton item={item} />
