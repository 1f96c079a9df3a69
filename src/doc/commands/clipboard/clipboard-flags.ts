import { getAppState } from "../../../org/state/store"

let isCut = false
let holdsMirrors = false

/** The last copied items were cut: pasting them moves them. */
export const clipboardIsCut = (): boolean => isCut

export function setClipboardIsCut(cut: boolean): void {
  isCut = cut
}

const KEY = "copiedItems"
const copiedHere = new Set<string>()

/** Tells all windows of the browser, and this one after a reload, which items the user has copied or cut. */
export function rememberCopied(ids: string[]): void {
  for (const id of ids) copiedHere.add(id)
  try {
    localStorage.setItem(KEY, JSON.stringify({ user: getAppState().user.id, ids }))
  } catch {
    // Without room or access, this window alone knows.
  }
}

/** The ids of all items that this window has copied or cut, and of the last ones that another window has. */
export function copiedIds(): Set<string> {
  try {
    const { user, ids } = JSON.parse(localStorage.getItem(KEY) ?? "{}")
    if (user === getAppState().user.id) return new Set([...copiedHere, ...ids])
  } catch {
    // Without access to the storage, nothing was kept there either.
  }
  return copiedHere
}

/** The last copied items are to be pasted as mirrors. */
export const clipboardHoldsMirrors = (): boolean => holdsMirrors

export function setClipboardHoldsMirrors(mirrors: boolean): void {
  holdsMirrors = mirrors
}
