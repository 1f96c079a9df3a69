/*
 * Lets other code listen for changes of the page's place, either for good or for as long as a
 * component is shown. Both ways subscribe to one shared emitter, on which the "before" event is
 * published while the former place is still current.
 */
import { useEffect } from "react"
import { EventEmitter } from "../../../metal/event-emitter"
import type { Location } from "./location"

type Listener = (next: Location) => void

/** The services "location:change:before" and "location:change:after". */
export interface LocationChangeSubscription {
  /** For the page's life. */
  add(listener: Listener): void
  /** While the calling component is shown. */
  use(listener: Listener): void
}

declare module "../../../metal/keys" {
  interface Services {
    "location:change:before": LocationChangeSubscription
    "location:change:after": LocationChangeSubscription
  }
  interface HookValues {
    "location:change:before": { currentLocation: Location | null; nextLocation: Location }
  }
}

export const locationEvents = new EventEmitter()

export function subscriptionFor(event: "locationChange:before" | "locationChange:after"): LocationChangeSubscription {
  return {
    add: listener => locationEvents.subscribe(event, listener),
    // The effect has no dependency list, so it runs again after each render: the former listener
    // is removed and the latest one subscribed, which keeps its captured values fresh.
    use: listener =>
      useEffect(() => {
        locationEvents.subscribe(event, listener)
        return () => locationEvents.unsubscribe(event, listener)
      }),
  }
}
