import { type CaretOffsets, focusItemNameEnd } from "../../../editor/caret"
import type { Item } from "../../classes/item"
import { wouldShowToOthers } from "../../classes/readers"
import type { Reference } from "../../classes/reference"
import { getProject, getProjectReferenceFromElement, type Row, rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { deleteProjects, projectIsEmpty } from "../items"
import { copiedIds } from "./clipboard-flags"

interface Place {
  parent: Item
  priority: number
  /** The empty item that the caret is in: the pasted items take its place. */
  replaced?: Item
}

/** The last paste, and the item that it left the caret in. */
let latest = { pasted: "", copy: "" }

/**
 * Pastes items of this outline at the item whose name has the caret. Any web page can put an item's id on the clipboard:
 * false if that would show others what the user hasn't copied in this browser.
 */
export function pasteCopiedItems(
  content: Element,
  references: Reference[],
  caret: CaretOffsets,
  wereCut: boolean,
): boolean {
  const row = getProject(content)
  const pasted = references.map(({ projectid }) => projectid).join()
  const place = row && findPlace(row, caret, pasted)
  if (!place) return true
  const { parent, priority, replaced } = place
  const copied = copiedIds()
  const isForeign = (reference: Reference) => {
    // What another window has cut is deleted now.
    const item = wereCut ? reference.getItem() : reference.getExistingOrDeletedItem()
    return item && !copied.has(item.id) && wouldShowToOthers(item, parent)
  }
  if (references.some(isForeign)) return false
  changeOutline(() => {
    const before = parent.children.length
    if (!parent.pasteUnder(references, priority)) return
    const count = parent.children.length - before
    if (count < 1) return
    const last = parent.children[priority + count - 1]
    if (replaced) deleteProjects([replaced], { inOpenBatch: true })
    // A column that had no cards is closed.
    if (!parent.areChildrenVisible) parent.isExpanded = true
    focusItemNameEnd(last && rowToEdit(last))
    latest = { pasted, copy: last?.id ?? "" }
  })
  return true
}

/**
 * Before the item at the start of its name, else below it if its children show, else after it. The same items again go
 * beside their copy: below it, each further one would lie in the one before.
 */
function findPlace(row: Row, caret: CaretOffsets, pasted: string): Place | undefined {
  const reference = getProjectReferenceFromElement(row)
  const item = reference.getItem()
  const shown = reference.toDestination()
  if (!item || reference.isInReadOnlyTree() || shown.isInReadOnlyTree()) return undefined

  const isZoomed = row.classList.contains("selected")
  const isEmpty = !isZoomed && projectIsEmpty(row, true)
  const isAtStart = caret.start === 0 && caret.end === 0
  const isOpen = isZoomed || row.classList.contains("open")
  const takesChildren = !reference.childrenAreInReadOnlyTree() && !shown.childrenAreInReadOnlyTree()
  const isRepeated = latest.pasted === pasted && latest.copy === item.id
  if (isOpen && takesChildren && !isEmpty && (isZoomed || !(isAtStart || isRepeated)))
    return { parent: item, priority: 0 }
  if (isZoomed || !item.parent) return undefined
  const isBefore = isEmpty || isAtStart
  return { parent: item.parent, priority: item.priority + (isBefore ? 0 : 1), ...(isEmpty && { replaced: item }) }
}
