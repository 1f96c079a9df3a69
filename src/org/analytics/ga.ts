/*
 * Collects web-analytics commands in one module-wide queue. When the app's init notification
 * fires, the account and the visitor's details are queued, followed by a page view; a welcome
 * notification adds a sign-up event. The service "ga" hands out the same object, so its callers
 * and the notifications share the queue and the account.
 */
import type { Provider } from "../../metal/app"
import { reactor } from "../../metal/registries"
import { pageGlobals } from "../platform/page-globals"

declare module "../../metal/keys" {
  interface Services {
    ga: typeof webAnalytics
  }
}

type Command = [name: string, ...details: (string | number)[]]

/** Queues commands for an outside web-analytics service. */
export const webAnalytics = {
  /** The deployment's account there. Without one nobody would ever empty the queue, so nothing goes in. */
  account: "",
  queue: [] as Command[],

  push(command: Command): void {
    // Commands pushed without an account are dropped, not held back, so the account has to be set
    // before `init`.
    if (this.account) this.queue.push(command)
  },

  init(): void {
    // A code of 0 would still be used, since only null or undefined falls back to the name. Groups
    // with the same first letter can't be told apart.
    const experiments = Object.entries(pageGlobals.EXPERIMENTS).map(
      ([name, { group, code }]) => `${code ?? name}=${group[0]}`,
    )
    const kindOfUser = pageGlobals.FIRST_LOAD_FLAGS.isNewUser ? "New user" : "Existing user"
    this.push(["account", this.account])
    this.push(["variable", 1, "Cohort", pageGlobals.COHORT, "visitor"])
    this.push(["variable", 2, kindOfUser, "Yes", "session"])
    // Colons enclose the list as well as separate it, so without experiments the value is "::".
    this.push(["variable", 3, "Experiments", `:${experiments.join(":")}:`, "session"])
    this.push(["variable", 4, "Client version", String(pageGlobals.CLIENT_VERSION), "session"])
    this.push(["page view"])
  },
}

const webAnalyticsProvider: Provider = {
  name: "org/analytics/ga",
  register(app) {
    app.resolver("ga", () => webAnalytics)
    reactor.plug({
      reactor: {
        App: { init: () => webAnalytics.init() },
        User: { welcome: () => webAnalytics.push(["event", "User Event", "User Signup"]) },
      },
    })
  },
}

export default webAnalyticsProvider
