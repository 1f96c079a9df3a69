/*
 * Drives the sheet with real key presses, though nothing inside it has the focus: the sheet
 * listens for keys itself and keeps its own highlighted entry.
 */
import { expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { pause, render } from "../../../testing/render"
import { MenuItem } from "../menus/menu-item"
import { BottomSheet } from "./bottom-sheet"

test("slides up; Enter chooses the highlighted entry, then the sheet tells that it has closed", async () => {
  const calls: string[] = []
  const { container } = render(
    <BottomSheet exit={() => calls.push("exit")}>
      <MenuItem label="first" onSelect={() => calls.push("first")} />
      <MenuItem label="second" />
    </BottomSheet>,
  )
  const bottom = () => container.querySelector("[role=menu]")!.getBoundingClientRect().bottom
  // An exact match works because the spring sets its value to the end value once it comes to rest.
  await expect.poll(bottom).toBe(window.innerHeight)

  await userEvent.keyboard("{Enter}")
  // The entry's action runs at once, `exit` only after a delay of 150 ms.
  await expect.poll(() => calls).toEqual(["first", "exit"])
  expect(bottom()).toBeGreaterThan(window.innerHeight)
})

test("Enter does nothing on a disabled entry, nor after the sheet was scrolled by touch", async () => {
  const choose = vi.fn()
  // One spy serves as both `exit` and `onSelect`, so merely closing the sheet would fail the test
  // too.
  const sheet = (disabled: boolean) => (
    <BottomSheet exit={choose}>
      <MenuItem label={disabled ? "off" : "on"} disabled={disabled} onSelect={choose} />
    </BottomSheet>
  )
  const { container, show } = render(sheet(true))
  await userEvent.keyboard("{Enter}")
  show(sheet(false))
  // It has to bubble to reach the sheet's touch handler, which sets the selection to -1, so that
  // Enter finds no entry.
  container.querySelector(".menuItem")!.dispatchEvent(new TouchEvent("touchmove", { bubbles: true }))
  await pause(20)
  await userEvent.keyboard("{Enter}")
  // Outlasts the 150 ms after which a closing sheet would call `exit`.
  await pause(200)
  expect(choose).not.toHaveBeenCalled()
})
