import { definePort } from "../../metal/port"

/** What the model asks of the last copy or cut of items. */
export interface ClipboardPort {
  /** The items were cut, so pasting them moves them. */
  isCut(): boolean
  setIsCut(cut: boolean): void
  /** The items were copied as mirrors. */
  holdsMirrors(): boolean
}

export const clipboard = definePort<ClipboardPort>("clipboard", {
  isCut: () => false,
  setIsCut: () => {},
  holdsMirrors: () => false,
})
