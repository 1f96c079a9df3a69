import type { Reference } from "../../doc/classes/reference"
import { definePort } from "../../metal/port"

/** Guide id → the item that was last created with it on this page. Entries stay, also when their item is deleted. */
export const GUIDE_ITEM_REFERENCES = new Map<string, Reference>()

/** What the layers below tell the guides. */
export interface GuidesPort {
  /** Names what the user just did, such as "zoomedOut" or "operation--edit". */
  fireTrackerEvent(name: string): void
  initGuide(id: string): void
}

export const guides = definePort<GuidesPort>("guides", {
  fireTrackerEvent: () => {},
  initGuide: () => {},
})
