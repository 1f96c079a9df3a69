import type { Provider } from "../../metal/app"
import { appConfig, hooks, ioc } from "../../metal/registries"
import { Fact, shareFactFields } from "./fact"
import { Trackable } from "./trackable"

declare module "../../metal/keys" {
  interface Services {
    keeper: Bookkeeper
  }
  interface HookValues {
    /** Each forwarder does its work and calls the next step, so that all of them see every event. */
    "bookkeeper:track": Fact
  }
  interface Configuration {
    bookkeeper: { shared: Record<string, unknown> }
  }
}

/** The one place that features tell what the user did. It never fails them. */
export class Bookkeeper {
  readonly Trackable = Trackable

  track(event: string | Trackable, data?: Record<string, unknown>): void {
    try {
      hooks("bookkeeper:track", typeof event === "string" ? new Fact(event, data) : event.toFact(), undefined)
    } catch {
      // No feature fails because an event couldn't be counted.
    }
  }

  /** Events leave at once, so nothing waits here. */
  async flush(): Promise<void> {}

  share(fields: Record<string, unknown>): void {
    shareFactFields(fields)
  }
}

/** Tracks an event, also where the services may not be there yet. */
export function trackAppEvent(name: string, data?: Record<string, unknown>): void {
  ioc.maybe("keeper")?.track(name, data)
}

const bookkeeperProvider: Provider = {
  name: "org/bookkeeper",
  register: app => app.resolver("keeper", () => new Bookkeeper()),
  boot: app => app.resolve("keeper").share(appConfig("bookkeeper")?.shared ?? {}),
}

export default bookkeeperProvider
