import { definePort } from "../../metal/port"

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
