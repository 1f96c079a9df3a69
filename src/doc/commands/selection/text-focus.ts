import { blurFocusedContentOrInput, getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import { pageGlobals } from "../../../org/platform/page-globals"

/** While whole items are selected, no text is. */
export function blurAndClearTextSelection(): void {
  const focused = getCurrentlyFocusedContentOrInput()
  if (focused && !pageGlobals.READ_ONLY_MAIN_TREE) blurFocusedContentOrInput()
  window.getSelection()?.removeAllRanges()
}
