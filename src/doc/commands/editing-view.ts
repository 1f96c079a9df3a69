import {
  type CaretOffsets,
  focusItemNameEnd,
  focusItemNameStart,
  getCaretInContent,
  getDeferredCaret,
  getFormatFlags,
  offsetInChangedText,
  plainTextIn,
  reverseSelection,
  setCaretInContent,
  setFormatFlags,
} from "../../editor/caret"
import {
  blurFocusedContent,
  blurFocusedContentOrInput,
  editsName,
  focusFirstChildOfSelected,
  getContentBeingSaved,
  getCurrentlyFocusedContent,
  getCurrentlyFocusedContentOrInput,
  isComposing,
  saveEditingContent,
  setContentText,
  storedText,
} from "../../editor/content"
import { ioc } from "../../metal/registries"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import {
  type CaptureOptions,
  type ClientViewState,
  type EditingContentInfo,
  type RestoreOptions,
  view,
} from "../../org/ports/view"
import { getAppState, isAppStateInitialized } from "../../org/state/store"
import type { Item } from "../classes/item"
import {
  type ContentElement,
  getNeighbourProject,
  getProjectReferenceFromElement,
  nameContent,
  noteToEdit,
  rowToEdit,
} from "../screen/rows"
import { contentTextFromElement } from "../text/content-text"
import { getProjectReferenceFromDomProject } from "../trees/lookups"
import { getMainProjectTree } from "../trees/registry"
import { beforeWait, keepWrittenRow, untilCaretLeaves } from "./after-wait"
import { lendCaret } from "./completion/caret-refuge"
import { addChild } from "./items"
import { keepCaretThroughMerge, outermostClosed } from "./keep-caret-through-merge"
import { Location, navigate } from "./location"
import { isWindowFocused, logoutUser, windowBlurHandler, windowFocusHandler } from "./page"
import { getSelectedItems, restoreSelectionState, saveSelectionState } from "./selection"
import { noteUnsentWords } from "./unsent-words"

/** Notes where the user is editing. */
function saveClientViewState(options: CaptureOptions = {}): ClientViewState {
  const { editingContentInfo = true, selectedProject = true, scrollPosition = false } = options
  const state: ClientViewState = {
    itemSelectionState: saveSelectionState(),
    searchBatchSize: search.isSearchActive() ? search.getBatchSizeForScroll() : null,
  }
  if (editingContentInfo) state.editingContentInfo = captureContent(options)
  const zoomed = isAppStateInitialized() ? getAppState().currentItem : null
  if (selectedProject && zoomed) state.selectedProjectReference = zoomed.projectReference
  if (scrollPosition) Object.assign(state, { scrollPosition: window.scrollY, scrollPlace: shell.notePlace() })
  return state
}

function captureContent({
  editingContentText = true,
  tagAutocompleterState = true,
}: CaptureOptions): EditingContentInfo | null {
  const deferred = getDeferredCaret()
  const content = deferred?.content ?? getCurrentlyFocusedContent() ?? getContentBeingSaved()
  if (!content) return null
  const projectReference = getProjectReferenceFromElement(content)
  const info: EditingContentInfo = {
    formatFlags: getFormatFlags(),
    projectReference,
    contentType: editsName(content) ? "name" : "note",
    caret: deferred?.caret ?? getCaretInContent(content),
    plainText: plainTextIn(content),
  }
  if (editingContentText && !content.classList.contains("readOnly") && projectReference.getItem()?.unsaved) {
    const text = contentTextFromElement([content]).getText()
    if (text !== storedText(projectReference, content)) info.changedContentText = text
  }
  const tags = tagAutocompleterState ? ioc.maybe("tagging:tags") : undefined
  if (tags?.isAttached()) info.tagAutocompleterState = tags.saveState()
  return info
}

/** The text that undo or a change of place took the focus from. */
let left: { content: ContentElement; caret: CaretOffsets; goNearby(): void } | undefined

