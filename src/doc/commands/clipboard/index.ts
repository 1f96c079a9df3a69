import { pageActions } from "../../../org/ports/page"
import { setClipboardIsCut } from "./clipboard-flags"
import { copyItemsToClipboard } from "./copy-items"

export { MAX_PASTE_ITEMS } from "../../editing/size-limits"
export { CopyBin, PasteBin } from "./bins"
export { clipboardHoldsMirrors, clipboardIsCut, setClipboardIsCut } from "./clipboard-flags"
export { copyItemsToClipboard, copyMirrorLinks, handleContentCopy, handleContentCut } from "./copy-items"
export { renderItemHtml, renderItemListHtml } from "./item-html"
export { pasteIntoContent } from "./paste-into-content"

pageActions.bind({
  setClipboardIsCut,
  copyItemsToClipboard: (items, _event, whenCopied) => copyItemsToClipboard(items, whenCopied),
})
