/*
 * Takes the store from the time before its state exists through changes, batches and watchers.
 * Each test begins with the state forgotten and a map in place of storage, so it can plant kept
 * fields before `initializeAppState` reads them, or look at what a change has written.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { container } from "../../metal/registries"
import { platformFlags } from "../platform/flags"
import { type AppState, LeftBarMode } from "./app-state"
import {
  batchStateUpdates,
  getAppState,
  initializeAppState,
  resetAppState,
  shouldRenderAppState,
  subscribeToAppState,
  updateState,
  updateStateAsync,
  watchAppState,
} from "./store"

let stored: Map<string, string>

beforeEach(() => {
  // The store keeps its state and subscribers in module variables, so without this a listener of
  // one test would hear the changes of the next.
  resetAppState()
  vi.spyOn(console, "debug").mockImplementation(() => {})
  stored = new Map()
  container.reset()
  container.resolver(
    "storage",
    () =>
      ({
        read: (key: string) => stored.get(key) ?? null,
        write: (key: string, value: string) => void stored.set(key, value),
      }) as any,
  )
})

test("before the start has made the state, reading fails and changing does nothing", async () => {
  const listener = vi.fn()
  subscribeToAppState(listener)
  expect(() => getAppState()).toThrow("Attempted to read from state before initialization")
  expect([updateState({ print: true }), await updateStateAsync({ print: true })]).toEqual([undefined, undefined])
  expect(listener).not.toHaveBeenCalled()
})

test("a change makes a new record, and only the layout is kept", () => {
  const before = initializeAppState({})
  updateState({ searchQuery: "milk" })
  expect([before.searchQuery, getAppState().searchQuery, stored.size]).toEqual(["", "milk", 0])
  // The width is the same as before and is written all the same: a kept field is stored whenever a
  // change names it, without comparing values.
  updateState({ leftBarWidth: before.leftBarWidth })
  expect([...stored]).toEqual([["stateStorage::leftBarWidth", "296"]])
})

test.each([
  { width: 800, mobileLayout: false, mode: LeftBarMode.AlwaysOpen },
  { width: 799, mobileLayout: false, mode: LeftBarMode.DrawerClosed },
  { width: 1200, mobileLayout: true, mode: LeftBarMode.DrawerClosed },
])("the left bar comes back as $mode at $width px, touch layout: $mobileLayout", ({ width, mobileLayout, mode }) => {
  vi.stubGlobal("innerWidth", width)
  platformFlags.mobileLayout = mobileLayout
  stored.set("stateStorage::leftBarMode", '"alwaysOpen"')
  // Text that can't be parsed is reported and skipped, so the width stays at its default of 296
  // while the other kept field is still read.
  stored.set("stateStorage::leftBarWidth", "not json")
  expect(initializeAppState({})).toMatchObject({ leftBarMode: mode, leftBarWidth: 296 })
  platformFlags.mobileLayout = false
  vi.unstubAllGlobals()
})

test.each([
  { data: { globals: [["USER_ID", "12"]] as any, settings: { email: "a@b.cd" } }, id: 12 },
  { data: { globals: [["USER_ID", "none"]] as any }, id: -1 },
  { data: { user: { id: 7 } as any, projectTreeData: { clientId: "c" } }, id: 7 },
])("user $id is recognised", ({ data, id }) => {
  // "none" parses to NaN, which falls back to -1. When the data brings a `user`, the globals
  // aren't looked at.
  expect(initializeAppState(data).user.id).toBe(id)
})

test("batches defer drawing, tell the subscribers once more and survive a failing action", async () => {
  initializeAppState({})
  const calls: [print: boolean, deferred: boolean, draws: boolean][] = []
  subscribeToAppState((state, deferred) => calls.push([state.print, deferred, shouldRenderAppState()]))
  vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(console, "debug").mockImplementation(() => {})
  // The inner batch ends while the outer one is still open, so it tells nobody. The thrown error
  // is caught inside the outer batch, whose end makes an empty change: that is the third call,
  // with `print` still false.
  await batchStateUpdates(async () => {
    updateState({ print: true })
    await batchStateUpdates(() => updateStateAsync({ print: false }))
    throw new Error("late")
  }, true)
  // The inner batch doesn't defer, so it ends the waiting for both.
  expect(calls).toEqual([
    [true, false, false],
    [false, true, true],
    [false, false, true],
  ])
  vi.restoreAllMocks()
})

test("a watcher hears of the first change and then only of other values", () => {
  initializeAppState({})
  const heard: unknown[] = []
  const stop = watchAppState(
    (state: AppState) => state.searchQuery,
    query => heard.push(query),
  )
  // The first "" is heard although the state began with it, since nothing was handed over before.
  // The second "" and the second "a" equal the last value heard and are dropped.
  for (const searchQuery of ["", "", "a", "a"]) updateState({ searchQuery })
  stop()
  updateState({ searchQuery: "b" })
  expect(heard).toEqual(["", "a"])
})
