import { GUARD, getDeferredCaret, setCaretInContent } from "../../editor/caret"
import { getCurrentlyFocusedContent, isComposing } from "../../editor/content"
import { clearItemUnsaved } from "../classes/item-data"
import { entersText } from "./shortcuts"

/**
 * Who types on without a look means the row that is gone. The letters must not end up in the text that has the caret
 * now, which others may read.
 */
export function beforeTypingGoesOn(createRow: () => void): void {
  const content = getCurrentlyFocusedContent()
  const editor = content?.editor
  if (!editor) return
  const watch = new AbortController()
  const { signal } = watch
  const goOnInNewRow = () => {
    watch.abort()
    createRow()
    // The text that the letter is for must have the caret now, also in Safari.
    setCaretInContent(getDeferredCaret()?.content, 0)
  }

  const decide = (event: KeyboardEvent) => {
    if (leavesOpen(event)) return
    if (entersText(event) && editor.focused) goOnInNewRow()
    else watch.abort()
  }
  window.addEventListener("keydown", decide, { capture: true, signal })
  // A tap may choose the word that the keyboard proposes.
  window.addEventListener("pointerdown", () => !isComposing(content) && watch.abort(), { capture: true, signal })

  // An input method loses its word when the focus moves, so here the word moves once it is complete.
  const textBeforeCaret = () => editor.textBeforeCaret.replaceAll(GUARD, "")
  let before: string | undefined
  const moveWord = () => {
    const word = before === undefined ? "" : textBeforeCaret().slice(before.length)
    before = undefined
    if (!word || !editor.focused) return
    const end = editor.caret.start
    const start = end - word.length
    clearItemUnsaved(editor.item!)
    editor.replace({ start, end }, "")
    editor.setCaret(start)
    goOnInNewRow()
    document.execCommand("insertText", false, word)
  }
  const beforeInput = ({ isComposing, inputType }: InputEvent) => {
    if (isComposing || inputType === "insertText") before ??= textBeforeCaret()
    else watch.abort()
  }
  content.addEventListener("beforeinput", beforeInput, { signal })
  // Android's keyboards have each letter of a word saved: it isn't for this text.
  content.addEventListener("input", event => (event.isComposing ? event.stopPropagation() : moveWord()), { signal })
  content.addEventListener("compositionend", moveWord, { signal })
}

/** Modifiers say nothing yet, and neither does a key that an input method takes. */
const leavesOpen = ({ key, keyCode }: KeyboardEvent) =>
  keyCode === 229 || /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|Dead)$/.test(key)
