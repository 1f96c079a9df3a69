/*
 * Each call of `takeStorageLock` counts here as a page of its own, first with `navigator.locks`
 * hidden, so that the database serves as lock, then with the browser's locks. A hold outlives its
 * test, so the first two tests free the lock at their end; the last leaves it held.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { isStorageLocked, releaseStorageLock, takeStorageLock } from "./window-lock"

test("without HTTPS one of several pages gets the lock, and the next one as soon as that has ended", async () => {
  const locks = vi.spyOn(Navigator.prototype, "locks", "get").mockReturnValue(undefined as never)
  onTestFinished(() => locks.mockRestore())
  const restored = await Promise.all([takeStorageLock(), takeStorageLock(), takeStorageLock()])
  expect(restored.filter(hasLock => hasLock)).toEqual([true])
  expect(await isStorageLocked()).toBe(true)
  releaseStorageLock()
  // The database closes only some steps after the release.
  await expect.poll(isStorageLocked).toBe(false)
  expect(await takeStorageLock()).toBe(true)
  releaseStorageLock()
})

test("a page that is too busy to hear at once that it has the lock keeps it", async () => {
  // The time-out's check runs in a microtask, while the request is still under way.
  vi.spyOn(globalThis, "setTimeout").mockImplementationOnce(giveUp => queueMicrotask(giveUp) as never)
  expect(await takeStorageLock()).toBe(true)
  dispatchEvent(new Event("pagehide"))
  // Stealing ends the hold taken above, and the empty callback ends the new one.
  await navigator.locks.request("plorin", { steal: true }, () => {})
})

test("a page waits for one that is going away, but not for one that stays", async () => {
  const leaving = navigator.locks.request("plorin", () => new Promise(resolve => setTimeout(resolve, 800)))
  const [first, second] = [takeStorageLock(), takeStorageLock()]
  await leaving
  expect(await Promise.all([first, second])).toEqual([true, false])

  // The page that stays says that it holds the lock, so the next one doesn't wait for its time-out.
  const timer = vi.spyOn(globalThis, "setTimeout").mockReturnValue(0 as never)
  onTestFinished(() => timer.mockRestore())
  expect(await takeStorageLock()).toBe(false)
})
