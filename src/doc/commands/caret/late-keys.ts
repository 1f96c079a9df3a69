import { GUARD, getDeferredCaret, reportKeyToCaret, setCaretInContent } from "../../../editor/caret"
import { getCurrentlyFocusedContent, isComposing, letTypingJoinNewestStep } from "../../../editor/content"
import { platformFlags } from "../../../org/platform/flags"
import { debounce } from "../../../org/util/rate-limit"
import { clearItemUnsaved } from "../../operations/item-data"
import { entersText, shortcutFromEvent } from "../shortcuts"

/**
 * Call it when the caret has moved to a neighbouring row because its own has gone. The user may not have noticed yet: if he
 * types on, the letters go into the row that `createRow` makes, not into the neighbour's text, which others may read. Any
 * other key and any press end this.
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
    letTypingJoinNewestStep()
    // The browser types the letter where the focus is, so a caret that iOS gets only in the next task is set now.
    setCaretInContent(getDeferredCaret()?.content, 0)
  }

  const decide = (event: KeyboardEvent) => {
    if (leavesOpen(event)) return
    if (!entersText(event) || !editor.focused) return watch.abort()
    goOnInNewRow()
    reportKeyToCaret(event)
  }
  window.addEventListener("keydown", decide, { capture: true, signal })
  // During a composition, a tap may just choose a word that the keyboard proposes.
  window.addEventListener("pointerdown", () => !isComposing(content) && watch.abort(), { capture: true, signal })

  // Moving the focus would break off a composition, so its word is written here and moved when it is complete.
  // Android's keyboards also select the word in front of the caret: they write it anew with each letter.
  const textBeforeCaret = () => editor.plainText.slice(0, editor.caret.end).replaceAll(GUARD, "")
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
  const moveAfterPause = debounce(moveWord, SAME_BREATH)
  const keepWord = (event: InputEvent) => {
    if (!event.isComposing) return
    // Backspace comes as a shorter word: the user goes on in this text.
    if (textBeforeCaret().length < before!.length) {
      before = undefined
      watch.abort()
      return
    }
    // Kept from the editor, its letters aren't saved into this text.
    event.stopImmediatePropagation()
    // Android's keyboards compose every word, and hold the last one for as long as nothing else is typed.
    if (platformFlags.android) moveAfterPause()
  }
  content.addEventListener("input", keepWord, { capture: true, signal })
  content.addEventListener("input", moveWord, { signal })
  content.addEventListener("compositionend", moveWord, { signal })
}

/** Keys that don't tell yet what the user does: modifiers, and those that an input method takes (code 229). */
const leavesOpen = ({ key, keyCode }: KeyboardEvent) =>
  keyCode === 229 || /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|Dead)$/.test(key)

/** In milliseconds. A key pressed again sooner, or held down, counts as the same act. */
const SAME_BREATH = 1_000

/**
 * Call this when what the user was deleting, or had selected, has left the page and the caret is now in another text.
 * Delete, Backspace and Ctrl+X do nothing there until the user pauses, clicks or presses another key. Unless he `knows`
 * of it, the first one does nothing however late it comes. Whoever was completing items means Ctrl+Enter instead.
 */
export function spareTextAtCaret(knows = false, wasCompleting = false): void {
  let until = knows ? performance.now() + SAME_BREATH : Number.POSITIVE_INFINITY
  const sameKeys = wasCompleting ? /^(ctrl|meta)\+return$/ : /^(ctrl|meta)\+x$|\b(del|backspace)$/
  ignoreKeys("deletion", event => {
    if (!sameKeys.test(shortcutFromEvent(event) ?? "") || event.timeStamp > until) return false
    until = event.timeStamp + SAME_BREATH
    return true
  })
}

/** In milliseconds. By then the user has seen that a list is gone. */
const NOTICED = 2_000

/**
 * Call this before a change that may take away the row in which a list, menu or popup is open. Keys that were on their way
 * to it then do nothing, up to the one that would have ended it: they would act on the text or the page.
 */
export function ignoreKeysOfLostList(): void {
  if (!document.querySelector(".flyout")) return
  const focused = document.activeElement!
  // Some lists open again at a text that is drawn anew. That of "/" and "@" doesn't, but closes a moment later.
  const isStillThere = () => focused.isConnected || document.querySelector(".flyout:not(.suggestMenu *)") !== null
  const until = performance.now() + NOTICED
  let hasEnded = false
  ignoreKeys("list", ({ key, timeStamp, repeat }) => {
    const isLate = !repeat && (hasEnded || timeStamp > until)
    if (!/^(Escape|Enter|Tab|Arrow\w+)$/.test(key) || isLate || isStillThere()) return false
    hasEnded = !key.startsWith("Arrow")
    return true
  })
}

/** Call it when Enter, if it is the next key, is meant for another row than the one with the caret. `createRow` makes that. */
export function beforeEnter(createRow: () => boolean): void {
  const content = getCurrentlyFocusedContent()
  let isNext = true
  ignoreKeys("row that has gone", event => {
    // Going back by a gesture moves the caret without a key or a press.
    const isMeant = isNext && shortcutFromEvent(event) === "return" && getCurrentlyFocusedContent() === content
    isNext = false
    return isMeant && createRow()
  })
}

const ignoring = new Map<string, AbortController>()

/** Ends at the first key that isn't to be ignored, and at any press. */
function ignoreKeys(meantFor: "deletion" | "list" | "row that has gone", isIgnored: (event: KeyboardEvent) => boolean) {
  ignoring.get(meantFor)?.abort()
  const watch = new AbortController()
  ignoring.set(meantFor, watch)
  const options = { capture: true, signal: watch.signal }
  const decide = (event: KeyboardEvent) => {
    if (/^(Shift|Control|Alt|Meta)$/.test(event.key)) return
    if (!isIgnored(event)) {
      watch.abort()
      return
    }
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener("keydown", decide, options)
  window.addEventListener("pointerdown", () => watch.abort(), options)
}
