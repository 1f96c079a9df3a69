import { clipboard } from "../../../org/ports/clipboard"
import { pageActions } from "../../../org/ports/page"
import { clipboardHoldsMirrors, clipboardIsCut, setClipboardIsCut } from "./clipboard-flags"
import { copyItemsToClipboard } from "./copy-items"

export { MAX_PASTE_ITEMS } from "../../classes/editing/size-limits"
export { clipboardHoldsMirrors, clipboardIsCut, setClipboardIsCut } from "./clipboard-flags"
export { copyItemsToClipboard, copyMirrorLinks, handleContentCopy, handleContentCut } from "./copy-items"
export { PasteBin } from "./paste-bin"
export { pasteIntoContent } from "./paste-into-content"

export function bindClipboard(): void {
  clipboard.bind({ isCut: clipboardIsCut, setIsCut: setClipboardIsCut, holdsMirrors: clipboardHoldsMirrors })
  pageActions.bind({
    setClipboardIsCut,
    copyItemsToClipboard,
  })
}
