/*
 * Drives the settings from change to reply against a fake `fetch` whose answers each test gives by
 * hand, which lets it decide what arrives first. A request waits in `requests` until `answer`
 * takes it out. The disk is new for each test, and a further `start()` within a test stands for a
 * restart on the same disk. The queue's counters and the added options live in their modules, so
 * they carry over from one test to the next.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { ioc } from "../../metal/registries"
import { getAppState, initializeAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { MemoryStore } from "../../org/storage/memory-store"
import { initPersistentStores } from "../../org/storage/persistent-stores"
import { initUserstorage } from "../storage/userstorage"
import { changeSettings } from "./change-settings"
import { initSettings } from "./provider"
import { SettingsOptions } from "./settings-options"
import { fetchSettings, sendUnsentSettings } from "./settings-requests"

/** Requests that wait for their answer, the oldest first. */
let requests: { text: string; answer(reply: object | number | "offline"): void }[]

beforeEach(async () => {
  requests = []
  vi.stubGlobal("fetch", (url: string, { body }: RequestInit) => {
    return new Promise((resolve, reject) => {
      const answer = (reply: object | number | "offline") => {
        if (reply === "offline") reject(new TypeError("Failed to fetch"))
        else resolve(typeof reply === "number" ? new Response("{}", { status: reply }) : Response.json(reply))
      }
      requests.push({ text: `${url} ${body ?? ""}`.trim(), answer })
    })
  })
  // The provider's `register` doesn't run here, so its resolver is repeated.
  ioc.resolver("settings:options", () => new SettingsOptions())
  const disk = new MemoryStore()
  await initPersistentStores(async () => ({ initializationData: disk, localStorage: disk, otherData: disk }))
  await localStore.init()
  start()
})
afterEach(() => void vi.unstubAllGlobals())

function start(settings = {}) {
  const user = { id: 7, email: "a@b.c", firstName: "", lastName: "", hasPassword: true }
  initializeAppState({ user, settings, projectTreeData: { clientId: "me" } })
  initUserstorage()
}

/** Answers the next request, which must be the only one under way, and returns it. */
async function answer(reply: object | number | "offline"): Promise<string> {
  // Two requests side by side would let this wait time out, so each call also checks that requests
  // go one at a time.
  await vi.waitFor(() => expect(requests).toHaveLength(1), { interval: 1 })
  const request = requests.shift()!
  request.answer(reply)
  return request.text
}

test("a device keeps the theme that it started with, and not the last choice of another", () => {
  // Holds back the `catchUp` that `initSettings` puts on a timer: this test answers no requests.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  start({ theme: "steel", same_color_for_links: false })
  initSettings()
  // `keepLooks` has stored "steel", since the service has no precedence for a theme. It skipped
  // the flag, so the flag takes the new value.
  start({ theme: "dark", same_color_for_links: true })
  expect(getAppState().settings).toMatchObject({ theme: "steel", same_color_for_links: true })
})

test("changes travel one after another, flags as yes or no, and local ones not at all", async () => {
  new SettingsOptions().add({
    saved_views_json: {
      isFlag: false,
      saveToServer: true,
      serverTakesPrecedence: true,
      encode: (before, after) => ["delta", `${before}-${after}`],
    },
  })
  changeSettings({ font_size: 17, email: "x@y.z" })
  changeSettings({ theme: "dark", ignore_youtube: false, font_size: 18 })
  changeSettings({ saved_views_json: "a" })
  changeSettings({ saved_views_json: "b" })
  // The unknown name fails the whole call: the theme is still "dark" at the end.
  expect(() => changeSettings({ theme: "wood", odd: 1 } as object)).toThrow("No such setting: odd")

  expect(await answer({})).toBe("/change_settings theme=dark&ignore_youtube=no&clientId=me")
  await answer({})
  expect(await answer({})).toBe("/change_settings delta=a-b&clientId=me")
  expect(getAppState().settings).toMatchObject({ theme: "dark", font_size: 18 })
})

// None of these failures is a 400, 404 or 413, so `post` throws and the change stays in the stored
// queue.
test.each(["offline", 500, 401] as const)("a change that failed (%s) outlives a start and a fetch", async failure => {
  changeSettings({ same_color_for_links: true })
  await answer(failure)
  start()
  void fetchSettings()
  await answer({ same_color_for_links: false, backup_to_dropbox: true, theme: "wood" })

  // The reply itself sets the queue going, long before the retry after 30 seconds. It also left a
  // fetch due, which follows once the queue is empty.
  expect(await answer({})).toBe("/change_settings same_color_for_links=yes&clientId=me")
  expect(getAppState().settings).toEqual({ features: {}, same_color_for_links: true, backup_to_dropbox: true })
  expect(await answer({})).toBe("/get_settings")
})

test("a reply that a change has overtaken doesn't undo it", async () => {
  const fetched = fetchSettings()
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  const slow = requests.shift()!
  changeSettings({ same_color_for_links: true })
  await answer({})
  changeSettings({ theme: "dark" })
  await answer({})
  // The queue is empty by now, so only the counts protect the flag. Asked at count n, the flag
  // settled at n + 1 and the theme at n + 2; as n + 1 is above n, the reply's value is dropped and
  // fetched again.
  slow.answer({ same_color_for_links: false })
  await fetched
  expect(getAppState().settings.same_color_for_links).toBe(true)
  expect(await answer({})).toBe("/get_settings")
})

test("a change that the service will never take holds up no other, and gives way to its value", async () => {
  changeSettings({ same_color_for_links: true })
  changeSettings({ theme: "dark" })
  await answer(400)
  expect(await answer({})).toContain("theme=dark")
  await answer({ same_color_for_links: false })
  await vi.waitFor(() => expect(getAppState().settings.same_color_for_links).toBe(false))
  // Nothing is queued and no fetch is due any more, so this call must send nothing.
  await sendUnsentSettings()
  expect(requests).toEqual([])
})
