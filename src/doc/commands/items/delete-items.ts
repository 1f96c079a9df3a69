import { focusItemNameEnd, focusItemNameStart } from "../../../editor/caret"
import { hooks, ioc } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { getProjectReferenceFromDomProject } from "../../trees/lookups"
import { finishOperationBatch, startOperationBatch } from "../../undo/batches"
import { saveEditingContent } from "../content/save-content"
import { getNeighbourProject, projectReferenceSubtreesContainAtLeastNProjects, type Row } from "../rows"
import { clearItemSelection, getSelectedProjectElements } from "../selection"
import { zoomTo } from "../zoom"
import { showConfirmDialog } from "./confirm"

declare module "../../../metal/keys" {
  interface HookValues {
    /** Items are about to be deleted. A step that passes on `true` lets them go without a question. */
    "dialog:on-delete": { items: Item[] } | true
  }
}

/** From this many deleted items on, the step is one that the message "Undelete" offers. */
export const NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE = 10

export interface DeleteOptions {
  /** The caller has opened a batch, finishes it and places the caret. */
  inOpenBatch?: boolean
  skipSave?: boolean
  /** Undefined decides by the number of items. */
  undoNoticeMark?: boolean
  focusNeighbour?: boolean
}

export function deleteProjects(rows: Row[], options: DeleteOptions = {}): void {
  const { inOpenBatch = false, skipSave = false, undoNoticeMark, focusNeighbour = true } = options
  if (!inOpenBatch) {
    if (!skipSave) saveEditingContent()
    startOperationBatch(skipSave)
  }
  let mark = undoNoticeMark ?? false
  let onlyLists = rows.length > 0
  let count = 0
  try {
    // An item shown inside a mirror stands for the one that it shows.
    const references = rows.map(row => getProjectReferenceFromDomProject(row).toSource())
    const many = projectReferenceSubtreesContainAtLeastNProjects(
      references,
      NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE,
    )
    onlyLists = rows.length > 0 && references.every(reference => reference.isAddedSubtreePlaceholder())
    count = onlyLists ? references.reduce((sum, each) => sum + (each.getItem()?.countItemsInSubtree() ?? 0), 0) : 0
    mark = undoNoticeMark ?? (many || onlyLists)

    if (!inOpenBatch) moveCaretAway(rows, focusNeighbour)
    for (const reference of references) reference.forItem(item => item.applyLocalDelete())
  } finally {
    if (!inOpenBatch) finishOperationBatch(mark)
  }
  if (!inOpenBatch && undoNoticeMark === undefined && mark && onlyLists) {
    ioc("messages").showMessage(
      `Embedded list${count > 1 ? "s" : ""} removed from this account. <a class="undelete" href="#">Undo</a>`,
    )
  }
}

/** Asks first when a lot would go, or a list that belongs to somebody else. */
export function deleteProjectsWithWarning(
  rows: Row[],
  options: DeleteOptions = {},
  afterDelete: () => void = () => {},
  threshold = 100,
): void {
  const items = rows.flatMap(row => getProjectReferenceFromDomProject(row).getItem() ?? [])
  const count = items.reduce((sum, item) => sum + item.countItemsInSubtree(), 0)
  const proceed = () => {
    deleteProjects(rows, options)
    afterDelete()
  }
  hooks("dialog:on-delete", { items }, value => {
    if (value === true) {
      proceed()
    } else if (items.length === 1 && items[0]!.isEmbedded()) {
      showConfirmDialog({
        title: "Are you sure?",
        bodyText:
          "You're removing an embedded tree from your account. Owner of the tree and other people whom the tree is shared with will still have access to it.",
        confirmButtonText: "Remove",
        onConfirm: proceed,
      })
    } else if (count > threshold) {
      showConfirmDialog({
        title: `You are about to delete ${count} nodes.`,
        bodyText: "That's a lot of stuff, we just wanted to make sure you intended to do it.",
        confirmButtonText: "Delete Nodes",
        onConfirm: proceed,
      })
    } else {
      proceed()
    }
  })
}

/** False when no selected item may be deleted. */
export function deleteItemSelectedProjects(threshold = 100): boolean {
  const rows = getSelectedProjectElements().filter(row =>
    getProjectReferenceFromDomProject(row).getItem()?.isDeletable(),
  )
  if (!rows.length) return false
  deleteProjectsWithWarning(rows, { skipSave: true }, clearItemSelection, threshold)
  return true
}

function moveCaretAway(rows: Row[], focusNeighbour: boolean) {
  const root = rows.find(row => row.classList.contains("root"))
  if (root) {
    const parent = getProjectReferenceFromDomProject(root).getParent()
    if (parent) void zoomTo(parent)
    return
  }
  if (!focusNeighbour) return
  for (const row of rows) {
    const [neighbour, isNext] = neighbourOutside(row, rows)
    if (!neighbour) continue
    const reference = getProjectReferenceFromDomProject(neighbour)
    // The page draws the deletion first.
    setTimeout(() => {
      const target = reference.getElement()
      if (target) (isNext ? focusItemNameStart : focusItemNameEnd)(target)
    })
    return
  }
}

/** A neighbour that is deleted too can't take the caret. */
function neighbourOutside(row: Row, deleted: Row[]): [Row | null, boolean] {
  const gone = (candidate: Row) => deleted.some(each => each.contains(candidate))
  const [neighbour, isNext] = getNeighbourProject(row)
  if (!neighbour || !gone(neighbour)) return [neighbour, isNext]
  const last = deleted.at(-1)!
  const [after, afterIsNext] = getNeighbourProject(last)
  return after && !gone(after) ? [after, afterIsNext] : [null, false]
}
