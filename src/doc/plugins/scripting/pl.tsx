/*
 * Builds `PL`, the object through which scripts read and change the outline. Items come in and go
 * out as the wrapper Item, and referenceOf or `data` leads from there to the model that the
 * commands work on. Methods that change content first check that the user may do so, throw a
 * refusal if not, and then hand over to a command, in several cases inside changeOutline. The rest
 * reads state or passes on to navigation, selection, export, messages and dialogs.
 */
import { focusItemNameEnd } from "../../../editor/caret"
import { editNote, getCurrentlyFocusedContent, insertText, saveEditingContent } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { GUIDE_ITEM_REFERENCES } from "../../../org/ports/guides"
import type { MessageType } from "../../../org/ports/messages"
import { shell } from "../../../org/ports/shell"
import { findTags } from "../../../org/text/find-tags"
import { shouldShowCompletedProjects } from "../../classes/item-visibility"
import { toggleComplete, toggleCompletedVisibility } from "../../commands/completion"
import { ExportFormat, exporters, showExportDialog } from "../../commands/export"
import { addChild, deleteProjectsWithWarning, duplicate, focusName, isValidMove, move } from "../../commands/items"
import { Location, navigate } from "../../commands/location"
import { addToSelection, clearItemSelection, getSelectedItems } from "../../commands/selection"
import { zoomTo } from "../../commands/zoom"
import { findItemByProjectIdGlobally, findProjectIdByTruncatedProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { animateExpand } from "../../screen/motion"
import { rowOf, rowToEdit } from "../../screen/rows"
import { clearSearch, scheduleSearch } from "../../search/actions"
import { noteStateBeforeBox } from "../../search/before-search"
import {
  getStarredLocations,
  isCurrentLocationStarred,
  toggleCurrentLocationStarred,
} from "../../starred/starred-locations"
import { scheduleImmediatePushAndPoll } from "../../sync/driver"
import { isInOperationBatch, runInOperationBatch } from "../../undo/batches"
import { changeOutline } from "../../undo/change-outline"
import { redo, undo } from "../../undo/undo"
import { deprecated, Item, wrap, wrapAll } from "./script-item"

/**
 * What user scripts and plug-ins reach the outline by. Changes run through the commands of the user interface, so they
 * are undone and synced like the user's own. One that the user may not make throws, and changes nothing.
 */
export const PL = {
  // Null while there is no location or the location has no item, so scripts have to check before
  // they use the result.
  currentItem: () => wrap(Location.current?.toItem()),
  focusedItem: () => wrap(getCurrentlyFocusedContent()?.editor?.item),
  rootItem: () => new Item(getMainProjectTree().getRootProject()),
  getItemById: (id: string) => wrap(findItemByProjectIdGlobally(id)),
  shortIdToId: findProjectIdByTruncatedProjectIdGlobally,

  search(text: string) {
    // Has to come before the search is scheduled, while the page is still in the state to be
    // noted. The search itself runs later: currentSearchQuery can give the old query right after
    // this call.
    noteStateBeforeBox()
    scheduleSearch(text)
  },
  clearSearch: () => clearSearch(),
  currentSearchQuery: () => Location.current?.getSearchQuery() ?? null,
  // Looks at the name only, just like getItemNameTags; tags of the note need getItemNoteTags. The
  // name "a & #tag" gives one entry with index 4 and tag "#tag", counted in the plain text, not
  // the markup.
  getItemTags: (item: Item) => tagsIn(item.getNameInPlainText()),
  getItemNameTags: (item: Item) => tagsIn(item.getNameInPlainText()),
  getItemNoteTags: (item: Item) => tagsIn(item.getNoteInPlainText()),

  isCurrentItemStarred: isCurrentLocationStarred,
  isCurrentLocationStarred,
  toggleCurrentItemStarred: toggleCurrentLocationStarred,
  toggleCurrentLocationStarred,
  // One entry for each starred location that still has an item, so an item starred under two
  // searches can come twice.
  starredItems: () => starredLocations().map(({ item }) => item),
  starredLocations,

  // The place is cut to a whole number between 0 and the number of children: under a parent with
  // one child, 99 becomes 1 and -3 becomes 0, while 2.7 under five children becomes 2. What isn't
  // a number counts as 0.
  createItem(parent: Item, priority = 0): Item {
    const created = addChild(referenceOf(parent), placeUnder(parent, priority))?.getItem()
    if (!created) throw refusal("take children", parent)
    return new Item(created)
  },

  deleteItem(item: Item): void {
    // Comes before the refusal, so deleting an item that is already gone does nothing instead of
    // throwing.
    if (!item.data.valid) return
    if (item.isMainDocumentRoot() || !item.data.isDeletable()) throw refusal("be deleted", item)
    // The command is told whether an editGroup is running, since the deletion then happens inside
    // a batch that is already open.
    deleteProjectsWithWarning([item.data], { inOpenBatch: isInOperationBatch() })
  },

  duplicateItem(item: Item): Item | undefined {
    const parent = referenceOf(item).getParent()
    if (!parent || parent.childrenAreInReadOnlyTree()) throw refusal("be duplicated", item)
    return changeOutline(() => {
      // The copy goes right behind the original: an item at 0 gets its copy at 1. If the command
      // gives nothing back, the result is undefined rather than an error.
      const [copy] = duplicate([referenceOf(item)], parent, item.getPriority() + 1) ?? []
      if (copy) focusName(copy)
      return wrap(copy?.getItem()) ?? undefined
    })
  },

  completeItem: (item: Item) => toggleComplete([editable(item).data]),

  // The promise is that of the slide, not of the rendering. A script that wants to place the caret
  // afterwards should await it.
  expandItem({ data }: Item): Promise<void> {
    data.isExpanded = true
    void shell.rerenderApp()
    return animateExpand(rowOf(data))
  },

  /** At once: the rows are gone before a slide could show, and the caret can't be placed while one runs. */
  collapseItem({ data }: Item): void {
    data.isExpanded = false
    void shell.rerenderApp()
  },

  // Scripts aren't type-checked, so a number such as 5 is turned into the text "5". The null for
  // the other text leaves that one as it is.
  setItemName: (item: Item, markup: string) => edit(item, String(markup), null),
  setItemNote: (item: Item, markup: string) => edit(item, null, String(markup)),

  moveItems(items: Item[], parent: Item, priority = 0): void {
    // The whole list is checked before the first move, so a single refused item leaves all of them
    // where they were.
    const refused = items.find(item => parent.data.childrenAreInReadOnlyTree || !isValidMove(item.data, parent.data))
    if (refused) throw refusal("be moved there", refused)
    changeOutline(() => move(items.map(referenceOf), referenceOf(parent), placeUnder(parent, priority)))
  },

  insertText(text: string): Promise<void> {
    // A refusal is thrown at the call itself and doesn't arrive through the promise, because the
    // method isn't async.
    const focused = PL.focusedItem()
    if (focused) editable(focused)
    return insertText(text)
  },

  /** All that the action changes is one step of undo. It may be asynchronous. */
  editGroup: runInOperationBatch,

  save(): void {
    // What is being typed has to reach the outline first, or the push that follows would go
    // without it.
    saveEditingContent()
    scheduleImmediatePushAndPoll()
  },

  undo,
  redo,

  getSelection: () => wrapAll(getSelectedItems()),
  setSelection(items: Item[]): void {
    // Without this the items would join the earlier selection. An empty list thus simply clears
    // it.
    clearItemSelection()
    addToSelection(items.map(item => item.data))
  },

  // rowToEdit also serves items too far down to have a row, for which rowOf gives none.
  editItemName: (item: Item) => focusItemNameEnd(rowToEdit(item.data)),
  editItemNote(item: Item): void {
    const row = rowToEdit(item.data)
    if (row) editNote(row)
  },
  getItemDOMElement: deprecated("PL.getItemDOMElement", "Item.getElement", (item: Item) => item.getElement()),

  export: deprecated("PL.export", "PL.showExportDialog", showExportDialog),
  showExportDialog: (items: Item[]) => showExportDialog(items.map(referenceOf)),
  exportHTML: exportAs(ExportFormat.Html),
  exportText: exportAs(ExportFormat.Text),
  exportOPML: exportAs(ExportFormat.Opml),
  showShareDialog: (item: Item) => ioc("share:dialog").openForItem(item.data),

  zoomTo: (item: Item) => navigate(referenceOf(item)),
  // Unlike zoomTo above, this also puts the caret into the first child.
  zoomIn: (item: Item) => zoomTo(referenceOf(item), "first_child"),
  async zoomOut(): Promise<void> {
    const parent = Location.current?.toProjectReference()?.getParent()
    // At the top there is no parent, and a further call does nothing.
    if (parent) await zoomTo(parent, "last_selected")
  },
  // The result tells whether the id led to a valid item. True means that navigation was started,
  // not that it has finished.
  zoomToGuideId(id: string): boolean {
    const reference = GUIDE_ITEM_REFERENCES.get(id)
    if (!reference?.isValid()) return false
    navigate(reference)
    return true
  },

  completedVisible: shouldShowCompletedProjects,
  toggleCompletedVisible: toggleCompletedVisibility,

  // `PL` is built while the module loads, so the service is looked up at each call and not kept.
  showMessage: (html: string, isError = false, type: MessageType | null = null, hideAfterMs?: number) =>
    ioc("messages").showMessage(html, isError, type, hideAfterMs),
  hideMessage: () => ioc("messages").hideMessage(),
  // The string is rendered as markup, so plain text has to be escaped by the caller.
  showAlertDialog: (html: string, title = "") =>
    ioc("dialogs").showAlert(<div dangerouslySetInnerHTML={{ __html: html }} />, title),
  hideDialog: () => ioc("dialogs").hide(),
}

const referenceOf = (item: Item) => item.data.projectReference
const tagsIn = (text: string) => findTags(text).map(({ index, tag }) => ({ index, tag }))
const refusal = (what: string, item: Item) => new Error(`The item ${item.getId()} can't ${what}`)

/** The service would refuse a place that isn't a whole number, and the edits behind it with it. */
const placeUnder = (parent: Item, priority: number) =>
  Math.min(Math.max(Math.trunc(priority) || 0, 0), parent.data.children.length)

/**
 * Returns the item, so that the check can stand inside the expression that uses it, ahead of any
 * change.
 */
function editable(item: Item): Item {
  if (item.isMainDocumentRoot() || item.isReadOnly()) throw refusal("be changed", item)
  return item
}

function edit(item: Item, name: string | null, note: string | null): void {
  const reference = referenceOf(editable(item))
  changeOutline(() => reference.applyLocalEdit(name, note))
}

/**
 * Has to stay a function declaration: it is called while `PL` above is being built, when a const
 * down here couldn't be read yet. The inner function uses referenceOf only later, once a script
 * exports.
 */
function exportAs(format: ExportFormat) {
  return (items: Item[]) => exporters[format](items.map(referenceOf), true)
}

function starredLocations() {
  return getStarredLocations().flatMap(location => {
    const item = wrap(location.toItem())
    return item ? [{ item, search: location.getSearchQuery() }] : []
  })
}
