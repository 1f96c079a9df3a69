/*
 * While the State reactor initialises, puts a `feature.` tag on the error reports for each feature
 * that is on. A feature that is off gets no tag, not one saying false.
 */
import type { Provider } from "../../metal/app"
import { reactor } from "../../metal/registries"
import { setErrorReportingTag } from "./report"

/** Error reports name the features that were on. */
const featureTagsProvider: Provider = {
  name: "org/errors/feature-tags",
  register() {
    reactor.plug({
      reactor: {
        State: {
          init({ state }) {
            for (const [codename, on] of Object.entries(state.settings.features)) {
              if (on) setErrorReportingTag(`feature.${codename}`, true)
            }
          },
        },
      },
    })
  },
}

export default featureTagsProvider
