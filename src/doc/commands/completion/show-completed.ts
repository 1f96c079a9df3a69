/*
 * Switches completed items on and off with a short slide, and looks after the caret, the selection
 * and the scroll position around it. Showing changes the setting and draws first, because only
 * rows on the page can slide down; hiding slides them up first and changes the setting afterwards.
 * What moves the caret after the wait goes through unlessActed. The choice is saved last, either
 * way.
 */
import { focusItemNameStart } from "../../../editor/caret"
import {
  blurFocusedContent,
  getCurrentlyFocusedContent,
  getCurrentlyFocusedContentOrInput,
} from "../../../editor/content/focused-content"
import { platformFlags } from "../../../org/platform/flags"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { view } from "../../../org/ports/view"
import { getAppState, updateState } from "../../../org/state/store"
import { localStore } from "../../../org/storage/local-store"
import type { Item } from "../../classes/item"
import { hiddenWith } from "../../classes/item-visibility"
import { mainLocalStorageKey } from "../../lookups/find-items"
import { slideDown, slideUp, timings } from "../../screen/motion"
import { getProject, type Row } from "../../screen/rows"
import { saveShowCompleted } from "../../settings/change-settings"
import { getWrittenItem, keepOnPage, placeBeside, spareTextAtCaret } from "../caret"
import { deselectWhatLeft, getSelectedItems } from "../selection"

const MOST_ROWS = 10

export { shouldShowCompletedProjects } from "../../classes/item-visibility"

/**
 * During a search only the state changes here, and the locally stored mode keeps its value.
 */
function setShowCompleted(show: boolean): void {
  updateState({ showCompleted: show })
  if (search.isSearchActive() || !localStore.localStorageSupported()) return
  localStore.write(mainLocalStorageKey("completedMode"), show ? "show" : "hide")
}

/** Shows or hides completed items. The first few slide, so that the eye can follow. */
export async function toggleCompletedVisibility(): Promise<void> {
  if (search.isTreeSearchInProgress()) return
  const show = !getAppState().showCompleted
  // Without the zoomed item: if the user opens another page while the rows slide, restoring this must not go back.
  const state = view.saveClientViewState({ selectedProject: false })
  const unlessActed = view.beforeWait()
  if (show) {
    blurFocusedContent()
    setShowCompleted(true)
    shell.drawNow()
    await Promise.all(rowsToSlide().map(row => slideDown(row, timings.children)))
    unlessActed(() => view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" }), true)
  } else {
    const focused = getCurrentlyFocusedContent()?.editor?.item
    const [selected] = getSelectedItems()
    await Promise.all(rowsToSlide().map(row => slideUp(row, timings.children)))
    // Asked only after the slide, as the caret may have moved meanwhile, and before the setting
    // hides the item it is in.
    const written = getWrittenItem()?.projectReference
    setShowCompleted(false)
    const hasMoved = unlessActed(() => {
      // A row that is hidden now leaves the page only when that is drawn.
      shell.drawNow()
      const hidden = focused && hiddenWith(focused)
      if (hidden) goOnBeside(hidden)
      else view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
    }, true)
    if (!hasMoved) keepOnPage(written)
    deselectWhatLeft()
    const hidden = selected && hiddenWith(selected)
    if (hidden && !getSelectedItems().length && !getCurrentlyFocusedContentOrInput()) {
      unlessActed(() => goOnBeside(hidden), true)
      // A Delete still meant for the selection that left would otherwise take text where the caret
      // is now.
      spareTextAtCaret()
    }
  }
  saveShowCompleted(show)
}

const goOnBeside = (hidden: Item) => placeBeside([hidden], "above", row => focusItemNameStart(row, "doNotScroll"))()

/**
 * Without rows, as in the mobile layout, the caller's wait ends at once and nothing slides.
 */
function rowsToSlide(): Row[] {
  if (platformFlags.mobileLayout) return []
  const rows: Row[] = []
  const completed = ".done, .completedDescendantMatches:not(.matches):not(.uncompletedDescendantMatches)"
  for (const row of document.querySelectorAll<Row>(`.page .project:is(${completed})`)) {
    const parent = getProject(row.parentElement)
    const shown = parent?.classList.contains("selected") || parent?.classList.contains("open")
    // Document order puts an outer row before those within it, so a completed row inside one
    // already taken is skipped and moves along with it. Otherwise it would slide twice and use up
    // the limit.
    if (shown && !rows.some(other => other.contains(row))) rows.push(row)
    if (rows.length === MOST_ROWS) break
  }
  return rows
}
