import type { ContentKeyEvent } from "../../doc/commands/keys/content/content-key"
import type { ContentText } from "../../doc/text/content-text"
import type { StyleRecord } from "../../org/kit/style/style-record"
import type { Theme } from "../../org/kit/style/theme"
import type { DomNode } from "../nodes"
import type { Caret } from "./caret"
import type { Editor } from "./editor"
import type { EditorInputEvent } from "./editor-input-event"

/** What passes through an editing event: the name's or note's editor and the event of the component or the engine. */
export interface EditorEvent<E = Event> {
  editor: Editor
  event: E
}

declare module "../../metal/keys" {
  interface HookValues {
    "editor:focus": { editor: Editor }
    "editor:blur": EditorEvent<React.FocusEvent>
    "editor:key-down": EditorEvent<KeyboardEvent>
    "editor:key-up": EditorEvent<KeyboardEvent>
    "editor:beforeinput": EditorEvent<InputEvent>
    "editor:input": EditorInputEvent
    /** After every input, with the text as it was read for it: suggestions need not read it again. */
    "editor:edited": { element: HTMLElement; text: ContentText }
    "editor:compositionstart": EditorEvent<CompositionEvent>
    "editor:compositionend": EditorEvent<CompositionEvent>
    "editor:paste": EditorEvent<React.ClipboardEvent<HTMLElement>>
    /** Steps add rules for their formats in place. */
    "editor:css": { rules: StyleRecord; theme: Theme }
    "editor:caret-move": { editor: Editor; sel: Selection }
    /** Every selection change of the page; without a caret when it lies outside names and notes. */
    "caret:move": { caret: Caret | undefined }
    "monolith:inject": { node: DomNode }
    /** Delete was pressed in a name or note. */
    "editor:keyboard-shortcut:del": ContentKeyEvent
  }
  interface Services {
    caret: typeof Caret
    dom: (node: Node) => DomNode
  }
}
