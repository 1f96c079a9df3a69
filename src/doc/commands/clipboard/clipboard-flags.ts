let isCut = false
let holdsMirrors = false

/** The last copied items were cut: pasting them moves them. */
export const clipboardIsCut = (): boolean => isCut

export function setClipboardIsCut(cut: boolean): void {
  isCut = cut
}

/** The ids of all items that this window has copied or cut. */
export const copiedHere: Set<string> = new Set()

/** The last copied items are to be pasted as mirrors. */
export const clipboardHoldsMirrors = (): boolean => holdsMirrors

export function setClipboardHoldsMirrors(mirrors: boolean): void {
  holdsMirrors = mirrors
}
