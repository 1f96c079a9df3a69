/*
 * Checks whose stored data a page start may go on with. A login is played by initializeAppState
 * with a user, followed by initUserstorage, and the tests then look at what can be read under the
 * "userstorage." keys. The later tests cover the first-load flags and how settings of the service,
 * of this machine and of another tab are weighed. Each test gets an empty disk in memory.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { ioc } from "../../metal/registries"
import { getAppState, initializeAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { MemoryStore } from "../../org/storage/memory-store"
import { initPersistentStores, localStorageStore } from "../../org/storage/persistent-stores"
import { OperationQueue } from "../operations/operation-queues"
import { keepUpload, keptUploads, type UploadRecord } from "./kept-uploads"
import {
  handleUserstorageKeyChange,
  initUserstorage,
  readUserstorage,
  saveSettingsToUserstorage,
  storeServerSettings,
} from "./userstorage"

const user = { email: "", firstName: "", lastName: "", hasPassword: true }

beforeEach(async () => {
  const disk = new MemoryStore()
  await initPersistentStores(async () => ({ initializationData: disk, localStorage: disk, otherData: disk }))
  await localStore.init()
  // One setting for each side: the service decides email, this machine theme. A name that is not
  // in this table, such as "odd", is not stored.
  ioc.resolver("settings:options", () => ({
    all: () => ({
      theme: { isFlag: false, saveToServer: true, serverTakesPrecedence: false },
      email: { isFlag: false, saveToServer: true, serverTakesPrecedence: true },
    }),
    add: () => {},
  }))
})

test.each([
  { name: "keeps the same user's storage", id: 1, left: true },
  { name: "wipes another user's storage", id: 2, left: false },
  { name: "keeps it when nobody was recognised", id: -1, left: true },
])("$name", ({ id, left }) => {
  initializeAppState({ user: { id: 1, ...user } })
  initUserstorage()
  localStore.write("userstorage.savedLocation", "x")
  // Has no "userstorage." prefix, so it belongs to the browser rather than the user and stays in
  // all three cases.
  localStore.write("stateStorage::leftBarWidth", "1")

  initializeAppState({ user: { id, ...user } })
  initUserstorage()
  expect(readUserstorage("savedLocation") !== null).toBe(left)
  expect(localStore.read("stateStorage::leftBarWidth")).toBe("1")
})

// In the second case the stored user id is removed before each login, which leaves the number
// passed to initUserstorage to tell whose data this is.
test.each([
  { name: "wait while somebody else is logged in", lost: [] },
  { name: "do so even if the mark of whose they are is lost", lost: ["userstorage.user_id"] },
])("edits that were never sent $name", ({ lost }) => {
  const logIn = (id: number, snapshotUser: number) => {
    localStore.bulkRemove(lost)
    initializeAppState({ user: { id, ...user } })
    initUserstorage(snapshotUser)
    expect(readUserstorage("user_id")).toBe(String(id))
    return new OperationQueue("tree.main", "pending")
  }
  const edit = { type: "edit" as const, data: { projectid: "a", name: "words" }, client_timestamp: 1 }
  logIn(1, 1).append(edit)
  expect(logIn(1, 1).getList()).toEqual([edit])
  // User 2 starts with an empty queue, although the edit of user 1 is still on the disk.
  expect(logIn(2, 1).getList()).toEqual([])
  expect(logIn(1, 2).getList()).toEqual([edit])
  // Once the edits are back in place, no set-aside copy may remain.
  expect(localStore.keys().filter(key => key.startsWith("absent"))).toEqual([])
})

test("who has got the number of a lost account doesn't get its edits, and its user finds them again", () => {
  const logIn = (year: number) => {
    // Both logins use id 1 and differ only in the join date, so the id alone can't tell the
    // accounts apart.
    initializeAppState({ user: { id: 1, ...user, dateJoined: `${year}-01-01T00:00:00.000Z` } })
    initUserstorage()
    return new OperationQueue("tree.main", "pending")
  }
  const edit = { type: "edit" as const, data: { projectid: "a", name: "words" }, client_timestamp: 1 }
  logIn(2025).append(edit)
  expect(logIn(2026).getList()).toEqual([])
  expect(logIn(2025).getList()).toEqual([edit])
})

test("a file that was never sent waits while somebody else is logged in, who doesn't get it", () => {
  // keepUpload stores nothing and keptUploads returns an empty list unless this is set.
  vi.stubGlobal("FULL_OFFLINE_ENABLED", true)
  onTestFinished(() => void vi.unstubAllGlobals())
  const logIn = (id: number) => {
    initializeAppState({ user: { id, ...user } })
    initUserstorage()
  }
  // The id is enough here: it makes the storage key, and the record itself is only written as JSON
  // and read back.
  const upload = { id: "u", fileName: "a.pdf" } as UploadRecord
  logIn(1)
  keepUpload(upload)
  logIn(2)
  expect(keptUploads()).toEqual([])
  logIn(1)
  expect(keptUploads()).toEqual([upload])
})

test("the first start of a build keeps the first-load flags, later ones drop them", () => {
  const flags = { isNewUser: true }
  // The test keeps hold of the same object, so it sees when a start changes the flag in it.
  vi.stubGlobal("FIRST_LOAD_FLAGS", flags)
  initializeAppState({ user: { id: 1, ...user } })
  initUserstorage()
  expect(flags.isNewUser).toBe(true)
  initUserstorage()
  expect(flags.isNewUser).toBe(false)
})

test("the service decides its own settings, this machine all others; unknown ones are not kept", () => {
  initializeAppState({ user: { id: 1, ...user }, settings: { theme: "default", email: "old" } })
  initUserstorage()
  saveSettingsToUserstorage({ theme: "dark", email: "mine", odd: 1 })
  // Theme is filtered out because the service has no precedence there. "odd" passes that filter as
  // an unknown name and is dropped when the settings are saved, so only email changes.
  storeServerSettings({ theme: "light", email: "theirs", odd: 2 })
  expect(getAppState().settings).toMatchObject({ theme: "dark", email: "theirs" })
  expect(JSON.parse(readUserstorage("settings")!)).toEqual({ theme: "dark", email: "theirs" })
})

test("a tab leaves the storage to whoever has logged in in another one, and keeps its settings to itself", async () => {
  vi.stubGlobal("FULL_OFFLINE_ENABLED", true)
  onTestFinished(() => void vi.unstubAllGlobals())
  // The set-up ran init before the flag was switched on, so it is run again.
  await localStore.init()
  initializeAppState({ user: { id: 1, ...user }, settings: { email: "old" } })
  initUserstorage()
  // Plays the other tab: user 2 has logged in there and stored settings of their own.
  localStore.write("userstorage.user_id", "2")
  localStore.write("userstorage.settings", "theirs")
  await localStore.settled()
  await handleUserstorageKeyChange("user_id")
  // This tab still belongs to user 1: the new value may reach its state, but not the settings that
  // user 2 now has in storage.
  storeServerSettings({ email: "mine" })
  await localStore.settled()
  expect(getAppState().settings).toMatchObject({ email: "mine" })
  // Asks the underlying store rather than localStore, to see what is really on the disk.
  expect(await localStorageStore.getItem("userstorage.settings")).toBe("theirs")
})
