import { blurFocusedContentOrInput, getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { countUserActs } from "../../../org/platform/user-acts"
import { LeftBarMode } from "../../../org/state/app-state"
import { getAppState } from "../../../org/state/store"
import { getSelectedItems } from "./change-selection"

/**
 * Whether the next key would mean nothing: no text or field has the focus, no items are selected, and nothing covers the
 * page. Only then may the page place the caret without being asked.
 */
export const isFocusFree = () => !getCurrentlyFocusedContentOrInput() && !getSelectedItems().length && !isPageCovered()

/** Part of the port `view`, which says what it is for. */
export function beforeWait(): (move: () => void, orIfLost?: boolean) => boolean {
  const acts = countUserActs()
  return (move, orIfLost = false) => {
    if (acts !== countUserActs() && !(orIfLost && isFocusFree())) return false
    move()
    return true
  }
}

/** Whether a dialog, bar or menu is open. It would lose the focus to a page that changes behind it, and may close. */
export function isPageCovered(): boolean {
  const { sheet, leftBarMode } = getAppState()
  if (isDialogOpen() || sheet || (platformFlags.mobileLayout && leftBarMode !== LeftBarMode.DrawerClosed)) return true
  return document.querySelector("[aria-haspopup=menu][aria-expanded=true]") !== null
}

/** While whole items are selected, no text is. */
export function blurAndClearTextSelection(): void {
  const focused = getCurrentlyFocusedContentOrInput()
  if (focused && !pageGlobals.READ_ONLY_MAIN_TREE) blurFocusedContentOrInput()
  window.getSelection()?.removeAllRanges()
}
