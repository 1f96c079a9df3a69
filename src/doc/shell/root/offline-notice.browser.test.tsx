/*
 * Draws the notice from a hand-made state and compares its whole text in two cases: the service
 * has given a reason for refusing, or there is only the time of the last save.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { AppStateProvider } from "../../../org/state/react-bindings"
import { initializeAppState } from "../../../org/state/store"
import { outline } from "../../../testing/outline"
import { render } from "../../../testing/render"
import { OfflineNotice } from "./offline-notice"

test("says why the service refuses, when it does", () => {
  const state = { ...initializeAppState({}), isOffline: true, refusal: "Please reload the page." }
  const { container } = render(
    <AppStateProvider state={state}>
      <OfflineNotice />
    </AppStateProvider>,
  )
  expect(container.textContent).toBe("Your changes aren't saved. Please reload the page.")
})

test("says how long ago the last save was, as long as it shows", async () => {
  // Only the clock and the interval are faked, so the timers that other code may wait for keep
  // running.
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] })
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(outline("a"), "getLastPushPollCompleteTimestamp").mockReturnValue(Date.now())
  const state = { ...initializeAppState({}), isOffline: true }
  const { container } = render(
    <AppStateProvider state={state}>
      <OfflineNotice />
    </AppStateProvider>,
  )
  expect(container.textContent).toBe("Offline. Last saved: just now")
  // Three minutes are 18 ticks of the notice's 10-second interval, and each of them asks for a new
  // drawing.
  vi.advanceTimersByTime(3 * 60_000)
  await vi.waitFor(() => expect(container.textContent).toBe("Offline. Last saved: 3 minutes ago"))
})
