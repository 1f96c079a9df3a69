/*
 * Moves from the zoomed item's page to that of its previous or next potentially visible sibling,
 * and starts there at the top.
 */
import { focusFirstChildOfSelected } from "../../../../editor/content"
import { platformFlags } from "../../../../org/platform/flags"
import { getAppState } from "../../../../org/state/store"
import { navigate } from "../../location"

/** Goes to the page of the zoomed item's neighbour. */
export function goToSiblingPage(direction: "previous" | "next"): void {
  const zoomed = getAppState().currentItem
  const sibling =
    direction === "previous"
      ? zoomed?.getPreviousPotentiallyVisibleSibling(true)
      : zoomed?.getNextPotentiallyVisibleSibling(true)
  if (!sibling) return
  navigate(sibling.projectReference)
  // Navigating may bring back a saved caret and scroll position, which these two steps then
  // override.
  if (!platformFlags.mobileLayout) focusFirstChildOfSelected()
  window.scrollTo(0, 0)
}
