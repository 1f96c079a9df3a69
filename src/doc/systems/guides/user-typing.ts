import { getCurrentlyFocusedContentOrInput } from "../../../editor/content"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { platformFlags } from "../../../org/platform/flags"
import { LeftBarMode } from "../../../org/state/app-state"
import { getAppState } from "../../../org/state/store"
import { monotonicNow } from "../../../org/util/monotonic-now"

/** In milliseconds. Whoever stops for less than this is thinking of the next word. */
const THINKING = 3000

let lastInput = Number.NEGATIVE_INFINITY

export function watchUserTyping(): void {
  // Who presses Enter is about to type. In a dialog the key may be what starts the guide.
  const note = () => !isDialogOpen() && (lastInput = monotonicNow())
  for (const type of ["input", "keydown"]) document.addEventListener(type, note, true)
}

/** Who asks for a guide has stopped typing, however short ago that was. */
export function endUserTyping(): void {
  lastInput = Number.NEGATIVE_INFINITY
}

/** While this holds, a guide leaves the caret and the page where they are. */
export function isUserTyping(longestPause = THINKING): boolean {
  return monotonicNow() - lastInput < longestPause && getCurrentlyFocusedContentOrInput() !== null
}

/** Whether a dialog, bar or menu is open. It would lose the focus to a page that changes behind it, and may close. */
export function isPageCovered(): boolean {
  const { sheet, leftBarMode } = getAppState()
  if (isDialogOpen() || sheet || (platformFlags.mobileLayout && leftBarMode !== LeftBarMode.DrawerClosed)) return true
  return document.querySelector("[aria-haspopup=menu][aria-expanded=true]") !== null
}

/**
 * Keeps the letters that are typed while a guide has taken the caret away. The answer ends that, and writes them where
 * the caret is by then.
 */
export function holdLetters(): () => void {
  let letters = ""
  const hold = (event: KeyboardEvent) => {
    if (event.key.length > 1 || event.ctrlKey || event.metaKey || getCurrentlyFocusedContentOrInput()) return
    event.preventDefault()
    letters += event.key
  }
  const release = () => {
    window.removeEventListener("keydown", hold, true)
    window.removeEventListener("keydown", releaseAtCaret, true)
    if (letters && getCurrentlyFocusedContentOrInput()) document.execCommand("insertText", false, letters)
    letters = ""
  }
  // The next letter must not overtake them.
  const releaseAtCaret = () => getCurrentlyFocusedContentOrInput() && release()
  window.addEventListener("keydown", hold, true)
  window.addEventListener("keydown", releaseAtCaret, true)
  return release
}
