/*
 * Loads guides by name and checks the outline that each would make: how many items, levels and
 * notes it has, whether the texts parse, and whether the actions name only items that exist.
 * Guides are searched as plain nested records, so items are found wherever an action holds them.
 * The second part loads the modules anew with the touch flag set and checks the wording for touch
 * screens.
 */
import { beforeAll, describe, expect, test, vi } from "vitest"
import type { App } from "../../../../metal/app"
import type { Guide, GuideNode } from "../../../model/guide"
import { parseContentText } from "../../../text/content-text"
import { builtInGuides, GuideLoader } from "../guide-loader"
import { readGuide } from "../read-guide"

// The empty app will do as long as register() reads nothing from it.
beforeAll(() => builtInGuides.register!({} as App))

/** Every record in the guide, however deep. */
function recordsIn(value: unknown): Record<string, unknown>[] {
  // Arrays are searched but not listed themselves, and a record comes before what it holds. An
  // object used in two places is listed twice, and a cycle would never end.
  if (typeof value !== "object" || value === null) return []
  return [
    ...(Array.isArray(value) ? [] : [value as Record<string, unknown>]),
    ...Object.values(value).flatMap(recordsIn),
  ]
}

/**
 * The key "nm" is what tells an item from actions, triggers and other records.
 */
const nodesIn = (guide: Guide) => recordsIn(guide).filter(record => "nm" in record) as unknown as GuideNode[]
/**
 * A leaf is one level and a parent of leaves two. The 0 is for the leaf: Math.max of nothing would
 * be -Infinity.
 */
const levelsOf = (node: GuideNode): number => 1 + Math.max(0, ...(node.ch ?? []).map(levelsOf))

test.each([
  ["chaos", 21, 9, 0],
  ["dailyNotes", 1, 1, 0],
  ["dashboard3", 37, 5, 0],
  ["embed", 17, 3, 0],
  ["experiment_t816", 18, 3, 0],
  ["guide11", 42, 6, 0],
  ["guide6", 41, 5, 0],
  ["mirrors", 20, 5, 0],
  ["mobile", 10, 3, 7],
  ["onboardingExperiment", 263, 10, 0],
  ["online_notepad", 1, 1, 0],
  ["presentationExperiment", 6, 4, 0],
  ["shared", 7, 3, 0],
  ["specs_empty", 1, 1, 0],
  ["t1955", 20, 3, 0],
  ["tarn2", 66, 7, 10],
  ["tooltips_1", 46, 6, 0],
  ["videoExperiment", 4, 1, 0],
  ["welcome", 533, 8, 13],
  ["welcome2", 275, 10, 10],
])("%s makes %i items in %i levels with %i notes, and names only what it makes", async (name, items, levels, notes) => {
  const guide = await new GuideLoader().load(name)
  const nodes = nodesIn(readGuide(guide))
  expect([nodes.length, Math.max(...nodes.map(levelsOf)), nodes.filter(({ no }) => no).length]).toEqual([
    items,
    levels,
    notes,
  ])
  expect(nodes.flatMap(({ nm, no = "" }) => [nm, no]).filter(text => parseContentText(text).failedParse)).toEqual([])

  const known = ["ROOT", "most-recently-created", ...nodes.map(({ gid }) => gid)]
  // An item is named by a `target` or by a "gid-" class in a selector: ".gid-projects
  // .project:nth-child(2)" gives "projects". A record with neither gives an empty list, which
  // flatMap drops.
  const named = recordsIn(guide).flatMap(
    ({ target, selector }) => target ?? /\.gid-([\w-]+)/.exec(`${selector}`)?.[1] ?? [],
  )
  expect(named.filter(id => !known.includes(id as string))).toEqual([])
})

describe("on a touch screen", () => {
  const loadForTouch = async (name: string) => {
    // The order matters. After the reset the imports below evaluate their modules again, and the
    // flag must be set on the new flags module before the guides load, because they choose their
    // words while loading. The imports at the top of the file keep the wording they began with.
    vi.resetModules()
    const { platformFlags } = await import("../../../../org/platform/flags")
    Object.assign(platformFlags, { mobileLayout: true })
    const { builtInGuides, GuideLoader } = await import("../guide-loader")
    builtInGuides.register!({} as App)
    return new GuideLoader().load(name)
  }

  test("the tutorial is shorter, and typed", async () => {
    const guide = await loadForTouch("welcome")
    expect(guide[0]!.triggers![0]!.reactions[0]).not.toHaveProperty("transition")
    expect(nodesIn(guide)).toHaveLength(513)
  })

  test.each([
    "welcome",
    "onboardingExperiment",
    "guide6",
    "guide11",
    "experiment_t816",
    "t1955",
    "tarn2",
    "dashboard3",
  ])("%s speaks of neither mouse nor keys", async name => {
    const names = nodesIn(await loadForTouch(name)).map(({ nm }) => nm)
    // "press" is looked for only at the start of a text, so a line such as "On a computer, press
    // …" may stay, as it speaks of another device.
    expect(names.filter(name => /click|point at|Shift|\bTab\b|^press.*Ctrl/i.test(name))).toEqual([])
  })
})
