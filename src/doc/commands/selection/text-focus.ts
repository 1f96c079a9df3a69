import { pageGlobals } from "../../../org/platform/page-globals"
import { blurFocusedContentOrInput, getCurrentlyFocusedContentOrInput } from "../content/focused-content"

/** While whole items are selected, no text is. */
export function blurAndClearTextSelection(): void {
  const focused = getCurrentlyFocusedContentOrInput()
  if (focused && !pageGlobals.READ_ONLY_MAIN_TREE) blurFocusedContentOrInput()
  window.getSelection()?.removeAllRanges()
}
