/*
 * Tests how stars are read, sorted, toggled and drawn, against a small outline of a, b and c.
 * Before each test the setting lists five stars. A toggle calls changeSettings, which is bound
 * here to write straight into the app state, so the next read finds the new list.
 */
import { beforeEach, expect, test } from "vitest"
import type { App } from "../../metal/app"
import { ioc, uiDecorators } from "../../metal/registries"
import { account } from "../../org/ports/account"
import { AppStateProvider } from "../../org/state/react-bindings"
import { getAppState, initializeAppState, updateState } from "../../org/state/store"
import { outline } from "../../testing/outline"
import { render } from "../../testing/render"
import { Location } from "../commands/location"
import type { LeftBarSectionProps } from "../shell/left-bar/section"
import starredProvider from "./provider"
import {
  getStarredLocations,
  getStarredLocationsDelta,
  getValidSavedLocations,
  initStarredLocations,
  toggleStarLocation,
} from "./starred-locations"

// Has to run before the section is asked for, since it adds the decorator that draws it.
starredProvider.register!(ioc as unknown as App)
account.bind({ changeSettings: changed => void updateState({ settings: { ...getAppState().settings, ...changed } }) })

/**
 * Has the form that toSavedView writes, empty search included, so deltas can be compared with it
 * directly.
 */
const view = (projectid: string | null, searchQuery = "") => ({
  zoomedProject: { projectid, auxiliaryRootProjectId: "None" },
  searchQuery,
})
const json = (...views: unknown[]) => JSON.stringify(views)
const names = (list: Location[]) => list.map(each => each.getNameText() + (each.searchQuery ?? ""))
/**
 * Four of the five can be shown: gone is no item of the outline.
 */
const saved = json(view("c"), view("gone"), view("a", "?z"), view("b"), view("c", "?y"))

beforeEach(() => {
  // The outline comes before initStarredLocations, which asks the main tree whether it is shared.
  outline("a b c")
  initializeAppState({ settings: { saved_views_json: saved } })
  initStarredLocations()
})

// The third row mixes in entries of the wrong shape, down to a number as projectid, and just b is
// kept. In the last, the null projectid gives the root, named Home.
test.each([
  ["no JSON", []],
  ['{"a": 1}', []],
  [json(null, 3, {}, { zoomedProject: null }, { zoomedProject: { projectid: 7 } }, view("b")), ["b"]],
  [json(view(null), { zoomedProject: { projectid: "a" } }), ["a", "Home"]],
])("the setting %s names %j", (text, wanted) => {
  expect(names(getValidSavedLocations(text))).toEqual(wanted)
})

test("the last viewed page comes first", () => {
  // The searches have ids of their own and count as 0; their tie goes to the smaller id, so a
  // comes before c.
  updateState({ lastViewedTimestamps: { "None/c/": 1, "None/b/": 2 } })
  expect(names(getStarredLocations())).toEqual(["b", "c", "a?z", "c?y"])
})

test("the service isn't told to drop a star whose page can't be shown", () => {
  // b is starred, so it goes; a is starred only with the search ?z, so plain a is new. The new
  // setting no longer lists gone, yet the delta names it on neither side.
  toggleStarLocation(new Location("b"))
  toggleStarLocation(new Location("a"))
  const delta = getStarredLocationsDelta(saved, getAppState().settings.saved_views_json)
  expect(JSON.parse(delta)).toEqual({ added: [view("a")], removed: [view("b")] })
  // Empty sides are undefined, which JSON.stringify leaves out.
  expect(getStarredLocationsDelta(saved, saved)).toBe("{}")
})

test("a page that shows somebody's share has no stars and leaves the user's own alone", () => {
  outline("a b c", { rootProject: { id: "root" }, shareId: "S" })
  // Turns starring off for the share, so the toggle returns before it writes.
  initStarredLocations()
  toggleStarLocation(new Location("a"))
  expect(getStarredLocations()).toEqual([])
  expect(getAppState().settings.saved_views_json).toBe(saved)
})

test("the section lists searches before pages, and goes with its last star", () => {
  // Would count a click on the star that went on to the row.
  let rowClicks = 0
  const frame: LeftBarSectionProps = {
    Section: ({ name, children }) => <section aria-label={String(name)}>{children}</section>,
    FilesList: ({ locations, RightHoverContent }) =>
      [...locations].map(location => (
        <p key={location.uniqueId} onClick={() => rowClicks++}>
          {names([location])}
          {RightHoverContent && <RightHoverContent location={location} depth={0} />}
        </p>
      )),
  }
  const section = () => (
    <AppStateProvider state={getAppState()}>{uiDecorators("starred:left-bar-section", null, frame)}</AppStateProvider>
  )
  const { container, show } = render(section())
  const rows = () => [...container.querySelectorAll("p")].map(row => row.textContent)
  expect(rows()).toEqual(["c?y", "a?z", "b", "c"])
  expect(container.querySelectorAll('[aria-label="Add an item"]')).toHaveLength(2)

  // The rows are read once, so the loop runs four times although the list shrinks. Each show draws
  // the new state, where the first button belongs to the next star.
  for (const _ of rows()) {
    container.querySelector<HTMLElement>('[aria-label="Remove star"]')!.click()
    show(section())
  }
  expect(container.innerHTML).toBe("")
  expect(rowClicks).toBe(0)
})
