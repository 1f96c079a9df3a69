import { reaction } from "mobx"
import type { App, Provider } from "../../metal/app"
import { appConfig, hooks } from "../../metal/registries"

declare module "../../metal/keys" {
  interface Configuration {
    "product-analytics": { throttling: { on: boolean; whitelist: Record<string, boolean> } }
  }
}

/** An outside service that counts how the product is used. */
export interface ProductAnalytics {
  setUserId(id: string): void
  identify(properties: Record<string, unknown>): void
  send(name: string, data: Record<string, unknown>): void
}

const DAY = 86_400_000
let analytics: ProductAnalytics | undefined

/** Until a deployment names a service, nothing is counted. */
export function setProductAnalytics(service: ProductAnalytics | undefined): void {
  analytics = service
}

/** Forwards usage events to the product analytics: each name once a day, apart from those that are listed. */
const ampProvider: Provider = {
  name: "org/analytics/amp",

  register() {
    const sentOn = new Map<string, number>()
    hooks.middleware("bookkeeper:track", (fact, next) => {
      const now = Date.now()
      const day = now - (now % DAY)
      const isListed = Object.hasOwn(appConfig("product-analytics")?.throttling.whitelist ?? {}, fact.name)
      if (isListed || sentOn.get(fact.name) !== day) {
        analytics?.send(fact.name, fact.data)
        sentOn.set(fact.name, day)
      }
      return next(fact)
    })
  },

  boot: followUser,
}

export default ampProvider

function followUser(app: App) {
  const user = app.resolve("user")
  reaction(
    () => user.data,
    () => {
      analytics?.setUserId(String(user.id))
      analytics?.identify({
        experiments: user.experiments.dict,
        features: user.features.dict,
        authType: user.auth.type,
        inviteLink: user.invite.link,
      })
    },
  )
}
