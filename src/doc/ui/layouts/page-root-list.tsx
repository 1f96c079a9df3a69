import { observer } from "mobx-react-lite"
import { focusItemNameEnd } from "../../../editor/caret"
import { search } from "../../../org/ports/search"
import { getAppState } from "../../../org/state/store"
import { addChild } from "../../commands/items"
import { itemSelection } from "../../commands/selection"
import { isNavigable, type Row } from "../../screen/rows"
import type { LayoutProps } from "../item/layout-props"
import { ListEndSpacer } from "../item/list-end-spacer"
import { useVisibleItemWindow } from "../window"
import { drawBulletItem } from "./bullet-item"

/** The zoomed item with everything below it that is open. The window scrolls it. */
export const PageRootList = observer(function RootList(props: LayoutProps) {
  const [budgets, leftOut, row] = useVisibleItemWindow(
    props.item,
    "page",
    itemSelection.entries.length > 0,
    props.appState.searchQuery,
  )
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
  if (itemSelection.entries.length) return
  const rows = [...document.querySelectorAll<Row>(".page .project.selected .project")]
  const last = rows.findLast(isNavigable)
  const zoomed = getAppState().currentItem
  if (last) focusItemNameEnd(last)
  else if (zoomed && !search.isSearchActive()) addChild(zoomed.projectReference, zoomed.children.length)
}
