import type { FeatureName } from "../../org/state/app-state"

/** A script that plays over the user's outline: it shows a step, waits for the user and reacts. */
export type Guide = GuideStep[]

export interface GuideStep {
  slug?: string
  /** Where the step shows when the guide moves forward: 0 everywhere, 1 on touch screens, 2 on all others. */
  platform?: 0 | 1 | 2
  headline?: string
  description?: string
  /** Each text is a button's label and its name. */
  buttons?: string[]
  /** Covers the window. Other steps show as a bar at its lower edge. */
  style?: "landing"
  triggers?: GuideTrigger[]
}

export interface GuideTrigger {
  /** "stepInitialized", "buttonClicked", "itemsCreated", "dom-event", or the name of a tracker event. */
  triggerType: string
  reactions: GuideAction[]
  buttonName?: string
  itemsCreatedCount?: number
  triggerOpts?: { event?: string; query?: string }
}

/** An action with `when` runs only in a guide that was started with that mode. */
export type GuideAction = {
  [Type in keyof GuideActions]: { actionType: Type; when?: string } & GuideActions[Type]
}[keyof GuideActions]

/** The fields of each type of action. A feature that handles a type of its own adds it by `declare module`. */
export interface GuideActions {
  moveToNextStep: NoFields
  moveToPreviousStep: NoFields
  moveToStepBySlug: { slug?: string }
  stop: NoFields
  pause: { duration: number }
  tooltip: { selector?: string; target?: string; text: string; placement?: "bottom" | "top"; fixed?: boolean }
  injectContent: GuideTarget & { contentToInject: GuideNode[]; position?: number; transition?: GuideTransition }
  zoom: GuideTarget & { delay?: number; instant?: boolean; blur?: boolean }
  expand: GuideTarget
  collapse: GuideTarget
  rootMetadata: { metadata: Record<string, unknown> }
  starLocation: { target?: string; search?: string }

  "feature-toggle": { feature: { codename: FeatureName; on?: boolean } }
  "help-dialog": NoFields
  log: NoFields
  "video-show": { videoURL: string; size?: string; playing?: boolean; triggers?: VideoMark[] }
  "video-pause": NoFields
  "video-play": NoFields
  /** "small" is a corner of the window, any other size all of it. */
  "video-size-change": { size?: string }
  "video-instructions-show": { instructions: VideoInstructions }
  "video-instructions-hide": NoFields
  "presentation-start": { content: GuideNode[]; order?: string }
  "landing-show": { headline?: string; expectation?: string; image?: string; buttons?: GuideButton[] }
  "landing-hide": NoFields
  dailyNotes: { target?: string }
  /** Nothing answers it. */
  startupLoc: { target?: string }
}

export interface GuideButton {
  text: string
  /** Grey instead of the accent colour. */
  standard?: boolean
  actions?: GuideAction[]
}

/** What happens when the video plays over that second. */
export interface VideoMark {
  seconds: number
  actions: GuideAction[]
}

export interface VideoInstructions {
  message?: string
  buttons?: GuideButton[]
}

type NoFields = Record<never, never>

interface GuideTarget {
  /** "ROOT", "CURRENT" or a node's `gid`. Without it, the zoomed item. */
  target?: string
  /** Steps from there: to the child at that place, or, when negative, up so many levels. */
  relativeTarget?: number[]
}

export type GuideTransition = "instant" | "zoomThenType"

/** An item that a guide creates. Name and note are markup. */
export interface GuideNode {
  nm: string
  no?: string
  ch?: GuideNode[]
  collapsed?: boolean
  /** Names the item for later actions. */
  gid?: string
  metadata?: Record<string, unknown>
  transition?: GuideTransition
}

/** What the service lists of a published guide. */
export interface GuideListing {
  slug: string
  title: string
  description: string
  owner: { nickname: string }
}
