import { selectNodeContents } from "../../../editor/caret"
import { hideNotice, isCurrentNotice, NoticeType } from "../../../org/messages"
import type { Item } from "../../classes/item"
import { getCopyBin } from "./bins"
import { setClipboardHoldsMirrors, setClipboardIsCut } from "./clipboard-flags"
import { copiedChildren, renderItemListHtml } from "./item-html"

/**
 * Puts items on the clipboard of the copy or cut event that is running: the engine copies what is selected
 * once the event is over. `whenCopied` runs after that.
 */
export function copyItemsToClipboard(items: Item[], whenCopied?: () => void, keepMirrorFlag = false): void {
  if (!keepMirrorFlag) setClipboardHoldsMirrors(false)
  const bin = getCopyBin()
  if (!bin) return
  bin.innerHTML = renderItemListHtml(items, copiedChildren, true)
  bin.focus({ preventScroll: true })
  selectNodeContents(bin)
  const finish = () => {
    clearTimeout(timer)
    bin.removeEventListener("input", finish)
    // A key that came before the timer may have put the caret somewhere.
    if (document.activeElement === bin) {
      window.getSelection()?.removeAllRanges()
      bin.blur()
    }
    bin.replaceChildren()
    whenCopied?.()
  }
  const timer = setTimeout(finish)
  // A cut ends with an input. A busy page takes the next key before any timer, and that key must find the items gone.
  bin.addEventListener("input", finish)
}

/** Copies items so that the next paste makes mirrors of them. */
export function copyMirrorLinks(items: Item[]): void {
  // The page's own listener would copy the selected rows for an ordinary paste.
  const fillClipboard = (event: ClipboardEvent) => {
    event.stopImmediatePropagation()
    copyItemsToClipboard(items, undefined, true)
  }
  window.addEventListener("copy", fillClipboard, { capture: true, once: true })
  // The engine refuses to copy while nothing is selected.
  const bin = getCopyBin()
  if (bin) {
    bin.textContent = " "
    bin.focus({ preventScroll: true })
    selectNodeContents(bin)
  }
  const copied = document.execCommand("copy")
  window.removeEventListener("copy", fillClipboard, { capture: true })
  if (!copied) return
  setClipboardIsCut(false)
  setClipboardHoldsMirrors(true)
}

/** Text is being copied out of a name or note. */
export function handleContentCopy(): void {
  setClipboardIsCut(false)
  setClipboardHoldsMirrors(false)
  hideMirrorNotice()
}

export function handleContentCut(): void {
  setClipboardHoldsMirrors(false)
}

/** The notice tells where to paste the copied mirrors. */
export function hideMirrorNotice(): void {
  if (isCurrentNotice(NoticeType.mirrorUrlCopied)) hideNotice()
}
