/*
 * Puts the scripting interface on the page when the provider is registered: `PL` and the older
 * functions become page globals, and the tree methods go onto the prototype of ProjectTree. Most
 * of the older functions pass straight to a command or lookup, many of them behind a wrapper that
 * warns at the first call. Those that take elements go through select, which turns whatever
 * selectElements accepts into an ElementSet, and then find the item that belongs to the first
 * element.
 */
import { getCaretInContent, setCaretInContent } from "../../../editor/caret"
import {
  blurFocusedContent,
  focusFirstChildOfSelected,
  focusLastProject,
  getCurrentlyFocusedContent,
} from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { ioc } from "../../../metal/registries"
import { setPageGlobal } from "../../../org/platform/page-globals"
import { localStore } from "../../../org/storage/local-store"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { toggleCompletedVisibility } from "../../commands/completion"
import { addChild, addItemToTopOfSelected } from "../../commands/items"
import { Location, navigate } from "../../commands/location"
import { zoomTo } from "../../commands/zoom"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { filterReadOnlyProjects, getProjectReferenceFromElement } from "../../screen/rows"
import { type Elements, selectElements } from "../../screen/select-elements"
import { getValidSavedLocations } from "../../starred/starred-locations"
import { getGlobalTagCounts } from "../../tagging/tag-counts"
import { contentTextFromElement } from "../../text/content-text"
import { htmlEscapeText, htmlEscapeTextForContent } from "../../text/markup/escape-text"
import { ProjectTree } from "../../trees/project-tree"
import { finishOperationBatch, startOperationBatch } from "../../undo/batches"
import { PL } from "./pl"
import { deprecated } from "./script-item"
import { treeMethods } from "./tree-methods"

/** The globals of user scripts: `PL`, and the older ones that it replaces. Also what only scripts call on a tree. */
const scriptingProvider: Provider = {
  name: "doc/plugins/scripting",

  register() {
    for (const [name, value] of Object.entries({ PL, ...olderGlobals() })) setPageGlobal(name, value)
    // On the prototype, so that trees that already exist get the methods as well as later ones. A
    // method of the class with the same name would be replaced.
    Object.assign(ProjectTree.prototype, treeMethods)
  },
}

export default scriptingProvider

/** Elements of the page, with the caret and text of the first. */
class ElementSet extends Array<HTMLElement> {
  /**
   * An empty set gives undefined, since there is no first element to look at.
   */
  getCaret() {
    return this[0] && getCaretInContent(this[0])
  }

  /**
   * The type drops the first parameter of setCaretInContent, the element, which the set supplies
   * itself. Scripts pass only the place, and the signature follows when that function's parameters
   * change.
   */
  setCaret(...place: Parameters<typeof setCaretInContent> extends [unknown, ...infer Rest] ? Rest : never): void {
    setCaretInContent(this[0], ...place)
  }

  getContentText(): string {
    return contentTextOf(this)
  }
}

/**
 * Wrapped once for the module rather than in the method, so the class stays a plain subclass of
 * Array and the old name still gets its warning.
 */
const contentTextOf = deprecated("ElementSet.getContentText", "PL.getItemName and PL.getItemNote", (set: ElementSet) =>
  contentTextFromElement(set).getText(),
)

/**
 * `from` called on the subclass builds an ElementSet, not a plain array; the cast is there because
 * its declared type says otherwise. The result is a new set, so changing it leaves the source list
 * alone.
 */
const select = (what: Elements) => ElementSet.from(selectElements(what)) as ElementSet

/**
 * The prefix given to deprecateAll goes only into the warning. Where its result is spread, as for
 * "itemData.", the functions become globals of their own; `location_history`, `undo_redo` and
 * `localstorage_helper` stay objects, because scripts reach their functions through them.
 */
