/*
 * Copies an untyped answer without its nulls, then tests the copy against small check functions.
 * `listOf` and `shape` build larger checks out of `text`, `number` and `flag`, up to `step`. Some
 * need each other in a circle, since buttons hold actions and some actions hold buttons, so a few
 * look up their partners only when they are called.
 */
import type { Guide } from "../../model/guide"

/**
 * Takes a guide that came from outside, or refuses it as a whole: one that failed halfway would leave half its items.
 * Unknown fields and unknown types of action pass, since they may be meant for a plug-in.
 */
export function readGuide(data: unknown): Guide {
  // A dropped null counts as a missing field: `{ delay: null }` passes, and the zoom falls back to
  // its default of 500. Without `?? null`, undefined would fail in JSON.parse instead of at the
  // check below.
  const guide: unknown = JSON.parse(JSON.stringify(data ?? null), (key, value) =>
    value === null || key === "__proto__" ? undefined : value,
  )
  if (!listOf(step)(guide)) throw new Error("The service's answer is no guide")
  return guide as Guide
}

type Check = (value: unknown) => boolean

const text: Check = value => typeof value === "string"
const number: Check = value => typeof value === "number"
const flag: Check = value => typeof value === "boolean"
const record = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)
const listOf =
  (check: Check): Check =>
  value =>
    // Spread, since `every` skips the holes that dropped values leave.
    Array.isArray(value) && [...value].every(check)
/**
 * A missing required field reaches its check as undefined and fails there, while a missing
 * optional one is skipped.
 */
const shape =
  (required: Record<string, Check>, optional: Record<string, Check> = {}): Check =>
  value =>
    record(value) &&
    Object.entries(required).every(([key, check]) => check(value[key])) &&
    Object.entries(optional).every(([key, check]) => value[key] === undefined || check(value[key]))

/** It becomes part of a request's path. */
const codename: Check = value => typeof value === "string" && /^[\w-]+$/.test(value)
/** A web address, or a path of our own. */
const address: Check = value => typeof value === "string" && /^(https?:\/\/|\/)/i.test(value)

/**
 * The arrow puts off reading `node`, which has no value yet at this point; passing it directly
 * would throw on load.
 */
const nodes: Check = listOf(value => node(value))
const node = shape(
  { nm: text },
  { no: text, ch: nodes, collapsed: flag, gid: text, metadata: record, transition: text },
)

/**
 * The common fields are checked first, then those of the type. `{ actionType: "pause" }` fails for
 * want of a duration.
 */
const actions: Check = listOf(
  value => record(value) && action(value) && (fieldsByType.get(value.actionType) ?? record)(value),
)
/**
 * Negative steps are valid: `resolveGuideTarget` reads -2 as two levels up.
 */
const action = shape({ actionType: text }, { when: text, target: text, relativeTarget: listOf(Number.isInteger) })
const buttons = listOf(shape({ text }, { standard: flag, actions }))

/**
 * A Map, unlike a plain object, finds nothing inherited for a type such as "constructor".
 */
const fieldsByType = new Map<unknown, Check>(
  Object.entries({
    moveToStepBySlug: shape({}, { slug: text }),
    pause: shape({ duration: number }),
    tooltip: shape({ text }, { selector: text, placement: text, fixed: flag }),
    injectContent: shape({ contentToInject: nodes }, { position: Number.isInteger, transition: text }),
    zoom: shape({}, { delay: number, instant: flag, blur: flag }),
    rootMetadata: shape({ metadata: record }),
    starLocation: shape({}, { search: text }),
    "feature-toggle": shape({ feature: shape({ codename }, { on: flag }) }),
    "video-show": shape(
      { videoURL: address },
      { size: text, playing: flag, triggers: listOf(shape({ seconds: number, actions })) },
    ),
    "video-size-change": shape({}, { size: text }),
    "video-instructions-show": shape({ instructions: shape({}, { message: text, buttons }) }),
    "presentation-start": shape({ content: nodes }, { order: text }),
    "landing-show": shape({}, { headline: text, expectation: text, image: address, buttons }),
  }),
)

/**
 * A "dom-event" trigger without its options passes here, but `waitsForClickOn` never lets it fire.
 */
const trigger = shape(
  { triggerType: text, reactions: actions },
  { buttonName: text, itemsCreatedCount: number, triggerOpts: shape({}, { event: text, query: text }) },
)

const step = shape(
  {},
  {
    slug: text,
    platform: number,
    headline: text,
    description: text,
    buttons: listOf(text),
    style: text,
    triggers: listOf(trigger),
  },
)
