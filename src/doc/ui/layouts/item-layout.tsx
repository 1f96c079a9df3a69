import { memo } from "react"
import { ioc } from "../../../metal/registries"
import { useTheme } from "../../../org/kit/style/theme-context"
import { isBoard } from "../../classes/boards"
import type { Item } from "../../classes/item"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { rowKey } from "../../lookups/item-rows"
import { Breadcrumbs, smallPath, useNamesAbove } from "../breadcrumbs"
import type { LayoutProps } from "../item/layout-props"
import { Board, drawBoardCard, drawBoardColumn } from "./board"
import { drawBulletItem, PageRootList } from "./bullet-item"

/** Draws an item in the layout that its place asks for. Pages and lists draw every item through it. */
export const ItemLayout = memo(function Layout(props: LayoutProps) {
  const { item, isRoot = false, itemTypeContext } = props
  // Once it is on the page, a mirror follows its original. Before that it may lack its children: no arrow, no cards.
  if (item.identity.mirroringMetadata && !item.inDom) item.initChildrenIfNeeded()
  const placed = {
    ...props,
    isMainContainer: isRoot || (itemTypeContext.itemType === "board" && itemTypeContext.depth === 1),
    renderBeforeName: item.isBacklink ? <BacklinkBreadcrumbs item={item} /> : undefined,
  }
  if (itemTypeContext.itemType === "board") {
    if (itemTypeContext.depth === 1) return drawBoardColumn(placed)
    if (itemTypeContext.depth === 2) return drawBoardCard(placed)
  } else if (isBoard(item) && ioc("layouts").canRender("board", item)) {
    return <Board {...placed} />
  }
  return isRoot ? <PageRootList {...placed} /> : drawBulletItem(placed)
}, showsTheSame)

/** Budgets are one record for the whole page. An item looks only at the rows inside it. */
function showsTheSame(old: LayoutProps, props: LayoutProps): boolean {
  const rows = ({ item, maxToRenderByParent }: LayoutProps) => maxToRenderByParent[rowKey(item)]?.checkSum
  // Every row is asked with each drawing, so no record is copied.
  for (const key in props) {
    const name = key as keyof LayoutProps
    if (name !== "maxToRenderByParent" && props[name] !== old[name]) return false
  }
  return rows(old) === rows(props)
}

/** Above an item that links here: where in the outline it stands. */
const BacklinkBreadcrumbs = memo(function SourcePath({ item }: { item: Item }) {
  const theme = useTheme()
  const { sourceID } = ioc("mirror-item-metadata")(item).backlink ?? {}
  const source = typeof sourceID === "string" ? findItemByProjectIdGlobally(sourceID) : undefined
  useNamesAbove(source)
  if (!source) return null
  const isTopLevel = source.getAncestors().length === 1
  return (
    <Breadcrumbs
      {...smallPath}
      currentItem={source}
      version={source.version}
      hideCurrent
      showHome={isTopLevel}
      customCSSColorStyles={{
        notCurrentItemColor: theme.headerFlyoutPopupTextColor,
        separatorItemColor: theme.headerFlyoutPopupTextColor,
      }}
      style={{ position: "relative", top: 2, left: -8, height: 16, marginTop: 8, lineHeight: "24px" }}
    />
  )
})
