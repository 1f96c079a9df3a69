/*
 * Runs the movement helpers in a real browser and checks what a caller can observe: the running
 * count, leftover inline styles, the time-out warning and the copies placed in the body. The tests
 * share one document, so each builds its own element with `box` and the body is emptied
 * afterwards. Durations are short because the waits happen in real time.
 */
import { afterEach, expect, test, vi } from "vitest"
import { cloneForCrossfade, crossfade } from "./crossfade"
import { fadeOut, slideDown } from "./moves"
import { animationsAreInProgress, transition } from "./transition"

afterEach(() => document.body.replaceChildren())

function box(text = "text") {
  const element = document.createElement("div")
  element.textContent = text
  document.body.append(element)
  return element
}

test("an animation counts as running until it resolves and leaves no style behind", async () => {
  const element = box()
  const moving = slideDown(element, 30)
  // `slideDown` reaches `transition` without awaiting anything first, so the count has already
  // risen when the call returns.
  expect(animationsAreInProgress()).toBe(true)
  await moving
  expect(animationsAreInProgress()).toBe(false)
  expect([element.style.opacity, element.style.transform, element.style.transition]).toEqual(["", "", ""])
})

test("a transition that reports no end finishes by its time-out", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  const element = box()
  // An element that isn't displayed runs no transition, so only the timer of 10 + 100 ms can end
  // the wait.
  element.style.display = "none"
  await fadeOut(element, 10)
  expect(warn).toHaveBeenCalledWith("Transition timed out", element)
  expect(animationsAreInProgress()).toBe(false)
  warn.mockRestore()
})

test("a busy page lets a movement that began late come to its end", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  const element = box()
  const moving = fadeOut(element, 100)
  await new Promise(resolve => requestAnimationFrame(resolve))
  // Blocking for 250 ms outlasts the time-out of 100 + 100 ms, so the timer is overdue before the
  // fade has had a chance to run.
  const until = performance.now() + 250
  while (performance.now() < until);
  await moving
  expect(warn).not.toHaveBeenCalled()
  warn.mockRestore()
})

test("the end of a child's transition doesn't end the parent's", async () => {
  const element = box()
  const child = document.createElement("span")
  element.append(child)
  await transition(element, () => {
    element.style.transition = "opacity 60ms"
    element.style.opacity = "0.5"
    // The listeners are attached before this callback runs, so the bubbling event does reach the
    // parent, where its target rules it out.
    child.dispatchEvent(new TransitionEvent("transitionend", { bubbles: true }))
  })
  expect(getComputedStyle(element).opacity).toBe("0.5")
})

test("a crossfade shows both copies until it ends, and hidden elements have none", async () => {
  const element = box()
  const before = document.body.childElementCount
  const fading = crossfade(cloneForCrossfade(element), cloneForCrossfade(element, { fontSize: "30px" }), 20)
  // Both copies are appended before `crossfade` first awaits, so they can be counted at once.
  expect(document.body.childElementCount).toBe(before + 2)
  await fading
  // The copies are removed a frame after the promise resolves, hence the polling.
  await vi.waitFor(() => expect(document.body.childElementCount).toBe(before))
  element.style.display = "none"
  expect(cloneForCrossfade(element)).toBeUndefined()
})
