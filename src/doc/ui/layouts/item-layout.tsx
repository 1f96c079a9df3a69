import { memo } from "react"
import type { LayoutProps } from "../item/layout-props"
import { BacklinkBreadcrumbs } from "./backlink-breadcrumbs"
import { drawBulletItem } from "./bullet-item"
import { PageRootList } from "./page-root-list"

/** Draws an item in the layout that its place asks for. Pages and lists draw every item through it. */
export const ItemLayout = memo(function Layout(props: LayoutProps) {
  const { item, isRoot = false, itemTypeContext } = props
  const placed = {
    ...props,
    isMainContainer: isRoot || (itemTypeContext.itemType === "board" && itemTypeContext.depth === 1),
    renderBeforeName: item.isBacklink ? <BacklinkBreadcrumbs item={item} /> : undefined,
  }
  return itemTypeContext.depth === 0 ? <PageRootList {...placed} /> : drawBulletItem(placed)
}, showsTheSame)

/** Budgets are one record for the whole page. An item looks only at the rows inside it. */
function showsTheSame(old: LayoutProps, props: LayoutProps): boolean {
  const rows = ({ item, maxToRenderByParent }: LayoutProps) => maxToRenderByParent[item.id]?.checkSum
  // Every row is asked with each drawing, so no record is copied.
  for (const key in props) {
    const name = key as keyof LayoutProps
    if (name !== "maxToRenderByParent" && props[name] !== old[name]) return false
  }
  return rows(old) === rows(props)
}
