import type { ReactNode } from "react"
import type { Item } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import { definePort } from "../../metal/port"

export type Sheet = string | (() => ReactNode) | null

/** An item and how far below the window's top its row begins. */
export interface ScrollPlace {
  reference: Reference
  top: number
}

/** What the layers below ask of the window's root. */
export interface ShellPort {
  /**
   * Marks the page as due for drawing. It is drawn when a row is looked up, when the running command ends or in the
   * next microtask, whichever comes first; the promise settles then.
   */
  rerenderApp(): Promise<void>
  /** Draws at once if the page is due. */
  drawNow(): void
  /** Gives a row to an item that stands too far from what shows to have one. It scrolls nothing. */
  revealRow(item: Item): void
  /** Where the page is scrolled to; nothing near its top. */
  notePlace(): ScrollPlace | undefined
  /** Scrolls back there. False when that item has left the page. */
  showPlace(place: ScrollPlace): boolean
  openSheet(sheet: Sheet | ((open: Sheet) => Sheet)): void
  showOfflineLogoutDialog(): void
  /** The full-page log-in screen; resolves once the user is in. */
  showSignupLoginScreen(): Promise<void>
}

export const shell = definePort<ShellPort>("shell", {
  rerenderApp: async () => {},
  drawNow: () => {},
  revealRow: () => {},
  notePlace: () => undefined,
  showPlace: () => false,
  openSheet: () => {},
  showOfflineLogoutDialog: () => {},
  showSignupLoginScreen: async () => {
    throw new Error("No log-in screen")
  },
})

declare module "../../metal/keys" {
  interface SlotProps {
    /** What floats over the page on larger screens. Decorators push pieces and pass the props on. */
    "app:pieces": { pieces: (() => ReactNode)[] }
    "app:mobile:pieces": object
  }
}
