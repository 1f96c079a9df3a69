/*
 * Connects guides to the rest of the app. The plugin provides the parts that choose, load and
 * trigger guides, and registers the runner both as a service and behind the guides port. Each
 * action that a running guide emits goes to four handlers, for the app, video, presentation and
 * landing screen, and each picks out the types it knows. The guide screens and the help button are
 * mounted globally, next to the outline.
 */
import { memo } from "react"
import type { Provider } from "../../../metal/app"
import { ioc, reactor } from "../../../metal/registries"
import webAnalyticsProvider from "../../../org/analytics/ga"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon } from "../../../org/kit/icons/icon"
import { useTheme } from "../../../org/kit/style/theme-context"
import { pageGlobals } from "../../../org/platform/page-globals"
import { guides } from "../../../org/ports/guides"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { Feature } from "../../features/feature"
import type { GuideAction } from "../../model/guide"
import { registerGlobalComponent } from "../../shell/root/app-root"
import { actOnLanding } from "./actions/landing"
import { actOnPresentation } from "./actions/presentation"
import { actOnVideo } from "./actions/video"
import { guideModeCallToAction } from "./call-to-action"
import { dashboardTemplatesExperiment, leftBarExperiment } from "./experiments"
import { firstGuideChoice, installGuideParameter } from "./first-guide"
import { builtInGuides } from "./guide-loader"
import { guideRunner } from "./guide-runner"
import { GuideScreens, PAGE_BOTTOM } from "./screens"
import { removeTooltip } from "./tooltip"
import { domEventTrigger, fireTrackerEvent } from "./tracker"

declare module "../../../metal/keys" {
  interface Services {
    "guides:runner": typeof guideRunner
    /** Opens the help, and counts that as a step of onboarding. */
    "help:dialog:from-onboarding": () => void
  }
}

/** Guides: scripts that play over the user's outline. They set up a first outline, give tours and build templates. */
const guidePlugin: Provider = {
  name: "doc/guides",

  provide: () => [
    webAnalyticsProvider,
    // Before the choice of the first guide, which it may call off.
    installGuideParameter,
    builtInGuides,
    domEventTrigger,
    firstGuideChoice,
    leftBarExperiment,
    dashboardTemplatesExperiment,
    guideModeCallToAction,
  ],

  register(app) {
    app.resolver("guides:runner", () => guideRunner)
    // Code that knows only the port can start a guide or report an event without importing this
    // folder.
    guides.bind({ fireTrackerEvent, initGuide: name => guideRunner.init(name) })
    // A tooltip goes away with the next tracked event, whatever that is.
    reactor.plug({ reactor: { Tracker: { event: removeTooltip }, User: { welcome: loadBehaviourAnalytics } } })
    for (const act of [actOnApp, actOnVideo, actOnPresentation, actOnLanding]) {
      reactor.plug({ reactor: { Guide: { act: ({ action, guide }) => act(action, guide) } } })
    }
    registerGlobalComponent(GuideScreens)
    registerGlobalComponent(HelpButton)
  },
}

export default guidePlugin

/**
 * Types that it does not handle fall through without an error, since the other handlers receive
 * the same action. The toggle is not waited for, and the help is skipped where no such service is
 * registered.
 */
function actOnApp(action: GuideAction) {
  if (action.actionType === "feature-toggle") void new Feature(action.feature.codename).toggle(action.feature.on)
  else if (action.actionType === "help-dialog") ioc.maybe("help:dialog:from-onboarding")?.()
  else if (action.actionType === "log") console.log(action)
}

/** Only where the operator has named such a service. */
function loadBehaviourAnalytics() {
  const { script, siteId } = pageGlobals.BEHAVIOUR_ANALYTICS
  if (!script || window.location.href.includes("__specs")) return
  const element = Object.assign(document.createElement("script"), { src: script, async: true })
  // The site's id is set before the element is appended, because appending starts the loading.
  element.dataset.siteId = siteId
  document.head.append(element)
}

const HelpButton = memo(() => {
  const theme = useTheme()
  // Both hooks run before this return, as React needs the same hooks on each render. Until the
  // state is there, no button shows.
  if (!useAppStateSelector(state => state?.settings.features.help_button)) return null
  const look = {
    position: "fixed",
    right: 16,
    bottom: 16 + PAGE_BOTTOM,
    zIndex: 1,
    border: theme.headerBorder,
    background: theme.headerBackground,
    color: theme.headerButtonColor,
    cursor: "pointer",
    "@media print": { display: "none" },
  } as const
  return (
    <IconButton className="help-button" tooltip="Help" style={look} onClick={() => ioc.maybe("help:dialog")?.()}>
      <Icon icon="question-circle" size="lg" />
    </IconButton>
  )
})
