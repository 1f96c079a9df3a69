import { getAppState, isAppStateInitialized } from "../../org/state/store"
import type { Item } from "./item"

/** The zoomed item; nothing before the page has one. */
export function getCurrentItem(): Item | null {
  return isAppStateInitialized() ? getAppState().currentItem : null
}
