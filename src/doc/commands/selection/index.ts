import { editsName, getCurrentlyFocusedContent } from "../../../editor/content"
import { platformFlags } from "../../../org/platform/flags"
import { pointerRest } from "../../../org/platform/pointer-rest"
import { type ContentElement, getProject, isNavigable } from "../../screen/rows"
import { pressBesideText } from "./press-beside-text"
import { handleSelectionPress } from "./select-by-click"
import { startDragSelection } from "./select-by-drag"

export {
  addToSelection,
  clearItemSelection,
  coveringItem,
  deselectWhatLeft,
  getItemSelectedContainer,
  getSelectedEntries,
  getSelectedItems,
  getSelectedItemsInOrder,
  getSelectedProjectElements,
  getSelectedProjectsAndNavigableDescendants,
  isProjectElementWithinSelection,
  isSelected,
  itemsMeantByKeys,
  keysMeanSelection,
  selectEntries,
} from "./change-selection"
export { noteMove, restoreSelectionState, saveSelectionState } from "./saved-selection"
export { itemSelectionDocumentClickHandler, notifyContentFocused } from "./select-by-click"
export { isDragMode, isDragSelecting, setDragMode } from "./select-by-drag"
export {
  expandItemSelectionUpOrDown,
  itemSelectAll,
  nextOutside,
  startItemSelectionWithProject,
} from "./select-by-keyboard"
export { itemSelection } from "./selection-store"
export { beforeWait, isFocusFree, isPageCovered } from "./text-focus"

/** The longest time between its two clicks, in milliseconds. */
const DOUBLE_CLICK = 500

/** Presses in names select items, by modifier keys or by dragging on. */
export function installSelectionMouseHandlers(): void {
  if (platformFlags.mobileLayout) return
  document.addEventListener("mousedown", holdNoteOpen, { capture: true })
  document.addEventListener("mousedown", event => {
    const content =
      (event.target as Element).closest?.<ContentElement>(".name > .content, .name .content") ?? pressBesideText(event)
    if (!content || !isNavigable(getProject(content)) || !content.closest(".page")) return
    if (!handleSelectionPress(event, content)) startDragSelection(content)
  })
}

/**
 * A note shrinks when it loses the focus, which a press elsewhere takes at once. The rows below would move under the
 * pointer: its click would miss, or count as a drag across them, and the second one of a double click would select a word
 * of another row. So the note keeps its size until the pointer rests.
 */
function holdNoteOpen(event: MouseEvent): void {
  const content = getCurrentlyFocusedContent()
  const note = content && !editsName(content) ? content.closest(".notes") : null
  if (!note || event.button !== 0) return
  note.classList.add("heldOpen")
  void pointerRest(DOUBLE_CLICK, true).then(() => note.classList.remove("heldOpen"))
}
