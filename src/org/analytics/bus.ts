import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { EventBusApi } from "../bookkeeper/event-bus-api"
import { EventBusClient } from "../bookkeeper/event-bus-client"
import { whenTypingPauses } from "../platform/user-acts"
import { whenIdle } from "../util/when-idle"

/** Forwards every usage event to the service's event bus. */
const busProvider: Provider = {
  name: "org/analytics/bus",
  register(app) {
    const client = new EventBusClient(new EventBusApi(typingPause))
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

let lastTurn: Promise<void> = Promise.resolve()

/**
 * Enter and many other keys make an event each, and posting it takes as long as half the key. Events therefore wait until
 * nobody types, and then leave one by one, lest the next key has to wait for all of them.
 */
function typingPause(): Promise<void> {
  lastTurn = lastTurn.then(whenTypingPauses).then(() => whenIdle())
  return lastTurn
}
