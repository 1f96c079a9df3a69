import type { Provider } from "../../metal/app"
import { getAppState, isAppStateInitialized } from "../state/store"
import { generateGuid } from "../util/guid"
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
          // On the log-in screen there is no user yet.
          return isAppStateInitialized() ? getAppState().user.id : ""
        },
      })
      return client
    }),
}

export default eventBusProvider

const DEVICE_ID_KEY = "deviceId"
let deviceId: string | undefined

/** Tells this device's events from others' and says nothing about its user: a random text, kept where the page can. */
function getDeviceId(): string {
  deviceId ??= globalThis.document ? keptId() : "node-js"
  return deviceId
}

function keptId(): string {
  let id = generateGuid()
  try {
    id = localStorage.getItem(DEVICE_ID_KEY) ?? id
    localStorage.setItem(DEVICE_ID_KEY, id)
  } catch {
    // Storage is full or forbidden: the id lasts as long as the page.
  }
  return id
}
