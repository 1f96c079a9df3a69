import { memo } from "react"
import { shallowEqual } from "../../../org/util/shallow-equal"
import type { LayoutProps } from "../item/layout-props"
import { useStableBudgets } from "../window"
import { BacklinkBreadcrumbs } from "./backlink-breadcrumbs"
import { BulletItem } from "./bullet-item"
import { PageRootList } from "./page-root-list"

/** Draws an item in the layout that its place asks for. Pages and lists draw every item through it. */
export const ItemLayout = memo(function Layout(props: LayoutProps) {
  const { item, isRoot = false, itemTypeContext } = props
  const budgets = useStableBudgets(props.maxToRenderByParent, item)
  const isMainContainer = isRoot || (itemTypeContext.itemType === "board" && itemTypeContext.depth === 1)
  const Chosen = itemTypeContext.depth === 0 ? PageRootList : BulletItem
  return (
    <Chosen
      {...props}
      isMainContainer={isMainContainer}
      maxToRenderByParent={budgets}
      renderBeforeName={item.isBacklink ? <BacklinkBreadcrumbs item={item} /> : undefined}
    />
  )
}, showsTheSame)

/** Budgets are one record for the whole page. An item looks only at the rows inside it. */
function showsTheSame({ maxToRenderByParent: before, ...old }: LayoutProps, props: LayoutProps): boolean {
  const { maxToRenderByParent: now, ...others } = props
  return before[props.item.id]?.checkSum === now[props.item.id]?.checkSum && shallowEqual(old, others)
}
