/*
 * Registers a `features` service whose two methods ask `isFeatureOn` anew at every call, so no
 * switch's value is held here that could go stale. The `Feature` class and a `feature` factory go
 * on the page's globals when the provider is registered.
 */
import type { Provider } from "../../metal/app"
import { setPageGlobal } from "../../org/platform/page-globals"
import type { FeatureName } from "../../org/state/app-state"
import { Feature, isFeatureOn } from "./feature"

declare module "../../metal/keys" {
  interface Services {
    features: FeatureService
  }
}

/** The feature switches for code that reaches services by their keys. */
export class FeatureService {
  on(codename: FeatureName): boolean {
    return isFeatureOn(codename)
  }

  off(codename: FeatureName): boolean {
    return !isFeatureOn(codename)
  }
}

const featuresProvider: Provider = {
  name: "doc/features",
  register(app) {
    app.resolver("features", () => new FeatureService())
    setPageGlobal("Feature", Feature)
    setPageGlobal("feature", (codename: FeatureName) => new Feature(codename))
  },
}

export default featuresProvider
