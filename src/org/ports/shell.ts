import type { ReactNode } from "react"
import type { Item } from "../../doc/classes/item"
import { definePort } from "../../metal/port"

export type Sheet = string | (() => ReactNode) | null

/** What the layers below ask of the window's root. */
export interface ShellPort {
  /**
   * Marks the page as due for drawing. It is drawn when a row is looked up, when the running command ends or in the
   * next microtask, whichever comes first; the promise settles then.
   */
  rerenderApp(): Promise<void>
  /** Draws at once if the page is due. */
  drawNow(): void
  /** Scrolls to an item that stands too far down the page to be drawn yet. */
  revealRow(item: Item): void
  openSheet(sheet: Sheet | ((open: Sheet) => Sheet)): void
  showOfflineLogoutDialog(): void
  /** The full-page log-in screen; resolves once the user is in. */
  showSignupLoginScreen(): Promise<void>
}

export const shell = definePort<ShellPort>("shell", {
  rerenderApp: async () => {},
  drawNow: () => {},
  revealRow: () => {},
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
