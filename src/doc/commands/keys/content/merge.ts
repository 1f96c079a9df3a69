import { caretIsAt, focusItemNameEnd, offsetBehind, plainTextIn, setCaretInContent } from "../../../../editor/caret"
import { editsName, readToMove, runAsEdit, saveContent } from "../../../../editor/content"
import { hooks } from "../../../../metal/registries"
import { touchLayout } from "../../../../org/ports/touch"
import { getProjectReferenceFromDomProject } from "../../../lookups/find-items"
import {
  type ContentElement,
  getNextProject,
  getParent,
  getPreviousProject,
  getProject,
  nameContent,
  type Row,
  rowOf,
} from "../../../screen/rows"
import { contentTextFromElement } from "../../../text/content-text"
import { changeOutline } from "../../../undo/change-outline"
import { deleteProjects, deleteProjectsWithWarning, projectIsEmpty, projectIsMergeable } from "../../items"
import { type ContentKey, type ContentKeyEvent, inContent, readOnlyItem } from "./content-key"

/** Backspace at the start of a name deletes an empty item, or joins it with the one above. */
export function pressBackspace(content: ContentElement, event: Pick<ContentKeyEvent, "preventDefault">): void {
  const row = getProject(content)
  if (!row) return
  if (!editsName(content)) {
    backspaceInNote(content, row, event)
    return
  }
  if (row.classList.contains("selected") || !caretIsAt(content, 0)) return
  const item = getProjectReferenceFromDomProject(row).getItem()
  if (item && projectIsEmpty(row) && !item.isReadOnly()) {
    event.preventDefault()
    deleteProjectsWithWarning([item], { focusNeighbour: "up" })
    return
  }
  const previous = getPreviousProject(row)
  if (previous.classList.contains("selected") || !areJoinable(previous, row)) return
  event.preventDefault()
  merge(previous, row)
  touchLayout.scrollCursorIntoViewIfNeeded()
  touchLayout.maybeDismissKeyboard()
}

function backspaceInNote(content: ContentElement, row: Row, event: Pick<ContentKeyEvent, "preventDefault">) {
  if (contentTextFromElement([content]).getPlainText().trim() !== "") return
  event.preventDefault()
  runAsEdit(content, () => {
    content.replaceChildren()
    saveContent(content)
    focusItemNameEnd(row)
  })
}

/** Delete at the end of a name joins the item with the one below. */
export function registerJoinByDelete(): void {
  hooks.middleware("editor:keyboard-shortcut:del", (event, next) => {
    let isHandled = false
    inContent(key => {
      isHandled = pressDelete(key)
    })(event)
    return isHandled ? undefined : next(event)
  })
}

/** True when no feature gets the key any more. */
function pressDelete(key: ContentKey): boolean {
  const { event, content, row, isName } = key
  if (!isName) return true
  if (readOnlyItem(key)) {
    event.preventDefault()
    return true
  }
  if (row.classList.contains("selected") || !caretIsAt(content, -1)) return false
  const below = getNextProject(row)
  if (!areJoinable(row, below) || getProjectReferenceFromDomProject(below).isReadOnly()) return false
  event.preventDefault()
  merge(row, below)
  return true
}

const areJoinable = (upper: Row, lower: Row) =>
  upper !== lower && getParent(upper) === getParent(lower) && projectIsMergeable(upper, lower)

/** The upper name goes in front of the lower one. The lower item lives on with its note, children and identity. */
function merge(upper: Row, lower: Row) {
  // What a template's button shows is not its name.
  if ([upper, lower].some(row => nameContent(row)?.classList.contains("readOnly"))) return
  const upperText = readToMove(nameContent(upper)!)
  const lowerText = readToMove(nameContent(lower)!)
  const survivor = getProjectReferenceFromDomProject(lower).getItem()
  const merged = getProjectReferenceFromDomProject(upper).getItem()
  if (!survivor || !merged) return
  const joined = upperText.concatenate(lowerText).getText()
  changeOutline(() => {
    const former = survivor.name
    survivor.projectReference.applyLocalEdit(joined, null)
    // A failed edit is only reported. The text must stand in the lower item before the upper one goes. The end of one
    // that is too long stands below it.
    if (survivor.name === former && former !== joined) return
    deleteProjects([merged], { inOpenBatch: true })
    const name = nameContent(rowOf(survivor))
    if (name) setCaretInContent(name, offsetBehind(upperText.getPlainText(), plainTextIn(name)))
  })
}
