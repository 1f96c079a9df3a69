import { focusItemNameStart } from "../../../editor/caret"
import { getCurrentlyFocusedContent, getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import { platformFlags } from "../../../org/platform/flags"
import { pointerRest } from "../../../org/platform/pointer-rest"
import { view } from "../../../org/ports/view"
import type { Item } from "../../classes/item"
import { slideUpAll, timings } from "../../screen/motion"
import { getProject, rowOf, rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { getWrittenItem, holdsCaret, placeAfter, settle, settleAfterCaret, spareTextAtCaret } from "../caret"
import { getSelectedItems, getSelectedProjectsAndNavigableDescendants } from "../selection"
import { zoomTo } from "../zoom"
import { shouldShowCompletedProjects } from "./show-completed"

const PAUSE = 1000
const MOST_SLIDES = 10
const ZOOM_OUT_DELAY = 500

const wait = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

/**
 * Completes the items, or takes the marks away when all are completed. Resolves when the page is still. The caret goes to
 * the next row if it was in one of the items, or if the user was writing nowhere, not even a search, and hasn't used a
 * menu. An item stays until the caret has left what is below it.
 */
export async function toggleComplete(
  items: Item[],
  fromSelection = false,
  noAnimation = false,
  fromMenu = false,
): Promise<void> {
  if (!items.length || items.some(item => item.isBacklinkRoot)) return
  const written = getWrittenItem()?.id
  const leavesOwnRow = items.some(item => item.id === written)
  const isElsewhere = fromMenu || written || getCurrentlyFocusedContentOrInput()
  const movesCaret = !platformFlags.mobileLayout && !fromSelection && (leavesOwnRow || !isElsewhere)
  if (items.some(item => !item.isCompleted)) await complete(items, fromSelection, noAnimation, movesCaret)
  else uncomplete(items, movesCaret)
}

function getItemSelectionProjectsToComplete(): Item[] {
  return getSelectedProjectsAndNavigableDescendants().filter(item => !item.isReadOnly())
}

export function completeItemSelectedProjects(): void {
  void toggleComplete(getItemSelectionProjectsToComplete(), true)
}

async function complete(items: Item[], fromSelection: boolean, noAnimation: boolean, movesCaret: boolean) {
  const zoomed = items.find(item => item.isCurrentItem)
  const unlessActed = view.beforeWait()
  // Selected items stay selected: the same keys take the marks away again.
  const placeCaret = movesCaret && !zoomed ? placeAfter(items) : undefined
  for (const item of items) item.isAnimatingCompletion = true
  changeOutline(() => {
    // What was done before keeps its day.
    for (const item of items) if (!item.isCompleted) item.applyLocalComplete()
    placeCaret?.()
  })

  const leaves = !shouldShowCompletedProjects() && !noAnimation
  if (leaves) {
    if (!platformFlags.mobileLayout) await pointerRest(PAUSE)
    // Rows stay if their completion was undone meanwhile, and while the user has gone back to write in them.
    const going = items.filter(item => item.isCompleted && !holdsCaret(item))
    const rows = going.slice(0, MOST_SLIDES).flatMap(item => rowOf(item) ?? [])
    await Promise.all([slideUpAll(rows, timings.children), wait(going.length > MOST_SLIDES ? timings.children : 0)])
  }
  const staying = leaves ? items.filter(holdsCaret) : []
  for (const item of staying) settleAfterCaret(item)
  await settle(items.filter(item => !staying.includes(item)))

  if (zoomed) {
    await wait(ZOOM_OUT_DELAY)
    const parent = zoomed.parent
    unlessActed(() => {
      if (!zoomed.isCurrentItem || !zoomed.isCompleted || !parent) return
      void zoomTo(parent.projectReference, movesCaret ? "first_child" : "keep")
    })
  }
  if (fromSelection && leaves && !getSelectedItems().length && !platformFlags.mobileLayout) {
    unlessActed(() => {
      placeAfter(items)()
      spareTextAtCaret()
    }, true)
  }
}

function uncomplete(items: Item[], movesCaret: boolean) {
  changeOutline(() => {
    for (const item of items) item.applyLocalUncomplete()
  })
  const row = movesCaret ? rowToEdit(items[0]!) : null
  if (row && getProject(getCurrentlyFocusedContent()) !== row) focusItemNameStart(row)
}
