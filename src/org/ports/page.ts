import type { Item } from "../../doc/classes/item"
import type { ItemRecord } from "../../doc/model/item-record"
import { definePort } from "../../metal/port"
import type { AppState } from "../state/app-state"

/** What the start asks of the screens and of search, in the order in which it does. */
export interface PageStartPort {
  initSearchIndex(): void
  /** Has the tags of the records counted, and of all below them, while the trees are made. */
  initTagging(state: AppState, records: ItemRecord[]): void
  /** Draws the page for the first time. */
  renderApp(state: AppState): void
  initStarredLocations(): void
  initSearchState(userId: number): void
}

export const pageStart = definePort<PageStartPort>("pageStart", {
  initSearchIndex: () => {},
  initTagging: () => {},
  renderApp: () => {},
  initStarredLocations: () => {},
  initSearchState: () => {},
})

/** What the page-wide handlers of clicks and keys ask of features that stand beside the outline. */
export interface PageActionsPort {
  /** Takes the tag out of the search query, or adds it. */
  toggleTagInSearch(tag: string, element: HTMLElement): void
  /** Whether the next paste moves what was cut, or copies. */
  setClipboardIsCut(isCut: boolean): void
  /** Puts items on the clipboard of the running copy or cut event. */
  copyItemsToClipboard(items: Item[], event: ClipboardEvent, whenCopied?: () => void): void
  /** Touch layout: a press on a selected row begins to drag it. */
  setupMobileDragging(selector: string): void
  installExpandedNoteCloser(): void
}

export const pageActions = definePort<PageActionsPort>("pageActions", {
  toggleTagInSearch: () => {},
  setClipboardIsCut: () => {},
  copyItemsToClipboard: () => {},
  setupMobileDragging: () => {},
  installExpandedNoteCloser: () => {},
})
