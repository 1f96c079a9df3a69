/*
 * Checks in a real browser what stands on the page while content comes and goes. The drawn text
 * carries the flag that the component passes to its child function, so one string tells both which
 * content is drawn and in which look.
 */
import { expect, test } from "vitest"
import { pause, render } from "../../../testing/render"
import { ShowHideTransition } from "./show-hide-transition"

/**
 * The component asks for its frame before the test does, so its callback runs first. The timeout
 * then leaves React time to draw the new state.
 */
const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))

const transition = (visible: boolean, text = "hello") => (
  <ShowHideTransition visible={visible} exitDuration={80}>
    {shown => `${text} ${shown ? "shown" : "hidden"}`}
  </ShowHideTransition>
)

test("content comes in its hidden look, keeps its last words while it goes, then leaves", async () => {
  const { container, show } = render(transition(false))
  expect(container.textContent).toBe("")

  show(transition(true))
  expect(container.textContent).toBe("hello hidden")
  await frame()
  expect(container.textContent).toBe("hello shown")

  // The new text must not appear: what fades out is the content of the last visible render.
  show(transition(false, "nothing"))
  expect(container.textContent).toBe("hello hidden")
  await pause(120)
  expect(container.textContent).toBe("")
})

test("showing again while it goes keeps it on the page", async () => {
  const { container, show } = render(transition(true))
  await frame()
  show(transition(false))
  await pause(40)
  show(transition(true))
  // Longer than the 80 ms exit, so a timer left over from hiding would have emptied the page by
  // now.
  await pause(100)
  await expect.poll(() => container.textContent).toBe("hello shown")
})

test("hiding within the first frame never shows it", async () => {
  const { container, show } = render(transition(true))
  show(transition(false))
  await frame()
  expect(container.textContent).toBe("hello hidden")
  await pause(120)
  expect(container.textContent).toBe("")
})
