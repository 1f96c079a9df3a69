import type { Provider } from "../../metal/app"
import { getAppState, isAppStateInitialized } from "../state/store"
import { getDeviceId } from "./device-id"
import { EventBusApi, type EventRecord } from "./event-bus-api"

declare module "../../metal/keys" {
  interface Services {
    "org:event-bus": EventBusClient
  }
}

/** Sends technical events, one by one. */
export class EventBusClient {
  private user: { readonly id: string | number } | undefined
  private latest: Promise<void> = Promise.resolve()

  constructor(private readonly api: Pick<EventBusApi, "send"> = new EventBusApi()) {}

  track(name: string, data: Record<string, unknown> = {}): Promise<void> {
    const record: EventRecord = { time: Date.now(), name, data }
    this.latest = this.send(record)
    return this.latest
  }

  flush(): Promise<void> {
    return this.latest
  }

  /** The user's id is read anew with each event. */
  setUser(user: { readonly id: string | number }): void {
    this.user = user
  }

  private async send(record: EventRecord) {
    record.device = { id: getDeviceId() }
    const id = this.readUserId()
    if (id) record.user = { id }
    await this.api.send(record)
  }

  private readUserId(): string | undefined {
    try {
      return this.user?.id ? String(this.user.id) : undefined
    } catch (error) {
      console.warn(error)
      return undefined
    }
  }
}

const eventBusProvider: Provider = {
  name: "org/event-bus",
  register: app =>
    app.resolver("org:event-bus", () => {
      const client = new EventBusClient()
      client.setUser({
        get id() {
          // The log-in screen has nobody yet.
          return isAppStateInitialized() ? getAppState().user.id : ""
        },
      })
      return client
    }),
}

export default eventBusProvider
