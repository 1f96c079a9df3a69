import { hooks, ioc } from "../../../metal/registries"
import { isBoard } from "../../classes/boards"
import { isEmptyCommentContainer } from "../../classes/comment-container"
import type { Item } from "../../classes/item"
import { wouldShowToOthers } from "../../classes/readers"
import { isForgedButton } from "../../classes/templates"
import { readItemType } from "../../layouts"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { type ContentElement, nameContent, noteContent, type Row } from "../../screen/rows"
import { contentTextFromElement } from "../../text/content-text"
import { defaultDateFormat, formatDate } from "../../text/kinds/date-text"

declare module "../../../metal/keys" {
  interface HookValues {
    /** Whether an item holds nothing: features answer false for items that hold something other than text. */
    "item:is-empty": Item
    /** Whether Backspace or Delete may join an item into its neighbour. */
    "item:can-merge": { merged: Item; target: Item }
  }
  interface HookAnswers {
    "item:is-empty": boolean
    "item:can-merge": boolean
  }
}

/**
 * What is split off the item's name would leave its list: the title of somebody else's list goes to the user's own
 * outline, and a private item that a shared list mirrors goes there.
 */
export const keepsName = (item: Item): boolean =>
  item.isReadOnly() ||
  item.isAddedSubtreePlaceholder() ||
  isForgedButton(item) ||
  (item.parent !== null && wouldShowToOthers(item.toDestination(), item.parent))

/** The last line of a day's notes holds a blank, which `ignoresBlank` doesn't count. */
export function projectIsEmpty(row: Row, ignoresBlank = false): boolean {
  const item = getProjectReferenceFromDomProject(row).getItem()
  if (!item) return false
  const isEmpty =
    textIsEmpty(nameContent(row), ignoresBlank) &&
    (textIsEmpty(noteContent(row)) || hasOnlySearchedDay(item)) &&
    row.classList.contains("task") &&
    !row.classList.contains("shared")
  return hooks("item:is-empty", item, isEmpty)
}

export function projectIsMergeable(row: Row, targetRow: Row): boolean {
  const merged = getProjectReferenceFromDomProject(row).getItem()
  const target = getProjectReferenceFromDomProject(targetRow).getItem()
  if (!merged || !target) return false
  const canMerge =
    merged.children.every(isEmptyCommentContainer) &&
    (!merged.noteInPlainText || hasOnlySearchedDay(merged)) &&
    !merged.sharedInfo &&
    !merged.isCompleted &&
    !merged.isReadOnly() &&
    ![merged, target].some(item => isBoard(item) || item.isMirror() || hasMirrors(item) || isForgedButton(item)) &&
    readItemType(merged) === readItemType(target) &&
    // A private line above a shared list would become a part of its title.
    (projectIsEmpty(row) || !wouldShowToOthers(merged, target))
  return hooks("item:can-merge", { merged, target }, canMerge)
}

/** A day's list dates each item that is made in it. Others that the search shows there may have a date of their own. */
const hasOnlySearchedDay = ({ isCreatedForSearch, noteInPlainText }: Item) =>
  isCreatedForSearch &&
  (ioc.maybe("date")?.searched.strict ?? []).some(day => formatDate(day, defaultDateFormat(false)) === noteInPlainText)

/** Of the text on the page: what was just typed isn't stored yet. */
function textIsEmpty(content: ContentElement | null, ignoresBlank = false): boolean {
  const text = content && contentTextFromElement([content])
  return !text || text.isEmpty() || (ignoresBlank && text.isBlank())
}

function hasMirrors(item: Item) {
  return Object.keys(item.toDestination().metadata.mirrorMetadata?.mirrorRootIds ?? {}).length > 0
}
