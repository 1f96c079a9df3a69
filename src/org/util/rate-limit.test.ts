/*
 * Checks both wrappers against a fake clock that is set to 0 before each test, so the recorded
 * times are exact.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { debounce, rateLimit } from "./rate-limit"

let calls: [time: number, value: string][]
const action = (value: string) => void calls.push([Date.now(), value])

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  calls = []
})
afterEach(() => void vi.useRealTimers())

test("at most one call per interval, the first at once and always the last", () => {
  const limited = rateLimit(action, 200)
  // The calls come at 0, 90, 180, 270 and 360 ms, so "c" replaces "b" and "e" replaces "d" before
  // the interval ends.
  for (const value of ["a", "b", "c", "d", "e"]) {
    limited(value)
    vi.advanceTimersByTime(90)
  }
  vi.advanceTimersByTime(1000)
  limited("f")
  limited("g")
  limited.cancel()
  vi.advanceTimersByTime(1000)
  expect(calls).toEqual([
    [0, "a"],
    [200, "c"],
    [400, "e"],
    [1450, "f"],
  ])
})

test("debounced calls wait for a pause, or for nobody", () => {
  const debounced = debounce(action, 100)
  debounced("a")
  vi.advanceTimersByTime(99)
  // Moves the due time from 100 to 199.
  debounced("b")
  vi.advanceTimersByTime(100)
  debounced("c")
  debounced.flush()
  debounced("d")
  debounced.cancel()
  vi.advanceTimersByTime(1000)
  expect(calls).toEqual([
    [199, "b"],
    [199, "c"],
  ])
})
