/*
 * Checks what a failed start does to the stored data and to the screen. Each test calls
 * `handleInitException` with stores that live in memory, then looks at three things: the messages
 * sent to a fake host, what is left in the stores, and the text of the error panel. The tests
 * share the mock, the platform flags and the page, so the setup puts all of these back first.
 */
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { platformFlags } from "../../org/platform/flags"
import { initializeAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { MemoryStore } from "../../org/storage/memory-store"
import { initPersistentStores } from "../../org/storage/persistent-stores"
import { OperationQueue } from "../operations/operation-queues"
import { initUserstorage, writeUserstorage } from "../storage/userstorage"
import { startSucceeded } from "./automatic-reset"
import { handleInitException } from "./handle-init-exception"

let snapshot: MemoryStore
let other: MemoryStore
const send = vi.fn()

beforeEach(async () => {
  for (const method of ["log", "debug", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  document.body.innerHTML = '<div id="app"></div>'
  // One mock serves all tests, so its calls are forgotten here and each test counts from zero.
  send.mockClear()
  Object.assign(globalThis, { hostMessenger: { send, on: () => {} } })
  // Set again each time, because one test switches it off and might fail before it is back on.
  platformFlags.packagedApp = true
  platformFlags.desktopApp = true
  snapshot = new MemoryStore()
  snapshot.values.set("initializationData", "{}")
  // A new store also drops the mark of an earlier automatic reset, which would forbid the next
  // test its own.
  other = new MemoryStore()
  const local = new MemoryStore()
  await initPersistentStores(async () => ({ initializationData: snapshot, localStorage: local, otherData: other }))
  await localStore.init()
  initializeAppState({ user: { id: 1, email: "", firstName: "", lastName: "", hasPassword: true } })
  initUserstorage()
})
// The messenger was put on the global object by hand, so restoring the mocks doesn't remove it.
afterAll(() => {
  vi.restoreAllMocks()
  Reflect.deleteProperty(globalThis, "hostMessenger")
})

/**
 * Empty when there is no panel, so an empty string means that nothing was shown. The texts of
 * neighbouring elements run together, hence "starting.Try again" without a space below.
 */
const screenText = () => document.getElementById("startupError")?.textContent ?? ""
const edit = (name: string) => ({ type: "edit" as const, data: { projectid: "x", name }, client_timestamp: 1 })

test("the desktop app resets itself once; when that didn't help it says so", async () => {
  localStore.write("userstorage.savedLocation", "somewhere")
  await handleInitException(new Error("first"))
  expect(send.mock.calls).toEqual([["asynchronous-message", { type: "reload" }]])
  // The reset has emptied the stored outline and the local entries, and shows no panel.
  expect([snapshot.values.size, localStore.keys().length, screenText()]).toEqual([0, 0, ""])

  // The mark from the first failure is still in the other store, so this one may not reset and has
  // to show the panel.
  await handleInitException(new Error("x".repeat(300)))
  expect(send).toHaveBeenCalledTimes(1)
  await vi.waitFor(() => expect(screenText()).toContain("Plorin is having trouble starting.Try again"))
  // Of the 300 letters exactly 193 are left: the character before them must be a different one, so
  // a limit that moved by one fails here.
  expect(screenText()).toMatch(/[^x]x{193}$/)

  document.getElementById("startupError")!.remove()
  // Takes the mark away, so the next failure may reset again and the count goes from 1 to 2.
  startSucceeded()
  await handleInitException(new Error("much later"))
  expect(send).toHaveBeenCalledTimes(2)
})

test("the desktop app doesn't reset itself when the service can't tell whether it has the outline", async () => {
  // Stands in for the empty object of the setup, and must survive the failure.
  snapshot.values.set("initializationData", '{ "user": { "id": 1, "dateJoined": "2025" } }')
  await handleInitException(new Error("start"))
  expect([send.mock.calls.length, snapshot.values.has("initializationData")]).toEqual([0, true])
})

test("trying again keeps the stored outline, since the service may have lost its own", async () => {
  // Off during the failure, so that the panel appears instead of a reset; on again before the
  // click, so that the reload reaches the mock.
  platformFlags.packagedApp = false
  await handleInitException(new Error("start"))
  platformFlags.packagedApp = true
  await vi.waitFor(() => expect(screenText()).toContain("Try again"))
  document.querySelector("button")!.click()
  await vi.waitFor(() => expect(send).toHaveBeenCalled())
  expect(snapshot.values.get("initializationData")).toBe("{}")
})

test.each([
  { name: "pending", queue: "pending", damage: false },
  { name: "sent and unconfirmed", queue: "in-flight", damage: false },
  { name: "unreadable", queue: "pending", damage: true },
])("edits that are $name are shown and stay, though no tree is open", async ({ queue, damage }) => {
  const operations = new OperationQueue("tree.main", queue)
  // Places count from 0, so "milk 11" is the last of the twelve. It must be shown even when chunk
  // 0 can't be read.
  operations.appendList(Array.from({ length: 12 }, (_, place) => edit(`milk ${place}`)))
  if (damage) writeUserstorage(`tree.main.operation_queue.${queue}.chunk.0`, "*damaged")

  await handleInitException(new Error("start"))
  await vi.waitFor(() => expect(screenText()).toContain("may be unable to save your data."))
  expect(document.querySelector("textarea")!.value).toContain("milk 11")
  expect([send.mock.calls.length, snapshot.values.has("initializationData")]).toEqual([0, true])
  // A second failure must not add a second panel.
  await handleInitException(new Error("again"))
  expect(document.querySelectorAll("textarea")).toHaveLength(1)

  // Found by its label, since the panel may hold other buttons. Only this click may discard the
  // edits: the stores are untouched before it and empty after it.
  const reset = [...document.querySelectorAll("button")].find(button => button.textContent === "Reset the app")!
  reset.click()
  await vi.waitFor(() => expect(send).toHaveBeenCalled())
  expect([snapshot.values.size, localStore.keys().length]).toEqual([0, 0])
})
