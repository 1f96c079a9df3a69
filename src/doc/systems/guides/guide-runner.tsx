import { reactor } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { reportLog } from "../../../org/errors/report"
import { tellNotLoaded } from "../../../org/messages/tell-not-loaded"
import { platformFlags } from "../../../org/platform/flags"
import { endWriting } from "../../../org/platform/user-acts"
import type { Item } from "../../classes/item"
import { isPageCovered } from "../../commands/selection"
import { getCurrentItem } from "../../lookups/current-item"
import type { Guide, GuideAction, GuideStep, GuideTrigger } from "../../model/guide"
import { GuideLoader } from "./guide-loader"
import { dropBlankLine, injectContentIntoDocument, setGuideId } from "./inject-content"
import {
  BEAT,
  resolveGuideTarget,
  setRootMetadata,
  sleep,
  starGuideLocation,
  toggleGuideTarget,
  zoomToGuideTarget,
} from "./outline-actions"
import { showScreen } from "./screens"
import { StepView } from "./step-view"
import { showTooltip } from "./tooltip"
import { type GuideEvent, resumeTracker, setGuideSink, suspendTracker } from "./tracker"

declare module "../../../metal/keys" {
  interface ReactorEvents {
    /** An action that the runner doesn't know. Every handler hears all of them; one that throws ends the list. */
    "Guide/act": { action: GuideAction; guide: GuideHandle }
  }
}

/** What a plug-in may do with the guide whose action it got. */
export interface GuideHandle {
  find(target?: string, relativeTarget?: number[]): Item | undefined
  /** Settles when the last action is done, or one has failed. */
  run(actions: GuideAction[]): Promise<void>
}

export interface GuideOptions {
  /** Lets the actions run whose `when` has this value. */
  mode?: string
  /** The user didn't ask for the guide, and isn't told when it can't be loaded. */
  unasked?: boolean
}

let current: GuideRunnerView | undefined
let started = 0

/** Plays guides. Only the one that was started last hears what the user does. */
export const guideRunner = {
  config: { loader: new GuideLoader() as Pick<GuideLoader, "load"> },

  init(name: string, options: GuideOptions = {}): GuideRunnerView {
    dropGuideFromAddress()
    if (!options.unasked) endWriting()
    current = new GuideRunnerView(name, options)
    setGuideSink(guideRunner.respondToEvent)
    void current.load()
    return current
  },

  respondToEvent(event: GuideEvent): void {
    current?.respondToEvent(event)
  },
}

const triggerTypes = new Map([
  ["collapse", "collapsed"],
  ["expand", "expanded"],
  ["operation--create", "itemCreated"],
  // Also a single new item is made by this operation.
  ["operation--bulk_create", "itemCreated"],
])

/** One guide, from its start until it stops. Scripts get it from `init` and may call what is public. */
class GuideRunnerView implements GuideHandle {
  private readonly screen = `step ${++started}`
  private guide: Guide = []
  private stepNumber = 0
  private state: "loading" | "showing" | "stopped" = "loading"
  private itemsCreated = 0
  /** The user has signed up to see a certain page, such as a list that he was invited to, and stays there. */
  private staysAway = false

  constructor(
    private readonly name: string,
    private readonly options: GuideOptions,
  ) {}

  async load(): Promise<void> {
    try {
      this.guide = await guideRunner.config.loader.load(this.name)
    } catch (error) {
      if (this.options.unasked) reportLog(error)
      else await tellNotLoaded("This guide", error)
      return
    }
    this.staysAway = this.options.unasked === true && getCurrentItem()?.isMainDocumentRoot === false
    this.showStep(0)
  }

  /** The lists of all triggers that fire run side by side. */
  respondToEvent({ actionType, buttonName, matches }: GuideEvent): void {
    if (this.state !== "showing") return
    const type = this.translateEventTrackerActionToGuideTrigger(actionType)
    const count = type === "itemCreated" ? ++this.itemsCreated : undefined
    const fires = ({ triggerType, buttonName: awaited, itemsCreatedCount }: GuideTrigger) => {
      if (triggerType === type || triggerType === actionType) return type !== "buttonClicked" || awaited === buttonName
      return triggerType === "itemsCreated" && count !== undefined && itemsCreatedCount === count
    }
    const fired = this.getCurrentStep()!.triggers?.filter(trigger => (matches ?? fires)(trigger)) ?? []
    if (!fired.length && type === "buttonClicked") this.showStep(this.getNextStepNumber())
    for (const { reactions } of fired) void this.run(reactions)
  }

