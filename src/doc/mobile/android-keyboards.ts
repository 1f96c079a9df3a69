import { getCaretInContent } from "../../editor/caret"
import { isComposing, setComposing } from "../../editor/content"
import type { Editor } from "../../editor/core"
import { Responders } from "../../editor/signals"
import { hooks, ioc } from "../../metal/registries"
import { guides } from "../../org/ports/guides"
import { pressBackspace } from "../commands/keys"
import type { ContentElement } from "../screen/rows"

/** What a keyboard reports in place of a key whose effect it brings about by itself. */
const UNNAMED_KEY = 229

let isKeyNamed = false

/**
 * Android's keyboards compose every word, not only those of a few scripts, and name hardly any key. So a word must be
 * saved and get its suggestions while it is still being composed, and Enter and Backspace are known by their inputs.
 */
export function followAndroidKeyboards(): void {
  const noteKey = (event: KeyboardEvent) => {
    isKeyNamed = event.type === "keydown" && event.keyCode !== UNNAMED_KEY && !event.isComposing
  }
  document.addEventListener("keydown", noteKey, true)
  document.addEventListener("keyup", noteKey, true)

  document.addEventListener(
    "beforeinput",
    event => {
      const content = event.target as ContentElement
      if (!content.editor || event.inputType === "insertCompositionText") return
      // When the page rewrites a word that is being composed, no end of its composition is reported.
      setComposing(null)
      // Keys that report their name have been handled by the key tables.
      if (isKeyNamed || content.editor.readonly) return
      if (event.inputType === "deleteContentBackward") pressBackspace(content, event)
      else if (/^insert(Paragraph|LineBreak)$/.test(event.inputType) || event.data === "\n") {
        if (pressEnter(content)) event.preventDefault()
      }
      if (event.defaultPrevented) event.stopPropagation()
    },
    true,
  )

  // Not by a step of `editor:input`: an armed suggestion keeps its inputs from the steps after its own.
  document.addEventListener("input", ({ target }) => {
    const { editor } = target as ContentElement
    if (editor && isComposing(editor.root) && editor.writable) followComposedWord(editor)
  })

  hooks.middleware("editor:compositionend", ({ editor, event }, next) => {
    next()
    if (event.data.endsWith("\n")) takeLineFeedAsEnter(editor)
  })
}

/** As a key that reports its name, so that menus and features hear of it, too. Answers whether it was taken. */
function pressEnter(content: ContentElement): boolean {
  const enter = new KeyboardEvent("keydown", { key: "Enter", keyCode: 13, bubbles: true, cancelable: true })
  const isTaken = !content.dispatchEvent(enter)
  isKeyNamed = false
  return isTaken
}

/** All that an edit does, but for drawing the text again, which would make the keyboard write the word twice. */
function followComposedWord(editor: Editor) {
  const suggestion = ioc.maybe("suggest")?.ui
  if (suggestion) {
    suggestion.search.update(suggestion.node.textContent)
    return
  }
  Responders.send({ signal: "Edit", editor })
  hooks("editor:edited", { element: editor.root, text: editor.contentText }, undefined)
  guides.fireTrackerEvent("edit")
}

/** Some keyboards end a word by Enter in one go, as text. */
function takeLineFeedAsEnter(editor: Editor) {
  const { start } = getCaretInContent(editor.root)
  if (editor.plainText[start - 1] === "\n") {
    editor.replace({ start: start - 1, end: start }, "")
    editor.setCaret(start - 1)
  }
  pressEnter(editor.root)
}
