import { hooks, ioc } from "../../../metal/registries"
import { getProject } from "../../commands/rows"
import { isSelected } from "../../commands/selection"
import type { ItemRowProps } from "./layout-props"

interface RowState {
  hasChildrenToShow: boolean
  noteFocused: boolean
}

/** The classes of a row: the rest of the system reads an item's visible state from them. */
export function rowClasses(props: ItemRowProps, state: RowState, styleClass: string): string {
  const { item, appState, isRoot, isMainContainer, typeClassName } = props
  const layoutMode = item.layoutMode
  const isMirror = ioc.maybe("is-mirror")?.(item) ?? false
  const classes = ["project", styleClass]
  const add = (name: string, on: unknown) => {
    if (on) classes.push(name)
  }
  add("hasMirrors", !isMirror && (ioc.maybe("mirrors-of")?.(item)?.length ?? 0) > 0)
  add("references", item.isBacklinkRoot)
  add("task", item.children.length === 0)
  add("done", item.isCompleted)
  add("noted", item.note !== "" || state.noteFocused)
  add("shared", item.sharedInfo)
  add("addedShared", item.isAddedSubtreePlaceholder())
  add("open", !isRoot && item.isVisuallyExpanded)
  add("collapsed", !isRoot && !item.isVisuallyExpanded && state.hasChildrenToShow)
  add("selected", isMainContainer)
  add("root", isRoot)
  add("mainTreeRoot", isMainTreeRoot(props))
  add("addedToSelection", isSelected(item))
  add(typeClassName ?? "", typeClassName)
  add(`gid-${item.gid}`, item.gid && item.gid !== "guideContent")
  add("checkmark", appState.settings.features.check && (layoutMode === "check" || layoutMode === "todo"))
  return [...classes, ...hooks("item:classes", { item, classes: [] }, value => value.classes)].join(" ")
}

/** The root of the user's own outline has no name to show. */
export function isMainTreeRoot({ item }: Pick<ItemRowProps, "item">): boolean {
  return item.isMainDocumentRoot && !item.projectTree?.isShared()
}

/** Shows which row a control belongs to while it is held or pointed at. */
export const highlightRow = (on: boolean) => (event: { currentTarget: Element }) => {
  getProject(event.currentTarget)?.classList.toggle("highlighted", on)
}
