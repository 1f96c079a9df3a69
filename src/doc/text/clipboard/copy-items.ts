import { selectNodeContents } from "../../../editor/caret"
import { hideNotice, isCurrentNotice, NoticeType } from "../../../org/messages"
import { getProjectReferencesFromElements, type Row } from "../../commands/rows"
import { blurAndClearTextSelection } from "../../commands/selection"
import { getCopyBin } from "./bins"
import { setClipboardHoldsMirrors, setClipboardIsCut } from "./clipboard-flags"
import { clipboardHtmlForReferences } from "./item-html"

/**
 * Puts the rows' items on the clipboard of the copy or cut event that is running: the engine copies what is selected
 * once the event is over. `whenCopied` runs after that.
 */
export function copyItemsToClipboard(rows: Row[], whenCopied?: () => void, keepMirrorFlag = false): void {
  if (!keepMirrorFlag) setClipboardHoldsMirrors(false)
  const bin = getCopyBin()
  if (!bin) return
  bin.innerHTML = clipboardHtmlForReferences(getProjectReferencesFromElements(rows))
  bin.focus({ preventScroll: true })
  selectNodeContents(bin)
  setTimeout(() => {
    window.getSelection()?.removeAllRanges()
    bin.blur()
    bin.replaceChildren()
    blurAndClearTextSelection()
    whenCopied?.()
  })
}

/** Copies the rows' items so that the next paste makes mirrors of them. */
export function copyMirrorLinks(rows: Row[]): void {
  // The page's own listener would copy the selected rows for an ordinary paste.
  const fillClipboard = (event: ClipboardEvent) => {
    event.stopImmediatePropagation()
    copyItemsToClipboard(rows, undefined, true)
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
export function handleContentCopy(_event?: ClipboardEvent, _content?: Element): void {
  setClipboardIsCut(false)
  setClipboardHoldsMirrors(false)
  hideMirrorNotice()
}

export function handleContentCut(_event?: ClipboardEvent, _content?: Element): void {
  setClipboardHoldsMirrors(false)
}

/** The notice tells where to paste the copied mirrors. */
export function hideMirrorNotice(): void {
  if (isCurrentNotice(NoticeType.mirrorUrlCopied)) hideNotice()
}
