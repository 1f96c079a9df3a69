import { uiDecorators } from "../../../metal/registries"
import { ChildrenList, scrollsInBox } from "../children/children-list"
import { AddChildButton } from "../item/add-child-button"
import { ItemRow } from "../item/item-row"
import type { ItemRowProps, LayoutProps } from "../item/layout-props"

/** An ordinary item with its list of children. */
export function drawBulletItem(props: LayoutProps & Pick<ItemRowProps, "containerRef">) {
  const { item, appState, isRoot = false, isMainContainer } = props
  const isOpen = isRoot || item.isVisuallyExpanded
  // An empty box still shows what features put after its rows, such as a button that adds the first.
  const list = (isOpen || scrollsInBox(props)) && <ChildrenList {...props} expanded={isOpen} />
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
