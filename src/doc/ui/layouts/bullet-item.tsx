import { memo, type Ref } from "react"
import { uiDecorators } from "../../../metal/registries"
import { ChildrenList } from "../children/children-list"
import { AddChildButton } from "../item/add-child-button"
import { ItemRow } from "../item/item-row"
import type { LayoutProps } from "../item/layout-props"

/** An ordinary item with its list of children. */
export const BulletItem = memo(function BulletRow(props: LayoutProps & { containerRef?: Ref<HTMLDivElement> }) {
  const { item, appState, isRoot = false, isMainContainer } = props
  const canGrow = isMainContainer && !appState.searchQuery && !item.childrenAreInReadOnlyTree
  const { maxToRenderByParent, ...row } = props
  return (
    <ItemRow {...row}>
      <ChildrenList {...props} expanded={isRoot || item.isVisuallyExpanded} maxToRenderByParent={maxToRenderByParent} />
      {canGrow && uiDecorators("add-child-button", AddChildButton, { item })}
    </ItemRow>
  )
})
