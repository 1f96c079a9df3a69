import { expect, test } from "vitest"
import { takeStorageLock } from "./window-lock"

test("a page waits for one that is going away, but not for one that stays", async () => {
  const leaving = navigator.locks.request("plorin", () => new Promise(resolve => setTimeout(resolve, 800)))
  const [first, second] = [takeStorageLock(), takeStorageLock()]
  await leaving
  expect(await Promise.all([first, second])).toEqual([true, false])

  const asked = performance.now()
  expect(await takeStorageLock()).toBe(false)
  // Sooner than it gives up on a page that doesn't answer.
  expect(performance.now() - asked).toBeLessThan(4_500)
})
