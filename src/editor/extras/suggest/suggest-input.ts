import { action, makeObservable, observableRef } from "mobx"
import type { ReactNode } from "react"
import type { MenuItemProps } from "../../../org/kit/menus/menu-item"
import { isForInputMethod } from "../../../org/platform/input-method"
import { shell } from "../../../org/ports/shell"
import { saveContentDebounced } from "../../content"
import { Caret, Editor, type EditorInputEvent } from "../../core"

export interface SuggestOptions {
  /** What the input starts with, such as "/". Deleting it ends the input. */
  prefix: string
  input?: { className: string }
  /** A space ends the input. */
  solid?: boolean
  /** A search without results ends the input. */
  strict?: boolean
  /** Called once, after the input has ended in whatever way. */
  disarm?(): void
  /** The term is the input's whole text, with the prefix. */
  options: { search(query: { term: string }): SuggestGroup[] }
}

export interface SuggestGroup {
  name: string
  options: SuggestOption[]
}

export interface SuggestOption
  extends Pick<MenuItemProps, "icon" | "shortcut" | "withPlaceForIcon" | "clarifyingText" | "disabled"> {
  name: ReactNode
  /** Replaces or removes the input's element. */
  select(chosen: { node: HTMLElement }): void
}

/** A span inside a name or note that takes what is typed and searches for it. */
export class SuggestInput {
  readonly search: SuggestResults
  private readonly editor: Editor | null
  private isArmed = true

  constructor(
    readonly node: HTMLElement,
    readonly opts: SuggestOptions,
    private readonly onEnd: () => void,
  ) {
    this.editor = Editor.fromNode(node)
    this.search = new SuggestResults(opts.options.search)
    this.search.update(this._term)
  }

  get _term(): string {
    return this.node.textContent
  }

  get _damaged(): boolean {
    return !this.node.isConnected || !this._term.startsWith(this.opts.prefix)
  }

  select(option: SuggestOption): void {
    option.select({ node: this.node })
  }

  /** True when the editor must leave the input alone. */
  handleInput(input: EditorInputEvent): boolean {
    if (input.composition) return true
    if (input.deleting && this._damaged) {
      this.disarm("Suggest: The text pattern is damaged, user intends to break out")
    } else if (!this.node.isConnected) {
      // Typing over a selection, or the row leaving the page, takes the span away without a caret move.
      this.disarm("Suggest: The input has left the page, disarming...")
      return false
    } else if (this.opts.solid && input.symbol()?.is(" ")) {
      this.disarm("Suggest: The input is marked as solid and the user typed a space")
    } else {
      this.searchAgain()
    }
    return true
  }

  searchAgain(): void {
    this.search.update(this._term)
    if (this.opts.strict && this.search.empty) {
      this.disarm("Suggest: The input is marked as strict and search results are empty")
    }
  }

  /** True when the editor must leave the key alone. The menu has taken its own keys before. */
  handleKey(event: KeyboardEvent): boolean {
    if (event.isComposing || (isForInputMethod(event) && this.node.isConnected)) return true
    const undoes = (event.ctrlKey || event.metaKey) && /^[zy]$/i.test(event.key)
    // These keys rewrite the text. An armed input would keep it from being drawn, and the page would be out of date.
    if (event.key === "Enter" || undoes || !this.node.isConnected) {
      this.disarm("Suggest: The key is meant for the item, disarming...")
      return false
    }
    if (event.key === "ArrowRight" && Caret.current?.symbol?.prev?.last) {
      this.disarm("Suggest: `Arrow Right` is pressed at the input end, user tried to escape")
    } else if (event.key === "Escape") {
      this.disarm("Suggest: `Escape` is pressed, user tried to... escape")
      event.stopPropagation()
    }
    return true
  }

  followCaret(caret: Caret | undefined): void {
    if (!caret) this.disarm("Suggest: The caret has been destroyed, disarming...")
    else if (!this.holdsCaret) this.disarm("Suggest: The caret has left the suggest node, disarming...")
  }

  isEditedIn(editor: Editor | undefined): boolean {
    return editor?.root?.contains(this.node) === true && this.holdsCaret
  }

  disarm(message: string, keepText = true): void {
    if (!this.isArmed) return
    this.isArmed = false
    console.debug(message)
    this.onEnd()
    if (keepText) unwrap(this.node)
    else this.node.remove()
    // The editor saw none of this typing, so nothing else would save it or guard it against a redraw.
    const root = this.editor?.root
    if (root?.isConnected && root === document.activeElement) saveContentDebounced(root)
    this.opts.disarm?.()
    if (!root?.isConnected) return
    // Draws what was held back meanwhile: others' changes, and another placeholder of an empty name.
    this.editor?.item?.markChanged()
    void shell.rerenderApp()
  }

  private get holdsCaret(): boolean {
    return this.node.contains(window.getSelection()?.focusNode ?? null)
  }
}

/** The options found last. The menu observes them. */
class SuggestResults {
  found: SuggestGroup[] = []

  constructor(private readonly find: SuggestOptions["options"]["search"]) {
    makeObservable(this, { found: observableRef, update: action })
  }

  update(term: string): void {
    this.found = this.find({ term })
  }

  reset(): void {
    this.update("")
  }

  get empty(): boolean {
    return this.found.every(group => group.options.length === 0)
  }
}

/** Puts the span's text in its place. Moving a node drops the selection in it, so that is set again. */
function unwrap(span: HTMLElement): void {
  if (!span.isConnected) return
  const selection = window.getSelection()
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {}
  const wasInside = [anchorNode, focusNode].some(node => node?.parentNode === span)
  span.replaceWith(...span.childNodes)
  if (wasInside && anchorNode?.isConnected && focusNode?.isConnected) {
    selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset)
  }
}
