/*
 * Holds the clock at 1000, so only the added 0.001 can make the second reading larger.
 */
import { expect, test, vi } from "vitest"
import { monotonicNow } from "./monotonic-now"

test("the time goes on between two calls, though the clock doesn't", () => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(1000)
  const first = monotonicNow()
  expect(monotonicNow()).toBeGreaterThan(first)
  clock.mockRestore()
})
