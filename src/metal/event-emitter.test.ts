/*
 * Checks that `EventEmitter` tells an event to a copy of its listeners, so that changes made
 * meanwhile count from the next event, and that unsubscribing in vain only logs.
 */
import { expect, test, vi } from "vitest"
import { EventEmitter } from "./event-emitter"

test("listeners that come and go while an event is told count from the next one", () => {
  const emitter = new EventEmitter()
  const told: string[] = []
  const late = () => told.push("late")
  const first = (payload: string) => {
    told.push(payload)
    emitter.unsubscribe("event", first)
    emitter.subscribe("event", late)
  }
  emitter.subscribe("event", first)
  emitter.subscribeOnce("event", payload => told.push(`once ${payload}`))
  emitter.publish("event", "a")
  expect(told).toEqual(["a", "once a"])
  emitter.publish("event", "b")
  // `late` alone is left: `first` removed itself during the first event, and the once-listener was
  // spent by it.
  expect(told).toEqual(["a", "once a", "late"])

  const logged = vi.spyOn(console, "debug").mockReturnValue()
  emitter.unsubscribe("event", first)
  emitter.unsubscribe("other", first)
  expect(logged.mock.calls).toEqual([
    ["event listener hasn't been found"],
    ["unsubscribe was called for event that hasn't been registered"],
  ])
  logged.mockRestore()
})
