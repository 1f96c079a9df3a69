import { pageGlobals } from "../../org/platform/page-globals"
import { isCommentContainer } from "../classes/comment-container"
import type { Item } from "../classes/item"
import { marksComment } from "../rules/comment-mark"
import { changeOutline } from "../undo/change-outline"

const LAYOUT_MODES = ["bullets", "board", "dashboard", "todo", "p", "h1", "h2", "cmnt", "cmnt-c"] as const

/** What an item is: it decides how the item and its children are shown. */
export type LayoutMode = (typeof LAYOUT_MODES)[number]

const modes = new Map<unknown, LayoutMode>([...LAYOUT_MODES.map(mode => [mode, mode] as const), ["check", "todo"]])

/**
 * The type of an item, or of the one that it shows. Older items keep theirs in `fmt`, or call a to-do "check". Metadata
 * come from other people too: a value that means nothing here is a plain item.
 */
export function readItemType(item: Item): LayoutMode {
  const { layoutMode, fmt } = item.toDestination().metadata
  const mode = modes.get(layoutMode) ?? "bullets"
  return mode === "bullets" && (fmt === "p" || fmt === "h1" || fmt === "h2") ? fmt : mode
}

/**
 * Whether the user may change the type. Comments and the header above them keep theirs: as anything else, a comment
 * would be open to everybody. Roots and lists of backlinks take no edit, but have a type that may be changed.
 */
export function canSetItemType(item: Item): boolean {
  const shown = item.toDestination()
  if (marksComment(shown.metadata) || isCommentContainer(shown)) return false
  if (pageGlobals.READ_ONLY_MAIN_TREE || shown.projectTree?.isReadOnly() !== false) return false
  return shown.isRoot || shown.isBacklinkRoot || !shown.isReadOnly()
}

/**
 * Changes the type, in the open undo step or in one of its own; `null` leaves a plain item without a stored type. The
 * old `fmt` goes, or the item would keep its look whatever is chosen.
 */
export function setItemType(item: Item, type: LayoutMode | null): void {
  if (!canSetItemType(item)) return
  changeOutline(() =>
    item.setMetadata(metadata => {
      delete metadata.fmt
      if (type) metadata.layoutMode = type
      else delete metadata.layoutMode
    }),
  )
}
