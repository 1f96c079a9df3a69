import type { Provider } from "../../../metal/app"
import { appConfig, ioc, reactor } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { Frontier } from "../../../org/errors/frontier"
import { isLinkPage, pageGlobals } from "../../../org/platform/page-globals"
import { parseHash } from "../../../org/util/parse-hash"
import { guideRunner } from "./guide-runner"

/** In the browser's own storage, which alone can be read as early as providers register. */
const PREVENT_ONBOARDING = "PREVENT_ONBOARDING"
const EXPERIMENT_PREFIX = "guide_"

/** "?install=<name>" starts that guide. */
export const installGuideParameter: Provider = {
  name: "doc/guides/install-parameter",

  register() {
    if (window.location.href.includes("install=g")) preventOnboarding()
    reactor.plug({
      reactor: {
        URL: {
          open({ url }) {
            const name = parseHash(url).parameters.install?.split("#")[0]
            // The page of a link shows somebody else's list.
            if (name && !isLinkPage()) guideRunner.init(name, { mode: "install" })
          },
        },
      },
    })
  },
}

/** What a new user meets first. */
export const firstGuideChoice: Provider = {
  name: "doc/guides/first-guide-choice",

  register() {
    if (!takePrevention()) reactor.plug({ reactor: { User: { welcome: startFirstGuide } } })
  },
}

/** The next start, or this one if it is still early, shows no first guide. */
export function preventOnboarding(): void {
  try {
    window.localStorage.setItem(PREVENT_ONBOARDING, "true")
  } catch {
    // Without storage the first guide shows all the same.
  }
}

function takePrevention(): boolean {
  try {
    const isPrevented = window.localStorage.getItem(PREVENT_ONBOARDING) !== null
    window.localStorage.removeItem(PREVENT_ONBOARDING)
    return isPrevented
  } catch {
    return false
  }
}

function startFirstGuide() {
  trackAppEvent("Account: Signed Up")
  // The start has begun the guide that the page itself asks for.
  if (pageGlobals.GUIDE_ID !== undefined) return

  const { experiments } = ioc("user")
  const names = experiments.active().flatMap(({ name }) => (name.startsWith(EXPERIMENT_PREFIX) ? [name] : []))
  GuideExperimentsFrontier.cross(names)
  if (names[0]) guideRunner.init(names[0].slice(EXPERIMENT_PREFIX.length), { unasked: true })
  else if (experiments.enabled("onboarding_help_features_with_gifs_a")) ioc.maybe("help:dialog")?.()
  else guideRunner.init(appConfig("marketing::default-guide")!, { unasked: true })
}

class GuideExperimentsFrontier extends Frontier {
  constructor(private readonly names: string[]) {
    super()
  }

  breached() {
    return this.names.length > 1
  }

  details() {
    const { names } = this
    return `Only one experiment on guides can be ran at time, but the client received ${names.length}: ${names.join(", ")}`
  }
}
