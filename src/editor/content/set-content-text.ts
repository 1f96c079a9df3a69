import type { ContentElement } from "../../doc/screen/rows"
import { parseContentText } from "../../doc/text/content-text"
import { hooks } from "../../metal/registries"
import type { Editor } from "../core/editor"
import { noteCaretBeforeEdit } from "./save-content"

declare module "../../metal/keys" {
  interface HookValues {
    /** New content is about to be shown. A step may replace it, or keep the element as it is. */
    "editor:render": { html: Node; editor: Editor | undefined }
  }
}

/** Shows markup in a name or note. Nothing is saved: callers save when the text must reach the item. */
export function setContentText(content: ContentElement, markup: string): void {
  if (content.classList.contains("readOnly")) return
  noteCaretBeforeEdit(content)
  const html = parseContentText(markup).withoutStrayFeed().getContentFragment()
  hooks("editor:render", { html, editor: content.editor }, value => content.replaceChildren(value.html))
}
