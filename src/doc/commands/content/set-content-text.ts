import type { Editor } from "../../../editor/core/editor"
import { hooks } from "../../../metal/registries"
import { parseContentText } from "../../text/content-text"
import type { ContentElement } from "../rows"
import { noteCaretBeforeEdit } from "./save-content"

declare module "../../../metal/keys" {
  interface HookValues {
    /** New content is about to be shown. A step may replace it, or keep the element as it is. */
    "editor:render": { html: Node; editor: Editor | undefined }
  }
}

/** Shows markup in a name or note. Nothing is saved: callers save when the text must reach the item. */
export function setContentText(content: ContentElement, markup: string): void {
  if (content.classList.contains("readOnly")) return
  noteCaretBeforeEdit(content)
  const html = parseContentText(markup).getContentFragment()
  hooks("editor:render", { html, editor: content.editor }, value => content.replaceChildren(value.html))
}
