import type { Provider } from "../../../metal/app"
import { reactor } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import type { GuideTrigger } from "../../model/guide"

declare module "../../../metal/keys" {
  interface ReactorEvents {
    /** The user did something, such as "zoomedIn" or "edit". */
    "Tracker/event": { name: string }
  }
}

export interface GuideEvent {
  actionType: string
  buttonName?: string
  /** Decides alone which triggers fire. */
  matches?(trigger: GuideTrigger): boolean
}

/** What a page that hosts ours may offer. */
interface HostingPage {
  handlePlorinEvent?(name: string): void
  PLEventListener?(name: string): void
}

// In milliseconds. A guide reacts to the page as it is after the change.
const EVENT_DELAY = 50
const CLICK_DELAY = 100

let isSuspended = false
let sink: ((event: GuideEvent) => void) | undefined

/** Tells plug-ins, a hosting page and the running guide what the user did. */
export function fireTrackerEvent(name: string): void {
  try {
    reactor.fire("Tracker", "event", { name })
  } catch (error) {
    reportLog(error)
  }
  if (!isSuspended && window.parent !== window) tell(window.parent, "handlePlorinEvent", name)
  tell(window, "PLEventListener", name)
  if (sink) setTimeout(() => sink?.({ actionType: name }), EVENT_DELAY)
}

/** The page around a frame hears what the user does, not what a guide does. */
export function suspendTracker(): void {
  isSuspended = true
}

export function resumeTracker(): void {
  isSuspended = false
}

/** Until a guide has started, an event costs no timer. */
export function setGuideSink(receive: (event: GuideEvent) => void): void {
  sink = receive
}

/** Lets a guide wait for a click on some part of the page. */
export const domEventTrigger: Provider = {
  name: "doc/guides/dom-event-trigger",

  boot() {
    document.addEventListener("click", event => {
      if (!sink) return
      // Noted now: the click may take its own target off the page.
      const path = event.composedPath().filter(target => target instanceof Element)
      const matches = (trigger: GuideTrigger) => waitsForClickOn(path, trigger)
      setTimeout(() => sink?.({ actionType: "dom-event", matches }), CLICK_DELAY)
    })
  },
}

function waitsForClickOn(path: Element[], { triggerType, triggerOpts }: GuideTrigger): boolean {
  if (triggerType !== "dom-event") return false
  const { event, query } = triggerOpts ?? {}
  if (!event || !query) {
    console.warn(`No \`triggerOpts.${event ? "query" : "event"}\` is provided for the \`dom-event\` trigger`)
    return false
  }
  try {
    return event === "click" && path.some(element => element.matches(query))
  } catch (error) {
    reportLog(error)
    return false
  }
}

function tell(page: Window, listener: keyof HostingPage, name: string) {
  try {
    ;(page as HostingPage)[listener]?.(name)
  } catch {
    // A page of another origin can't be reached, and a listener's failure is its own.
  }
}
