import { hooks, ioc } from "../../../metal/registries"
import { isSelected } from "../../commands/selection"
import { readItemType } from "../../layouts"
import { getProject } from "../../screen/rows"
import { isMarkedAsMoving } from "../drag/drag-state"
import type { ItemRowProps } from "./layout-props"

interface RowState {
  hasChildrenToShow: boolean
  /** It has a note, or one is being begun. */
  isNoted: boolean
}

/** The classes of a row: the rest of the system reads an item's visible state from them. */
export function rowClasses(props: ItemRowProps, state: RowState, styleClass: string): string {
  const { item, appState, isRoot, isMainContainer, typeClassName } = props
  const isMirror = ioc.maybe("is-mirror")?.(item) ?? false
  const isOpen = item.isVisuallyExpanded
  let classes = `project ${styleClass}`
  if (!isMirror && ioc.maybe("mirrors-of")?.(item)?.length) classes += " hasMirrors"
  if (item.isBacklinkRoot) classes += " references"
  if (item.children.length === 0) classes += " task"
  if (item.isCompleted) classes += " done"
  if (state.isNoted) classes += " noted"
  if (item.sharedInfo) classes += " shared"
  if (item.isAddedSubtreePlaceholder()) classes += " addedShared"
  if (!isRoot && isOpen) classes += " open"
  if (!isRoot && !isOpen && state.hasChildrenToShow) classes += " collapsed"
  if (isMainContainer) classes += " selected"
  if (isRoot) classes += " root"
  if (isMainTreeRoot(props)) classes += " mainTreeRoot"
  if (isSelected(item)) classes += " addedToSelection"
  if (isMarkedAsMoving(item.id)) classes += " moving"
  if (typeClassName) classes += ` ${typeClassName}`
  if (item.gid && item.gid !== "guideContent") classes += ` gid-${item.gid}`
  if (appState.settings.features.check && readItemType(item) === "todo") classes += " checkmark"
  return withClasses(classes, hooks("item:classes", { item, classes: [] }, classesOf))
}

const classesOf = (value: { classes: string[] }) => value.classes

export const withClasses = (first: string, more: readonly (string | false | undefined)[]) =>
  more.reduce<string>((all, name) => (name ? `${all} ${name}` : all), first)

/** The root of the user's own outline has no name to show. */
export function isMainTreeRoot({ item }: Pick<ItemRowProps, "item">): boolean {
  return item.isMainDocumentRoot && !item.projectTree?.isShared()
}

/** Shows which row a control belongs to while it is held or pointed at. */
export const highlightRow = (on: boolean) => (event: { currentTarget: Element }) => {
  getProject(event.currentTarget)?.classList.toggle("highlighted", on)
}