function leaveContent() {
  const content = getCurrentlyFocusedContent()
  left = content
    ? {
        content,
        caret: getCaretInContent(content),
        goNearby: keepCaretThroughMerge(item => focusItemNameEnd(rowToEdit(item)), { isOwnUndo: true }),
      }
    : undefined
  blurFocusedContentOrInput()
}

/** When nothing of what was restored has the focus, the caret goes back: the next letters would be lost otherwise. */
function returnToContent(mayGoNearby: boolean) {
  // On another page its row may be about to go.
  shell.drawNow()
  if (!left || getCurrentlyFocusedContentOrInput() || getSelectedItems().length) return
  if (left.content.isConnected) setCaretInContent(left.content, left.caret.start, left.caret.end, "doNotScroll")
  else if (mayGoNearby) left.goNearby()
}

/** Brings the user back to where he was editing. */
function restoreClientViewState(state: ClientViewState, options: RestoreOptions = {}): void {
  if (state.selectedProjectReference) {
    const page = state.selectedProjectReference.getItem()
    // The place of a shared list outlives the list, but there is nothing left to see on its page.
    const isThere = Location.of(state.selectedProjectReference).isValid() && !(page?.as && !page.added_subtree)
    if (!isThere && search.isSearchActive()) search.resetTreeSearch()
    const target = isThere ? state.selectedProjectReference : getMainProjectTree().getRootProject().projectReference
    navigate(target, getAppState().searchQuery || null, false)
  }
  if (state.editingContentInfo) restoreContent(state.editingContentInfo, options)
  restoreSelectionState(state.itemSelectionState)
  // Only undo and redo name the page. On the way to another one the row is left behind on purpose.
  if (options.focusAfterRestore !== false) returnToContent(state.selectedProjectReference !== undefined)
  left = undefined
  const { scrollPosition, scrollPlace } = state
  if (scrollPosition !== undefined && !(scrollPlace && shell.showPlace(scrollPlace))) window.scrollTo(0, scrollPosition)
  if (ioc.maybe("moving")?.happening) ioc("moving").notifyDomProjectTreeMayHaveChanged()
}

function restoreContent(info: EditingContentInfo, options: RestoreOptions): void {
  if (isComposing()) return
  const { scrollToFocusBehavior = "doNotScrollIfOnScreen", focusAfterRestore = true } = options
  // An item that undo has just brought back has no row before the page is drawn.
  shell.drawNow()
  const item = info.projectReference.getItem()
  if (item && focusAfterRestore) shell.revealRow(item)
  const rows = info.projectReference.getMatchingDomProject()
  const [row] = rows
  if (!row || rows.length > 1) return
  const content = info.contentType === "note" ? noteToEdit(row) : nameContent(row)
  if (!content) return
  if (info.changedContentText !== undefined) {
    setContentText(content, info.changedContentText)
    if (item) item.unsaved = true
  }
  const caret = caretInChangedText(info, plainTextIn(content))
  if (focusAfterRestore && !hasCaret(content, caret)) {
    setCaretInContent(content, caret.start, caret.end, scrollToFocusBehavior)
    if (caret.reversed) reverseSelection()
  }
  if (info.tagAutocompleterState) ioc.maybe("tagging:tags")?.restoreState(content, info.tagAutocompleterState)
  setFormatFlags(info.formatFlags as ReturnType<typeof getFormatFlags>)
}

/** Another device may have written in front of the caret, which stays at the letters where it was. */
function caretInChangedText({ caret, plainText: before }: EditingContentInfo, now: string): CaretOffsets {
  if (!before || before === now) return caret
  const { start, end, reversed } = caret
  return { start: offsetInChangedText(start, before, now), end: offsetInChangedText(end, before, now), reversed }
}

