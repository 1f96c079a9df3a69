import { ioc } from "../../../metal/registries"
import { cannedNotices, NoticeType, showNotice } from "../../../org/messages"
import { copyTextToClipboard } from "../../../org/util/clipboard"
import type { Item } from "../../classes/item"

/** Copies the text that becomes a mirror of the item wherever it is pasted. */
export function copyMirrorCodeOf(item: Item): void {
  tellOfMirrors(copyTextToClipboard(item.mirrorCode))
}

/** Says where to paste the copied mirrors, or that there are none. */
export function tellOfMirrors(isCopied: boolean): void {
  if (isCopied) showNotice(cannedNotices.mirrorCopiedNotice, NoticeType.mirrorUrlCopied, 30_000)
  else tellOfFailure()
}

export function copyInternalLinkOf(item: Item): void {
  if (copyTextToClipboard(item.urlToCopy)) showNotice("The link is copied.", null, 1000)
  else tellOfFailure()
}

const tellOfFailure = () => ioc.maybe("messages")?.failure("That couldn't be copied to the clipboard.")
