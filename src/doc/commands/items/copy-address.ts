import { getCaretInContent, setCaretInContent } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { cannedNotices, NoticeType, showNotice } from "../../../org/messages"
import { copyTextToClipboard } from "../../../org/util/clipboard"
import type { Item } from "../../classes/item"

/** Copies the text that becomes a mirror of the item wherever it is pasted. */
export function copyMirrorCodeOf(item: Item): void {
  if (copy(item.mirrorCode)) showNotice(cannedNotices.mirrorCopiedNotice, NoticeType.mirrorUrlCopied, 30_000)
}

export function copyInternalLinkOf(item: Item): void {
  if (copy(item.urlToCopy)) showNotice("The link is copied.", null, 1000)
}

function copy(text: string): boolean {
  // Copying selects a hidden text for a moment, which takes the caret away.
  const content = getCurrentlyFocusedContent()
  const caret = content && getCaretInContent(content)
  const isCopied = copyTextToClipboard(text)
  if (content && caret) setCaretInContent(content, caret.start, caret.end)
  if (!isCopied) ioc.maybe("messages")?.failure("That couldn't be copied to the clipboard.")
  return isCopied
}
