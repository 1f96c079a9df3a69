/*
 * Runs init() with stores in memory and a fake fetch, and checks which way it takes to the user's
 * data. In the first table of cases, requests, log-in screens and reloads are noted in steps as
 * they happen, while service decides what the requests get and changes once the log-in is done.
 * The handover of the data is mocked, so a test ends where the outline would be built.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { platformFlags } from "../../org/platform/flags"
import { pageGlobals } from "../../org/platform/page-globals"
import { shell } from "../../org/ports/shell"
import type { StoreName } from "../../org/storage/database-store"
import { MemoryStore } from "../../org/storage/memory-store"
import * as stores from "../../org/storage/persistent-stores"
import { fakeLocalStorage } from "../../testing/fake-local-storage"
import { handleInitException } from "./handle-init-exception"
import { init } from "./init"
import { receiveInitializationData } from "./receive-initialization-data"

vi.mock("./handle-init-exception", () => ({ handleInitException: vi.fn() }))
vi.mock("./receive-initialization-data", () => ({ receiveInitializationData: vi.fn(async () => {}) }))

const data = { projectTreeData: { mainProjectTreeInfo: {}, auxiliaryProjectTreeInfos: [] } }
let disk: Record<StoreName, MemoryStore>
let service: "up" | "down" | "logged out"
let steps: string[]

beforeEach(() => {
  vi.spyOn(console, "debug").mockImplementation(() => {})
  vi.mocked(receiveInitializationData).mockClear()
  vi.mocked(handleInitException).mockClear()
  disk = { initializationData: new MemoryStore(), localStorage: new MemoryStore(), otherData: new MemoryStore() }
  // Taken before the spy replaces it: read inside the mock, it would be the mock itself, calling
  // itself without end.
  const { initPersistentStores } = stores
  vi.spyOn(stores, "initPersistentStores").mockImplementation(() => initPersistentStores(async () => disk))
  steps = []
  vi.stubGlobal("fetch", async (address: string) => {
    const path = address.split("?")[0]!
    steps.push(path)
    if (service === "down") throw new TypeError("Failed to fetch")
    // init() takes a 401 for logged out. The 404 makes fetchUserData() give null, which after a
    // log-in means that no cookie was kept.
    if (service === "logged out") return new Response("{}", { status: path === "/get_user_data/" ? 404 : 401 })
    return new Response(JSON.stringify(path === "/get_user_data/" ? {} : data))
  })
  shell.bind({
    async showSignupLoginScreen() {
      steps.push("log-in screen")
      service = "up"
    },
  })
})
// The packagedApp flag and service aren't put back here, so each test sets both before it calls
// init().
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const asks = ["/get_user_data/", "/get_initialization_data"]
const isLoggedIn = ["/get_user_data/"]
const desktop = { packagedApp: true }
const browser = { packagedApp: false }

// A browser without a session gets a 401, shows the log-in, asks for the user once, reloads and
// asks for both again. The packaged app fetches its data right after the log-in, so its steps hold
// neither that single request nor a reload.
test.each([
  { name: "a browser", shell: browser, at: "up", steps: asks },
  {
    name: "a browser without a session",
    shell: browser,
    at: "logged out",
    steps: [...asks, "log-in screen", ...isLoggedIn, "reload", ...asks],
  },
  { name: "a new desktop app", shell: desktop, at: "logged out", steps: [...asks, "log-in screen", ...asks] },
  { name: "a desktop app on another port", shell: desktop, at: "up", steps: asks },
  {
    name: "a desktop app that logged out offline",
    shell: desktop,
    loggedIn: false,
    at: "up",
    steps: ["log-in screen", ...asks],
  },
  { name: "a desktop app that has logged in", shell: desktop, loggedIn: true, at: "up", steps: asks },
  {
    name: "a desktop app whose session has ended",
    shell: desktop,
    loggedIn: true,
    at: "logged out",
    steps: [...asks, "log-in screen", ...asks],
  },
  { name: "any page with a snapshot", shell: desktop, stored: true, at: "down", steps: [] },
  { name: "a second tab", shell: browser, offline: false, at: "up", steps: asks },
  {
    name: "a second tab without a session",
    shell: browser,
    offline: false,
    at: "logged out",
    steps: [...asks, "log-in screen", ...isLoggedIn, "reload", ...asks],
  },
] as const)("$name finds its data", async ({ shell, at, steps: expected, ...more }) => {
  // What a row leaves out falls back to these values, as more is spread last. With loggedIn
  // undefined nothing is stored, and only a stored false keeps a packaged app from asking the
  // service.
  const { offline, loggedIn, stored } = { offline: true, loggedIn: undefined, stored: false, ...more }
  const reload = () => {
    steps.push("reload")
    void init()
  }
  vi.stubGlobal("location", { origin: "", search: "", reload })
  vi.stubGlobal("localStorage", globalThis.localStorage ?? fakeLocalStorage())
  vi.stubGlobal("FULL_OFFLINE_ENABLED", offline)
  platformFlags.packagedApp = shell.packagedApp
  service = at
  if (loggedIn !== undefined) disk.otherData.values.set("logged_in", loggedIn)
  if (stored) disk.initializationData.values.set("initializationData", data)

  await init()
  // init() doesn't wait for the log-in, so it may return before the reload has started the second
  // run, which hands over the data.
  await vi.waitFor(() => expect(receiveInitializationData).toHaveBeenCalledTimes(1))
  expect(steps).toEqual(expected)
  expect(handleInitException).not.toHaveBeenCalled()
})

test.each([
  { name: "a browser", offline: true },
  { name: "a second tab", offline: false },
])("$name without network or snapshot fails, for its caller to handle", async ({ offline }) => {
  platformFlags.packagedApp = false
  vi.stubGlobal("location", { origin: "", search: "" })
  vi.stubGlobal("localStorage", fakeLocalStorage())
  vi.stubGlobal("FULL_OFFLINE_ENABLED", offline)
  service = "down"
  // A failed connection is no 401, so the error passes through init() instead of leading to the
  // log-in.
  await expect(init()).rejects.toThrow("Failed to fetch")
  expect(pageGlobals.FULL_OFFLINE_ENABLED).toBe(offline)
})

test.each([
  { at: "logged out", tells: "a browser that keeps no cookies", times: 1 },
  { at: "down", tells: "nothing without a network", times: 0 },
] as const)("a log-in tells of $tells, then the page loads again", async ({ at, times }) => {
  platformFlags.packagedApp = false
  const reload = vi.fn()
  const alert = vi.fn()
  vi.stubGlobal("location", { origin: "", search: "", reload })
  vi.stubGlobal("localStorage", fakeLocalStorage())
  vi.stubGlobal("alert", alert)
  service = "logged out"
  // This is what the request after the log-in meets: "logged out" gives null and so the alert,
  // while "down" rejects, which is caught and doesn't count as null.
  shell.bind({ showSignupLoginScreen: async () => void (service = at) })
  await init()
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
  expect(alert).toHaveBeenCalledTimes(times)
})
