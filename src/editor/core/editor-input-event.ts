import { DomNode, type TextSymbol } from "../nodes"
import { Caret } from "./caret"
import type { Editor } from "./editor"

/** An input into a name or note, with what features ask of it: what was typed, and where. */
export class EditorInputEvent {
  static readonly ActiveCaret = Caret

  constructor(
    readonly editor: Editor,
    /** Synthetic ones may lack what they would insert. */
    readonly event: Partial<InputEvent>,
  ) {}

  get deleting(): { any: EditorInputEvent } | undefined {
    return this.inputType.startsWith("delete") ? { any: this } : undefined
  }

  get composition(): boolean {
    return this.inputType === "insertCompositionText"
  }

  /** The character just typed. */
  symbol(): TextSymbol | undefined {
    const typed = this.composition || this.inputType === "insertText"
    return typed && this.event.data?.length === 1 ? EditorInputEvent.ActiveCaret.current?.symbol?.prev : undefined
  }

  closest(test: (element: Element) => boolean): DomNode | undefined {
    const element = EditorInputEvent.ActiveCaret.current?.edge.focus.closest(test)
    return element ? DomNode.wrap(element) : undefined
  }

  private get inputType(): string {
    return this.event.inputType ?? ""
  }
}
