/*
 * Gathers the folder's copy, cut and paste commands for import from one place, and links its cut
 * and mirror flags to the clipboard port.
 */
import { clipboard } from "../../../org/ports/clipboard"
import { clipboardHoldsMirrors, clipboardIsCut, setClipboardIsCut } from "./clipboard-flags"

export { setClipboardIsCut } from "./clipboard-flags"
export { copyItemsToClipboard, copyMirrorLinks, handleContentCopy, handleContentCut } from "./copy-items"
export { PasteBin } from "./paste-bin"
export { pasteIntoContent } from "./paste-into-content"

/**
 * Importing the module binds nothing: the port gets these flags from here only once this has been
 * called.
 */
export function bindClipboard(): void {
  clipboard.bind({ isCut: clipboardIsCut, setIsCut: setClipboardIsCut, holdsMirrors: clipboardHoldsMirrors })
}
