import type { Provider } from "../../../metal/app"
import { hooks, ioc } from "../../../metal/registries"

declare module "../../../metal/keys" {
  interface Services {
    "fb-pixel": MarketingPixel
  }
}

/** An outside service that learns which advertisement led to an account. */
export interface MarketingPixel {
  track(event: string): void
}

/** Tells the marketing pixel about new accounts. A deployment that has one overrides the service. */
const pixelProvider: Provider = {
  name: "doc/plugins/fb-pixel",
  register(app) {
    app.resolver("fb-pixel", () => ({ track: () => {} }))
    hooks.before("bookkeeper:track", ({ name }) => {
      if (name === "Account: Signed Up") ioc("fb-pixel").track("CompleteRegistration")
    })
  },
}

export default pixelProvider
