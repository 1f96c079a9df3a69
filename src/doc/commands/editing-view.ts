import { showCaretLine } from "../../editor/caret"
import {
  blurFocusedContentOrInput,
  focusFirstChildOfSelected,
  getCurrentlyFocusedContent,
  saveEditingContent,
} from "../../editor/content"
import { ioc } from "../../metal/registries"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import {
  type CaptureOptions,
  type ClientViewState,
  type RestoreOptions,
  view,
  type WrittenPlace,
} from "../../org/ports/view"
import { getAppState, isAppStateInitialized } from "../../org/state/store"
import { findOnPage } from "../classes/item-visibility"
import { getMainProjectTree } from "../lookups/open-trees"
import { BOX_SELECTOR } from "../screen/rows"
import { isInOperationBatch } from "../undo/batches"
import {
  bringIntoSight,
  getWrittenItem,
  getWrittenPlace,
  ignoreKeysOfLostList,
  isPageThere,
  keepOnPage,
  lendCaret,
  notePlace,
  noteUnsentWords,
  onceLeft,
  openAround,
  putCaret,
  returnCaret,
  returnTo,
  watchLentRow,
  withSurroundings,
} from "./caret"
import { addChild } from "./items"
import { navigate } from "./location"
import { isWindowFocused } from "./page"
import { beforeWait, restoreSelectionState, saveSelectionState } from "./selection"

/** Notes where the user is editing. */
function saveClientViewState(options: CaptureOptions = {}): ClientViewState {
  const { editingContentInfo = true, selectedProject = true, scrollPosition = false, surroundings = false } = options
  const state: ClientViewState = {
    itemSelectionState: saveSelectionState(),
    searchBatchSize: search.isSearchActive() ? search.getBatchSizeForScroll() : null,
  }
  if (editingContentInfo) {
    const place = getWrittenPlace(options)
    state.editingContentInfo = (surroundings ? withSurroundings(place) : place) ?? null
    const lent = place && !getCurrentlyFocusedContent() && place.projectReference.getItem()
    if (lent && !findOnPage()(lent)) state.editingContentInfo = { ...place, isOutOfSight: true }
  }
  const zoomed = isAppStateInitialized() ? getAppState().currentItem : null
  if (selectedProject && zoomed) state.selectedProjectReference = zoomed.projectReference
  if (scrollPosition) Object.assign(state, { scrollPosition: window.scrollY, scrollPlace: shell.notePlace() })
  return state
}

/** Brings the user back to where he was editing. */
function restoreClientViewState(state: ClientViewState, options: RestoreOptions = {}): void {
  if (state.selectedProjectReference) {
    const isThere = isPageThere(state.selectedProjectReference)
    if (!isThere && search.isSearchActive()) search.resetTreeSearch()
    const target = isThere ? state.selectedProjectReference : getMainProjectTree().getRootProject().projectReference
    navigate(target, getAppState().searchQuery || null, false)
  }
  // An item that undo has just brought back has no row before.
  shell.drawNow()
  const { editingContentInfo: place, itemSelectionState, scrollPosition, scrollPlace } = state
  const { focusAfterRestore = true, bringsIntoSight = false, scrollToFocusBehavior, left } = options
  if (bringsIntoSight && !place?.isOutOfSight) {
    const [selected] = itemSelectionState as ReturnType<typeof saveSelectionState>
    const item = (place ?? selected?.item)?.projectReference.getItem()
    if (item) bringIntoSight(item)
  }
  if (place && focusAfterRestore) putCaret(place, undefined, scrollToFocusBehavior)
  // Though on the screen, it may be where a board or a column has scrolled it out of sight.
  const written = bringsIntoSight ? getCurrentlyFocusedContent() : null
  if (written?.closest(BOX_SELECTOR)) written.scrollIntoView({ block: "nearest" })
  else if (written) showCaretLine(written)
  restoreSelectionState(itemSelectionState)
  // The next letters would be lost otherwise.
  // If the user had put his row out of sight by this step, he writes nowhere after it.
  const onlyInSight = place?.isOutOfSight && left?.projectReference.equals(place.projectReference)
  if (left && focusAfterRestore) returnTo(left, { scroll: "doNotScroll", isOwnChange: true, onlyInSight })
  if (scrollPosition !== undefined && !(scrollPlace && shell.showPlace(scrollPlace))) window.scrollTo(0, scrollPosition)
  if (ioc.maybe("moving")?.happening) ioc("moving").notifyDomProjectTreeMayHaveChanged()
}

/** Part of the port `view`, which says what it is for. */
function keepPlace<T>(change: () => T, by: "others" | "feature"): T {
  const place = notePlace()
  const lent = document.activeElement === document.body ? undefined : getWrittenPlace()
  // What lies over the page keeps the focus.
  const editingContentInfo = getCurrentlyFocusedContent() ? place : undefined
  const state = { ...saveClientViewState({ editingContentInfo: false }), editingContentInfo }
  const unsentWords = by === "others" ? noteUnsentWords() : undefined
  const written = getWrittenItem()?.projectReference
  const noteLentRow = watchLentRow()
  // First, since it watches the next key before what else does.
  ignoreKeysOfLostList()
  const result = change()
  // Before the next drawing: without its row, a form would close.
  if (lent?.surroundings) openAround(lent)
  keepOnPage(written)
  restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
  noteLentRow()
  // An open slash menu has a step of undo open, too.
  const options = { unsentWords, isOwnChange: by === "feature" && isInOperationBatch() }
  if (place) returnTo(place, options)
  // A popup closes with the text that it stands beside. It may have given the focus back to a page that is gone by now.
  else if (lent?.surroundings && document.activeElement === document.body)
    returnTo(lent, { ...options, scroll: "doNotScroll" })
  return result
}

function leaveText(): WrittenPlace | undefined {
  const place = getCurrentlyFocusedContent() ? notePlace() : undefined
  blurFocusedContentOrInput()
  return place
}

/** Binds the port `view`, by which undo, sync and the start save what is being edited and restore the caret. */
export function bindEditingView(): void {
  // For users' scripts.
  Object.assign(globalThis, { focusFirstChildOfSelected })
  view.bind({
    beforeWait,
    saveClientViewState,
    restoreClientViewState,
    restoreSelectionState,
    saveEditingContent,
    keepPlace,
    onceLeft,
    lendCaret,
    returnCaret,
    blurFocusedContentOrInput: leaveText,
    addChild: (parent, priority) => addChild(parent, priority) ?? undefined,
    navigate,
    isWindowFocused,
  })
}
