import { clipboard } from "../../../org/ports/clipboard"
import { pageActions } from "../../../org/ports/page"
import { clipboardHoldsMirrors, clipboardIsCut, setClipboardIsCut } from "./clipboard-flags"
import { copyItemsToClipboard } from "./copy-items"

export { MAX_PASTE_ITEMS } from "../../editing/size-limits"
export { CopyBin, PasteBin } from "./bins"
export { clipboardHoldsMirrors, clipboardIsCut, setClipboardIsCut } from "./clipboard-flags"
export { copyItemsToClipboard, copyMirrorLinks, handleContentCopy, handleContentCut } from "./copy-items"
export { renderItemHtml, renderItemListHtml } from "./item-html"
export { pasteIntoContent } from "./paste-into-content"

export function bindClipboard(): void {
  clipboard.bind({ isCut: clipboardIsCut, setIsCut: setClipboardIsCut, holdsMirrors: clipboardHoldsMirrors })
  pageActions.bind({
    setClipboardIsCut,
    copyItemsToClipboard,
  })
}
