import { type CaretOffsets, forgetOwedBlank, getCaretInContent, setCaretAtPoint } from "../../../../editor/caret"
import type { Editor } from "../../../../editor/core/editor"
import { DomSpans } from "../../../../editor/nodes"
import { Responders } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"

const moved = (a: CaretOffsets, b: CaretOffsets) => a.start !== b.start || a.end !== b.end

/** Tells features when the caret moves inside the focused text, and when the mouse has selected some of it. */
export class CaretTracker {
  /** Where the user has it. What the system selects only to replace it isn't told before that is done. */
  caret: CaretOffsets | undefined

  constructor(private readonly editor: Editor) {}

  focus(): void {
    hooks("editor:focus", { editor: this.editor }, undefined)
    this.caret = getCaretInContent(this.editor.root)
    document.addEventListener("selectionchange", this)
    this.notify()
  }

  /** Answers where the caret was. */
  blur(): number {
    // Rows leave the page by the thousand, and only one of them has the caret.
    if (!this.caret) return 0
    const { end } = this.caret
    document.removeEventListener("selectionchange", this)
    this.caret = undefined
    return end
  }

  /** The selection has changed. */
  handleEvent(): void {
    const now = getCaretInContent(this.editor.root)
    if (!this.caret || !moved(now, this.caret)) return
    this.caret = now
    this.notify()
  }

  press({ clientX, clientY }: { clientX: number; clientY: number }): void {
    const before = getCaretInContent(this.editor.root)
    const release = () => {
      const { editor } = this
      // The row may have left the page while the button was down.
      if (!editor.root?.isConnected) return
      // The press has saved what was typed in another row of the same item, and this one was drawn anew: the browser has
      // left the caret in the other row then, and would drop all letters.
      if (editor.focused && !editor.root.contains(getSelection()?.anchorNode ?? null)) {
        setCaretAtPoint(editor.root, clientX, clientY)
      }
      if (moved(getCaretInContent(editor.root), before)) Responders.send({ signal: "SelectionEnd", editor })
    }
    document.addEventListener("mouseup", release, { once: true })
  }

  private notify() {
    const { editor } = this
    forgetOwedBlank(editor.root)
    Responders.send({ signal: "CaretMove", editor })
    const sel = window.getSelection()
    if (sel) hooks("editor:caret-move", { editor, sel }, undefined)
  }
}

/** Tells features what the mouse stands on in a text: a link, a tag, a date. */
export class HoverTracker {
  private target: Node | undefined

  constructor(private readonly editor: Editor) {}

  move({ target }: { target: EventTarget }): void {
    if (target === this.editor.root) {
      this.leave()
    } else if (target !== this.target) {
      this.target = target as Node
      const { editor } = this
      Responders.send({ signal: "Hover", editor, spans: DomSpans.spans(this.target), target: this.target })
    }
  }

  leave(): void {
    if (!this.target) return
    this.target = undefined
    Responders.send({ signal: "MouseLeave" })
  }
}