  find(target?: string, relativeTarget?: number[]): Item | undefined {
    return resolveGuideTarget(target, relativeTarget)?.getItem()
  }

  translateEventTrackerActionToGuideTrigger(event: string): string {
    return triggerTypes.get(event) ?? event
  }

  runActions(actions: GuideAction[]): Promise<void> {
    return this.run(actions)
  }

  async run(actions: GuideAction[]): Promise<void> {
    if (!actions.length) return
    try {
      for (const action of actions) {
        if (action.when !== undefined && action.when !== this.options.mode) continue
        if (this.staysAway && action.actionType === "zoom") continue
        while (this.options.unasked && isPageCovered()) await sleep(BEAT)
        suspendTracker()
        await this.runAction(this.staysAway ? atHome(action) : action)
      }
    } catch (error) {
      reportLog(error)
    } finally {
      dropBlankLine()
      resumeTracker()
    }
  }

  runAction(action: GuideAction): Promise<void> | void {
    switch (action.actionType) {
      case "injectContent":
        return injectContentIntoDocument(action)
      case "zoom":
        return zoomToGuideTarget(action, this.options.unasked)
      case "expand":
      case "collapse":
        return toggleGuideTarget(action.target, action.relativeTarget)
      case "rootMetadata":
        return setRootMetadata(action)
      case "starLocation":
        return starGuideLocation(action)
      case "pause":
        return sleep(action.duration)
      case "tooltip":
        return showTooltip(action)
      case "moveToNextStep":
        return this.showStep(this.getNextStepNumber())
      case "moveToPreviousStep":
        return this.showStep(this.stepNumber - 1)
      case "moveToStepBySlug":
        return this.showStep(this.guide.findIndex(({ slug }) => slug === action.slug))
      case "stop":
        return this.stop()
      default:
        return this.handToPlugins(action)
    }
  }

  private handToPlugins(action: GuideAction) {
    const item = "target" in action ? this.find(action.target) : undefined
    const gid = item?.gid
    reactor.fire("Guide", "act", { action, guide: this })
    // The plug-in's change has taken the guide id away, but a later step may point at the item.
    if (item && gid && !item.gid) setGuideId(item, gid)
  }

  getStep(number: number): GuideStep | undefined {
    return this.guide[number]
  }

  getCurrentStep(): GuideStep | undefined {
    return this.getStep(this.stepNumber)
  }

  stepMatchesPlatform(number: number): boolean {
    const platform = this.getStep(number)?.platform
    return !platform || platform === (platformFlags.mobileLayout ? 1 : 2)
  }

  getNextStepNumber(): number {
    const next = this.guide.findIndex((_, number) => number > this.stepNumber && this.stepMatchesPlatform(number))
    return next < 0 ? this.guide.length : next
  }

  showStep(number: number): void {
    if (number < 0 || this.state === "stopped") return
    const step = this.getStep(number)
    if (!step) {
      this.stop()
      return
    }
    trackAppEvent("Guides: Step Taken", { guide: this.name, step: number, stepName: step.slug })
    this.state = "showing"
    this.stepNumber = number
    this.itemsCreated = 0
    const view = (
      <StepView
        step={step}
        onButton={name => this.buttonClicked(name)}
        onClose={() => this.closeDialogButtonClicked()}
      />
    )
    showScreen(this.screen, step.style === "landing" || step.headline || step.description ? view : null)
    // A task later, or steps that lead to each other at once would freeze the page.
    setTimeout(() => this.stepNumber === number && this.respondToEvent({ actionType: "stepInitialized" }))
  }

  buttonClicked(buttonName: string): void {
    this.respondToEvent({ actionType: "buttonClicked", buttonName })
  }

  closeDialogButtonClicked(): void {
    trackAppEvent("Guides: Clicked close button", { guide: this.name })
    this.stop()
  }

  /** For good. Lists that are running go on to their end. */
  stop(): void {
    this.state = "stopped"
    showScreen(this.screen, null)
  }
}

/** Makes items in the user's home, since the shown page may be somebody else's, and at once, since nobody watches. */
function atHome(action: GuideAction): GuideAction {
  if (action.actionType !== "injectContent") return action
  return { ...action, target: action.target ?? "ROOT", transition: "instant" }
}

/** Else a reload would start the guide again. */
function dropGuideFromAddress() {
  const { pathname, search, hash } = window.location
  const kept = search
    .slice(1)
    .split("&")
    .filter(parameter => parameter && !/guide=|^install=/i.test(parameter))
  window.history.pushState(null, "", pathname + (kept.length ? `?${kept.join("&")}` : "") + hash)
}
