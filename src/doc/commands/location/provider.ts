import type { Provider } from "../../../metal/app"
import { subscriptionFor } from "./location-events"

/** Tells features before and after every change of the page's place. */
const locationProvider: Provider = {
  name: "doc/commands/location",

  register(app) {
    app.resolver("location:change:before", () => subscriptionFor("locationChange:before"))
    app.resolver("location:change:after", () => subscriptionFor("locationChange:after"))
  },
}

export default locationProvider
