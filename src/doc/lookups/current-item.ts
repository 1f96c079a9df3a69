import { getAppState, isAppStateInitialized } from "../../org/state/store"
import type { Item } from "../classes/item"

/** The zoomed item; nothing before the page has one. */
export function getCurrentItem(): Item | null {
  return isAppStateInitialized() ? getAppState().currentItem : null
}
