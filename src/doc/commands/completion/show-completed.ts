import { blurFocusedContent } from "../../../editor/content/focused-content"
import { platformFlags } from "../../../org/platform/flags"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { view } from "../../../org/ports/view"
import { getAppState, updateState } from "../../../org/state/store"
import { localStore } from "../../../org/storage/local-store"
import { slideDown, slideUp, timings } from "../../screen/motion"
import { getProject, type Row } from "../../screen/rows"
import { saveShowCompleted } from "../../settings/change-settings"
import { mainLocalStorageKey } from "../../trees/lookups"
import { getSelectedItems, removeFromSelection } from "../selection"
import { focusBefore, getFocusedItem, hiddenWith } from "./caret-refuge"

const MOST_ROWS = 10

export { shouldShowCompletedProjects } from "../../classes/item-visibility"

function setShowCompleted(show: boolean): void {
  updateState({ showCompleted: show })
  if (search.isSearchActive() || !localStore.localStorageSupported()) return
  localStore.write(mainLocalStorageKey("completedMode"), show ? "show" : "hide")
}

/** Shows or hides completed items. The first few slide, so that the eye can follow. */
export async function toggleCompletedVisibility(): Promise<void> {
  if (search.isTreeSearchInProgress()) return
  const show = !getAppState().showCompleted
  // Without the page: whoever opens another one while the rows slide stays there.
  const state = view.saveClientViewState({ selectedProject: false })
  if (show) {
    blurFocusedContent()
    setShowCompleted(true)
    shell.drawNow()
    await Promise.all(rowsToSlide().map(row => slideDown(row, timings.children)))
    view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
  } else {
    const focused = getFocusedItem()
    await Promise.all(rowsToSlide().map(row => slideUp(row, timings.children)))
    setShowCompleted(false)
    // Only then is the row gone, if it goes.
    shell.drawNow()
    const hidden = focused && hiddenWith(focused)
    if (hidden) focusBefore(hidden)
    else view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
    deselectHidden()
  }
  saveShowCompleted(show)
}

/** Keys must not delete or move what nobody sees. */
function deselectHidden() {
  const hidden = getSelectedItems().filter(hiddenWith)
  if (!hidden.length) return
  removeFromSelection(hidden)
  if (!getSelectedItems().length) focusBefore(hiddenWith(hidden[0]!)!)
}

function rowsToSlide(): Row[] {
  if (platformFlags.mobileLayout) return []
  const rows: Row[] = []
  const completed = ".done, .completedDescendantMatches:not(.matches):not(.uncompletedDescendantMatches)"
  for (const row of document.querySelectorAll<Row>(`.page .project:is(${completed})`)) {
    const parent = getProject(row.parentElement)
    const shown = parent?.classList.contains("selected") || parent?.classList.contains("open")
    if (shown && !rows.some(other => other.contains(row))) rows.push(row)
    if (rows.length === MOST_ROWS) break
  }
  return rows
}
