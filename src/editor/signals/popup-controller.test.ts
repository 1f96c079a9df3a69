/*
 * Checks the popup rules against the application state, with two bare popups that differ in their
 * state key. The state is made anew for each test, but the two controllers are kept from test to
 * test. Fake timers let the delayed close be stepped through.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { getAppState, initializeAppState, resetAppState } from "../../org/state/store"
import { Point } from "../core/geometry"
import { PopupController } from "./popup-controller"

class LinkEditor extends PopupController {
  static override stateKey = "LINK"
}

class Teaser extends PopupController {
  static override stateKey = "TEASER"
}

const target = { valid: () => true, position: new Point(1, 2) }
const opened = () => getAppState().popup?.key

beforeEach(() => {
  vi.useFakeTimers()
  initializeAppState({})
})

afterEach(() => {
  vi.useRealTimers()
  resetAppState()
})

test("one popup is open at most, and only by force takes another's place", () => {
  const debug = vi.spyOn(console, "debug").mockImplementation(() => {})
  const [link, teaser] = [LinkEditor.instance(), Teaser.instance()]
  expect(LinkEditor.instance()).toBe(link)
  expect(() => link.target).toThrow("You can't access target when popup is closed")

  expect(link.open({ for: target })).toBe(true)
  expect(teaser.openGently({ for: target })).toBe(false)
  expect(debug).not.toHaveBeenCalled()
  expect(teaser.open({ for: target })).toBe(false)
  expect(debug).toHaveBeenCalledOnce()
  // The elements are evaluated in order, so this reads the state before and after a `shutDown()`
  // of the popup that isn't open.
  expect([opened(), teaser.shutDown(), opened()]).toEqual(["LINK", false, "LINK"])

  teaser.openForcefully({ for: target })
  expect([opened(), link.visible(), teaser.visible()]).toEqual(["TEASER", false, true])
  expect([teaser.shutDown(), PopupController.closed()]).toEqual([true, true])
})

test("a popup that the mouse has reached in time stays open", () => {
  const teaser = Teaser.instance()
  teaser.open({ for: target })
  teaser.requestClose(150)
  vi.advanceTimersByTime(100)
  // Armed after 100 of the 150 ms: the timer still fires, but finds the lock on.
  teaser.lock.arm()
  vi.advanceTimersByTime(100)
  expect(opened()).toBe("TEASER")

  teaser.lock.disarm()
  teaser.requestClose(150)
  // Opening clears the pending timer, which would otherwise close the popup within the next 200
  // ms.
  teaser.openForcefully({ for: target })
  vi.advanceTimersByTime(200)
  expect(opened()).toBe("TEASER")

  teaser.requestClose()
  // Even without a delay the close waits for a timer, so the timers must run first.
  vi.advanceTimersByTime(0)
  expect(opened()).toBeUndefined()
})
