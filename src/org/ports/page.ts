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
