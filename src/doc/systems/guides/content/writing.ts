/*
 * Supplies the vocabulary for writing guides: functions that nest into trees of items, functions
 * that wrap text in markup, and functions that build actions and triggers. All of them only return
 * data, which the guide runner later carries out. A bare string can stand wherever a child is
 * expected, since the builders pass children through one conversion. Wording that depends on the
 * device is settled once, when the module loads.
 */
import { recordingPath } from "../../../../org/kit/primitives/video-player"
import { platformFlags } from "../../../../org/platform/flags"
import { pageGlobals } from "../../../../org/platform/page-globals"
import type { FeatureName } from "../../../../org/state/app-state"
import { ServerUrl } from "../../../../org/util/server-url"
import type { Guide, GuideAction, GuideActions, GuideNode, GuideTrigger } from "../../../model/guide"
import { escapeMarkupText } from "../../../text/markup/escape-text"

/** A text stands for an item without children. */
export type Child = GuideNode | string

/**
 * A node that is passed in comes back as the same object, so the helpers below spread it into a
 * new one before they add a field.
 */
export const node = (child: Child): GuideNode => (typeof child === "string" ? { nm: child, collapsed: true } : child)
/**
 * Sets no collapsed field, but its string children still become collapsed items through node.
 */
export const open = (nm: string, ...children: Child[]): GuideNode => ({ nm, ch: children.map(node) })
export const closed = (nm: string, ...children: Child[]): GuideNode => ({ ...open(nm, ...children), collapsed: true })
export const named = (gid: string, child: Child): GuideNode => ({ ...node(child), gid })
export const noted = (child: Child, no: string): GuideNode => ({ ...node(child), no })
/**
 * Replaces the metadata as a whole, so of two nested calls only the outer layout remains.
 */
export const as = (layoutMode: string, child: Child): GuideNode => ({ ...node(child), metadata: { layoutMode } })
export const paragraph = (child: Child) => as("p", child)
export const todo = (child: Child) => as("todo", child)
/**
 * The number becomes part of the text: "Mix" and "Bake" turn into "1. Mix" and "2. Bake". The
 * result is an array, to be spread among children.
 */
export const numbered = (...steps: Child[]) =>
  steps.map(node).map((step, place) => ({ ...step, nm: `${place + 1}. ${step.nm}` }))

/**
 * Inserts the text as it is, so it may hold markup; plain text with special characters has to be
 * escaped first, as key does.
 */
export const bold = (text: string) => `<b>${text}</b>`
export const italic = (text: string) => `<i>${text}</i>`
export const key = (keys: string) => bold(escapeMarkupText(keys))
export const colored = (color: string, text: string) => `<span class="colored ${color}">${text}</span>`
export const link = (address: string, text: string) => `<a href="${address}">${text}</a>`

/** By the service's public address: the text is kept, and read on other devices too. */
export const ownLink = (path: string, text: string) => link((pageGlobals.PUBLIC_URL || ServerUrl.root) + path, text)

type Scene = "indent" | "expand" | "zoom" | "tag" | "search" | "sharing" | "boards" | "dates" | "mirrors"

export const video = (scene: Scene, title: string) => ownLink(recordingPath(scene), title)

/**
 * Has to stay above the constants that read it while the module loads, or they would throw.
 */
export const isTouch = platformFlags.mobileLayout
export const Click = isTouch ? "Tap" : "Click"
export const click = Click.toLowerCase()
export const ENTER = key("Enter")
export const TAB = key("Tab")
export const SHIFT_TAB = key("Shift+Tab")

export const openItemMenu = isTouch
  ? "Swipe an item to the left to reach its menu"
  : `Point at an item and click the ${bold("•••")} left of its bullet for its menu`

export const appLinks = `${ownLink("/download/", "on your phone")} and ${ownLink("/downloads/", "on your desktop")}`

/**
 * Prefers the support address. Without one it names a place in the app, which differs between
 * touch and desktop.
 */
export const askForHelp = pageGlobals.SUPPORT_EMAIL
  ? `Stuck? Write to ${escapeMarkupText(pageGlobals.SUPPORT_EMAIL)}`
  : isTouch
    ? `Stuck? Near the end of the settings stands ${bold("Report a problem")}`
    : `Stuck? The menu at the top right has ${bold("Help")} and ${bold("Report a problem")}`

export { monthNames as MONTHS } from "../../../../org/kit/datepicker/calendar"

/** As in "Monday, January 3, 2022". Months count from 1. */
export const dayName = (year: number, month: number, day: number) =>
  new Date(year, month - 1, day).toLocaleDateString("en-US", { dateStyle: "full" })

/** A guide of one step, which sets something up. */
export const setUp = (...reactions: GuideAction[]): Guide => [{ slug: "intro", triggers: [atStart(...reactions)] }]

/**
 * The runner fires this event a task after it shows the step, and not if another step has taken
 * over by then.
 */
export const atStart = (...reactions: GuideAction[]) => when("stepInitialized", ...reactions)
/**
 * Reactions of one trigger run one after another, but triggers that fire together run side by
 * side. Actions that build on each other belong in one call.
 */
export const when = (triggerType: string, ...reactions: GuideAction[]): GuideTrigger => ({ triggerType, reactions })

/**
 * Has to stay above switchOnItemTypes, which calls it while the module loads.
 */
export const switchOn = (...codenames: FeatureName[]) =>
  codenames.map((codename): GuideAction => ({ actionType: "feature-toggle", feature: { on: true, codename } }))

/** What outlines with cards, to-dos, paragraphs and template buttons need. */
export const switchOnItemTypes = switchOn("dashboards", "check", "paragraphs_and_headers", "templates")

/** Without a target, into the zoomed item. */
export const typeIn = (children: Child[], target?: string) =>
  ({ actionType: "injectContent", contentToInject: children.map(node), target }) satisfies GuideAction

export const addAtOnce = (children: Child[], target?: string): GuideAction => ({
  ...typeIn(children, target),
  transition: "instant",
})

/**
 * The runner skips this for a new user who signed up to see a certain page. A typeIn without a
 * target that follows it then writes into the home.
 */
export const zoom = (target: string): GuideAction => ({ actionType: "zoom", target })
export const star = (target: string, search?: string): GuideAction => ({ actionType: "starLocation", target, search })
/**
 * Holds up only the later actions of its own list.
 */
export const pause = (duration: number): GuideAction => ({ actionType: "pause", duration })
export const tooltip = (options: GuideActions["tooltip"]): GuideAction => ({ actionType: "tooltip", ...options })
