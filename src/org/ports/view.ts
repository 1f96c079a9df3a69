import type { Reference } from "../../doc/classes/reference"
import { definePort } from "../../metal/port"

/** What the model, undo and sync ask of the outline on the page. The page binds it when its commands load. */
export interface ViewPort {
  /** Makes an empty child and puts the caret into it. */
  addChild(parent: Reference, priority?: number): Reference | undefined
  /** Saves the text being edited to its item, as its own step. */
  saveEditingContent(): void
  /** Takes the focus from the text being edited, which saves it. */
  blurFocusedContent(): void
  blurFocusedContentOrInput(): void
  navigate(
    to: Reference,
    searchQuery?: string | null,
    moveFocus?: boolean,
    searchQueryId?: string | number,
    saveLocation?: boolean,
    replaceHistory?: boolean,
  ): void
  isWindowFocused(): boolean
  windowFocusHandler(): void
  windowBlurHandler(): void
  logoutUser(): Promise<void>
  reloadPageFromServer(): Promise<void>
  /** Rows may have changed while the user drags: the drop line is placed anew. */
  notifyRowsMayHaveChanged(): void
}

export const view = definePort<ViewPort>("view", {
  addChild: () => undefined,
  saveEditingContent: () => {},
  blurFocusedContent: () => {},
  blurFocusedContentOrInput: () => {},
  navigate: () => {},
  isWindowFocused: () => true,
  windowFocusHandler: () => {},
  windowBlurHandler: () => {},
  logoutUser: async () => {},
  reloadPageFromServer: async () => {},
  notifyRowsMayHaveChanged: () => {},
})
