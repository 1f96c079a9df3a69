/*
 * Plays several browser pages by loading the clipboard module afresh for each, over one shared
 * fake storage, to check which copied ids reach another page.
 */
import { expect, test, vi } from "vitest"
import { fakeLocalStorage } from "../../../testing/fake-local-storage"

/** A page that has just started, opened by this user. */
async function openPage(id: number) {
  // Otherwise the imports below would return the same modules, and ids copied on one page would
  // show up on the next.
  vi.resetModules()
  const { initializeAppState } = await import("../../../org/state/store")
  initializeAppState({ user: { id, email: "", firstName: "", lastName: "", hasPassword: false } })
  return import("./clipboard-flags")
}

test("the user's other pages know what was copied; another user's don't, nor any when the browser keeps nothing", async () => {
  vi.stubGlobal("localStorage", fakeLocalStorage())
  const page = await openPage(1)
  page.rememberCopied(["a"])
  expect([...(await openPage(1)).copiedIds()]).toEqual(["a"])
  expect([...(await openPage(2)).copiedIds()]).toEqual([])

  vi.stubGlobal("localStorage", undefined)
  // The write throws and is caught, so "b" is kept only in this page's own set, beside "a".
  page.rememberCopied(["b"])
  expect([...page.copiedIds()]).toEqual(["a", "b"])
  expect([...(await openPage(1)).copiedIds()]).toEqual([])
})