function olderGlobals() {
  /** Each function under its name, deprecated under that name behind the prefix. */
  const deprecateAll = (prefix: string, entries: Record<string, [(...values: never[]) => unknown, string?]>) =>
    Object.fromEntries(
      Object.entries(entries).map(([name, [action, replacement = null]]) => [
        name,
        deprecated(prefix + name, replacement, action),
      ]),
    )
  // Taken off the store, these are later called with the helper object as `this`. A function added
  // here must therefore work without `localStore` as its `this`.
  const { read, write, remove, bulkRemove, dumpAll } = localStore

  return {
    $: select,
    selectOnActivePage: select,
    focusLastProject,
    filterReadOnlyProjects,
    applyLocalMoveForProjectReferences,
    blurFocusedContent,
    getMainProjectTree,
    getRootDescendantTagCounts: getGlobalTagCounts,
    htmlEscapeText,
    htmlEscapeTextForContent,
    ...deprecateAll("", {
      createNewProject: [addChild, "PL.createItem(parent: Item, priority: string)"],
      focusFirstChildOfSelected: [focusFirstChildOfSelected, "PL.editItemName"],
      toggleCompletedVisibility: [toggleCompletedVisibility, "PL.toggleCompleted"],
      keyboardZoomOut: [PL.zoomOut, "PL.zoomOut"],
      keyboardZoomIn: [keyboardZoomIn, "PL.zoomIn"],
      selectProjectReferenceInstantly: [navigate, "PL.handleZoomAction"],
      addItemToTopOfSelected: [addItemToTopOfSelected, "PL.createItem"],
      getActivePage: [() => select(".page")],
      getCurrentlyFocusedContent: [getCurrentlyFocusedContent, "PL.focusedItem"],
      getValidSavedLocations: [getValidSavedLocations, "PL.starredItems"],
    }),
    ...deprecateAll("itemData.", {
      childrenAreInReadOnlyTree: [(item: Item) => item.childrenAreInReadOnlyTree, "Item.isReadOnly"],
    }),
    ...deprecateAll("project_tree.", {
      getProjectReferenceFromDomProject: [(row: Elements) => getProjectReferenceFromDomProject(select(row)[0])],
    }),
    showSharePopup: deprecated("showSharePopup()", "PL.showShareDialog(item: Item)", (row: Elements) => {
      const item = getProjectReferenceFromDomProject(select(row)[0]).getItem()
      if (item) ioc("share:dialog").openForItem(item)
    }),
    location_history: deprecateAll("location_history.", {
      getCurrentLocation: [getCurrentLocation, "PL.currentItem and PL.currentSearchQuery"],
    }),
    undo_redo: deprecateAll("undo_redo.", {
      startOperationBatch: [startOperationBatch, "PL.editGroup"],
      finishOperationBatch: [finishOperationBatch, "PL.editGroup"],
    }),
    localstorage_helper: {
      ...deprecateAll("localstorage_helper.", {
        read: [read],
        write: [write],
        remove: [remove],
        bulkRemove: [bulkRemove],
        dumpAll: [dumpAll],
      }),
      // Passes on the keys alone; a script that wants the values reads them by key.
      forEachKey(action: (key: string) => void) {
        for (const key of localStore.keys()) action(key)
      },
    },
  }
}

/**
 * The element comes as `this`, which the wrapper from deprecated hands on, so this can't become an
 * arrow function. With nothing selected it returns undefined and doesn't zoom.
 */
function keyboardZoomIn(this: Elements) {
  const [element] = select(this)
  return element && zoomTo(getProjectReferenceFromElement(element), "first_child")
}

function getCurrentLocation() {
  const location = Location.current
  // The two fields are copies from the moment of the call, under the names that older scripts
  // read. `getNameText` keeps asking the same location object, even after the user has moved on.
  // Without a location, the empty value itself is returned.
  return (
    location && {
      _zoomedProjectId: location.zoomedProjectId,
      _searchQuery: location.searchQuery,
      getNameText: () => location.getNameText(),
    }
  )
}

/** Moves items of one tree below the target. */
function applyLocalMoveForProjectReferences(references: Reference[], target: Reference, priority: number): void {
  // The first reference decides both the tree and the new parent for the whole list, hence the
  // rule that the items belong to one tree. An empty list leaves both undefined and ends at the
  // check below.
  const [first] = references
  const parent = first?._getNewParentProjectTreeObjectFromReference(target)
  const tree = first?.getProjectTree()
  // References without an item drop out here, and the choice between single and bulk move counts
  // what is left: three references of which two have no item make a single move.
  const items = references.flatMap(reference => reference.getItem() ?? [])
  if (!parent || !tree || !items.length) return
  if (items.length === 1) tree.applyLocalMove(items[0]!, parent, priority)
  else tree.applyLocalBulkMove(items, parent, priority)
}
