/*
 * Reads the user's feature switches from the application state and changes them. Whether a feature
 * is on is decided in `isFeatureOn`, to which the class, the service and the render helper all
 * turn. A toggle changes the local settings first, then sends the request, and only after its
 * success refreshes the user and records the event.
 */
import type { ReactNode } from "react"
import type { Provider } from "../../metal/app"
import { ioc } from "../../metal/registries"
import { trackAppEvent } from "../../org/bookkeeper"
import { setPageGlobal } from "../../org/platform/page-globals"
import type { AppState, FeatureName, FeatureSwitches } from "../../org/state/app-state"
import { getAppState, isAppStateInitialized } from "../../org/state/store"
import { changeSettings } from "../settings/change-settings"
import { sendSettings } from "../settings/settings-requests"

/** A feature that the user may switch on and off. */
export class Feature {
  constructor(readonly codename: FeatureName) {}

  /** The features that the service offers for switching. */
  static visible(state: AppState): Feature[] {
    return state.features.map(({ codename }) => new Feature(codename))
  }

  /**
   * Null for a codename missing from the offered list. Such a feature can still be on, since the
   * switches lie in the settings and not in that list.
   */
  get info(): { name: string; desc: string; label: string } | null {
    const entry = getAppState().features.find(({ codename }) => codename === this.codename)
    return entry ? { name: entry.name, desc: entry.description, label: entry.label } : null
  }

  get on(): boolean {
    return isFeatureOn(this.codename)
  }

  get toggledOn(): FeatureSwitches {
    return getAppState().settings.features
  }

  /** In force at once; the service is told afterwards. */
  async toggle(on = !this.on): Promise<void> {
    // The spread carries the other switches along. Off is written as `undefined`, which
    // `isFeatureOn` reads as off, because only `true` counts there.
    changeSettings({ features: { ...this.toggledOn, [this.codename]: on || undefined } })
    const path = `/features/${on ? "enable" : "disable"}/${this.codename}`
    if (!(await sendSettings(path, {}, ["features"]))) return
    await ioc.maybe("user")?.refresh()
    trackAppEvent(`Feature: ${on ? "Enabled" : "Disabled"} [${this.codename}]`)
  }
}

/** False before the application state exists. */
export function isFeatureOn(codename: FeatureName): boolean {
  // Reading the settings needs an existing state, so this test must come first.
  if (!isAppStateInitialized()) return false
  const { features } = getAppState().settings
  return Object.hasOwn(features, codename) && features[codename] === true
}

/**
 * Takes a function, so that nothing of the content is built while the feature is off.
 */
export function renderIfFeatureOn({ feature }: { feature: FeatureName }, render: () => ReactNode): ReactNode {
  return isFeatureOn(feature) ? render() : null
}

declare module "../../metal/keys" {
  interface Services {
    features: FeatureService
  }
}

/** The feature switches for code that reaches services by their keys. */
class FeatureService {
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
