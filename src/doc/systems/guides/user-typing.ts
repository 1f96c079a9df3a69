import { getCurrentlyFocusedContentOrInput } from "../../../editor/content"

/**
 * Keeps the letters that are typed while a guide has taken the caret away. The answer ends that, and writes them where
 * the caret is by then.
 */
export function holdLetters(): () => void {
  let letters = ""
  const hold = (event: KeyboardEvent) => {
    // The next letter must not overtake them.
    if (getCurrentlyFocusedContentOrInput()) return release()
    if (event.key.length > 1 || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    letters += event.key
  }
  const release = () => {
    window.removeEventListener("keydown", hold, true)
    if (letters && getCurrentlyFocusedContentOrInput()) document.execCommand("insertText", false, letters)
    letters = ""
  }
  window.addEventListener("keydown", hold, true)
  return release
}
