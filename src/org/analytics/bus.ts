import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { EventBusClient } from "../bookkeeper/event-bus-client"

/** Forwards every usage event to the service's event bus. */
const busProvider: Provider = {
  name: "org/analytics/bus",
  register(app) {
    const client = new EventBusClient()
    client.setUser({
      get id() {
        return app.resolve("user").id
      },
    })
    hooks.middleware("bookkeeper:track", (fact, next) => {
      client.track(fact.name, fact.data)
      return next(fact)
    })
  },
}

export default busProvider