function keepPlaceThroughMerge({ editingContentInfo: info }: ClientViewState, byFeature = false): () => void {
  if (!info) return keepCaretThroughMerge(() => {})
  const unsentWords = byFeature ? undefined : noteUnsentWords()
  return keepCaretThroughMerge(({ projectReference }) => restoreContent({ ...info, projectReference }, {}), {
    takeAlong(projectReference) {
      const words = unsentWords?.()
      if (!words) return
      const isBehindBlank = /\s$/.test(info.plainText.slice(0, info.caret.start))
      // The next word stays apart from the last one.
      const changedContentText = isBehindBlank && !/\s$/.test(words) ? `${words} ` : words
      restoreContent({ ...info, projectReference, contentType: "name", changedContentText }, {})
    },
  })
}

/** Where a line wraps, one offset has two places: a caret that never left keeps its own. */
function hasCaret(content: ContentElement, { start, end, reversed }: CaretOffsets): boolean {
  if (getCurrentlyFocusedContent() !== content) return false
  const caret = getCaretInContent(content)
  return caret.start === start && caret.end === end && caret.reversed === reversed
}

/**
 * Puts back the caret that something over the page has taken, until a text has it again. What follows from there, such as
 * the dialog that a menu opens, asks for the same.
 */
let returnCaret: (() => void) | undefined
const nowhere = () => {}

function noteCaret(): () => void {
  if (!getCurrentlyFocusedContent() && returnCaret) return returnCaret
  const info = captureContent({ tagAutocompleterState: false })
  // The menu's opening saves what was typed, and others may change it while the menu is open.
  delete info?.changedContentText
  // So it is before the log-in, too, when there is no outline.
  if (!info && !getSelectedItems().length) return nowhere
  const page = getAppState().currentItem?.projectReference
  const goNearby = keepCaretThroughMerge(moved => {
    // By mouse the menu may have been opened far from the caret.
    const options = { scrollToFocusBehavior: "doNotScroll" } as const
    if (info) restoreContent({ ...info, projectReference: moved.projectReference }, options)
    else focusItemNameEnd(rowToEdit(moved))
  })
  const putBack = () => {
    if (document.activeElement !== document.body) return
    if (returnCaret === putBack) returnCaret = undefined
    if (getSelectedItems().length) return
    // The menu may have led to another page, or closed the list around the row.
    if (page?.isValid() && page.projectid !== getAppState().currentItem?.id) return
    const closed = outermostClosed(info?.projectReference.getItem())
    if (closed) focusItemNameEnd(rowToEdit(closed))
    else goNearby()
  }
  returnCaret = putBack
  if (info) lendCaret(info.projectReference)
  return putBack
}

function forgetReturn({ target }: FocusEvent) {
  if (!(target as Element).classList.contains("content")) return
  returnCaret = undefined
  lendCaret(undefined)
}

/** The row that takes the caret when the item goes. */
function noteNeighbour(item: Item): () => void {
  const [row, isNext] = getNeighbourProject(item.projectElement)
  const neighbour = row && getProjectReferenceFromDomProject(row)
  return () => {
    const target = neighbour?.getElement()
    if (target) (isNext ? focusItemNameStart : focusItemNameEnd)(target)
  }
}

/** Binds the port `view`, by which undo, sync and the start save what is being edited and restore the caret. */
export function bindEditingView(): void {
  // For users' scripts.
  Object.assign(globalThis, { focusFirstChildOfSelected })
  document.addEventListener("focusin", forgetReturn)
  view.bind({
    beforeWait,
    untilCaretLeaves,
    keepWrittenRow,
    saveClientViewState,
    restoreClientViewState,
    restoreSelectionState,
    saveEditingContent,
    keepCaretThroughMerge: keepPlaceThroughMerge,
    noteCaret,
    blurFocusedContent,
    blurFocusedContentOrInput: leaveContent,
    focusFirstChildOfSelected,
    noteNeighbour,
    addChild: (parent, priority) => addChild(parent, priority) ?? undefined,
    navigate,
    isWindowFocused,
    windowFocusHandler,
    windowBlurHandler,
    logoutUser,
  })
}
