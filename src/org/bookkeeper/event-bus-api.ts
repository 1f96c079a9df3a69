import { ajax } from "../envoy"
import { reportLog } from "../errors/report"
import { whenIdle } from "../util/when-idle"

export interface EventRecord {
  /** Milliseconds since 1970. */
  time: number
  name: string
  data: Record<string, unknown>
  device?: { id: string }
  user?: { id: string }
}

/** Posts events to the service's event bus. A lost event is no trouble. */
export class EventBusApi {
  constructor(private readonly untilConvenient = whenIdle) {}

  async send(record: EventRecord): Promise<void> {
    // The event often tells of a keystroke, which must not wait for the request to be made.
    await this.untilConvenient()
    const body = new FormData()
    body.append("events", JSON.stringify([record]))
    try {
      await ajax("/event-bus/track-event/", { method: "POST", body })
    } catch (error) {
      reportLog(error)
    }
  }
}
