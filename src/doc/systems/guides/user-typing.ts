import { getCurrentlyFocusedContentOrInput } from "../../../editor/content"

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
