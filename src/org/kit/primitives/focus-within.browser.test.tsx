/*
 * Moves the focus between two fields inside the wrapper and one outside, and records the callbacks
 * in order.
 */
import { expect, test } from "vitest"
import { pause, render } from "../../../testing/render"
import { FocusWithin } from "./focus-within"

test("tells when the focus comes in and when it has gone, not when it moves about inside", async () => {
  const calls: string[] = []
  const { container } = render(
    <>
      <FocusWithin onFocusEnter={() => calls.push("enter")} onFocusLeave={() => calls.push("leave")}>
        <input />
        <input />
      </FocusWithin>
      <input />
    </>,
  )
  const [first, second, outside] = [...container.querySelectorAll("input")]

  first!.focus()
  second!.focus()
  await pause(5)
  expect(calls).toEqual(["enter"])

  // Both moves fall in one turn: the return finds the leave timer still pending, so neither a
  // leave nor a second enter is told.
  outside!.focus()
  first!.focus()
  await pause(5)
  expect(calls).toEqual(["enter"])

  outside!.focus()
  await pause(5)
  expect(calls).toEqual(["enter", "leave"])
})
