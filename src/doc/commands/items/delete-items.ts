import { saveEditingContent } from "../../../editor/content/save-content"
import { hooks, ioc } from "../../../metal/registries"
import { MessageType } from "../../../org/ports/messages"
import { deleteItems } from "../../classes/editing/delete"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { finishOperationBatch, startOperationBatch } from "../../undo/batches"
import { hasPlaceToGoOn, placeBeside, spareTextAtCaret, writesElsewhere } from "../caret"
import { navigate } from "../location"
import { clearItemSelection, getSelectedEntries } from "../selection"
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
  /** Whoever goes "up" has erased an empty row as in a text. */
  focusNeighbour?: boolean | "up"
}

export function deleteProjects(items: Item[], options: DeleteOptions = {}): void {
  const { inOpenBatch = false, skipSave = false, undoNoticeMark, focusNeighbour = true } = options
  // An item shown inside a mirror stands for the one that it shows.
  const references = items.map(item => item.projectReference.toSource())
  const deleteAll = () => deleteItems(references.flatMap(reference => reference.getItem() ?? []))
  if (inOpenBatch) {
    deleteAll()
    return
  }
  if (!skipSave) saveEditingContent()
  let message = undoNoticeMark === undefined ? undeleteMessage(references) : undefined
  startOperationBatch(skipSave)
  try {
    const placeCaret = leaveItems(items, hasPlaceToGoOn(items) && focusNeighbour)
    if (deleteAll() && undoNoticeMark === undefined) message = MIRRORS_GONE
    // Before the step ends, so that redo comes back here, and at once, so that no letter typed next is lost.
    if (!writesElsewhere(items)) placeCaret?.()
  } finally {
    finishOperationBatch(undoNoticeMark ?? message !== undefined)
  }
  if (message) ioc.maybe("messages")?.showMessage(message, false, MessageType.Undelete)
}

const MIRRORS_GONE =
  'Deleted. What was mirrored elsewhere is gone from there, too. <a class="undelete" href="#">Undelete</a>'

/** Many items, or a list that belongs to somebody else, can be brought back by a link. */
function undeleteMessage(references: Reference[]): string | undefined {
  const count = references.reduce((sum, reference) => sum + (reference.getItem()?.countItemsInSubtree() ?? 0), 0)
  if (references.length && references.every(reference => reference.isAddedSubtreePlaceholder())) {
    const lists = count > 1 ? "lists" : "list"
    return `Embedded ${lists} removed from this account. <a class="undelete" href="#">Undo</a>`
  }
  if (count < NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE) return undefined
  return `${count} items deleted. <a class="undelete" href="#">Undelete</a>`
}

/** Asks first when a lot would go, or a list that belongs to somebody else. */
export function deleteProjectsWithWarning(
  items: Item[],
  options: DeleteOptions = {},
  afterDelete: () => void = () => {},
  threshold = 100,
): void {
  const count = items.reduce((sum, item) => sum + item.countItemsInSubtree(), 0)
  const proceed = () => {
    deleteProjects(items, options)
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
  const items = getSelectedEntries().filter(item => item.isDeletable())
  if (!items.length) return false
  const afterDelete = () => {
    clearItemSelection()
    spareTextAtCaret(true)
  }
  deleteProjectsWithWarning(items, { skipSave: true }, afterDelete, threshold)
  return true
}

/** Zooms out of a page whose own item is about to go. Answers what puts the caret beside the deleted items. */
function leaveItems(items: Item[], focusNeighbour: boolean | "up"): (() => void) | undefined {
  const page = items.find(item => item.isCurrentItem)?.parent
  if (page) {
    navigate(page.projectReference, null, false)
    // What stands beside it there was out of sight.
    spareTextAtCaret(true)
  }
  return focusNeighbour ? placeBeside(items, focusNeighbour === "up" ? "up" : "above") : undefined
}
