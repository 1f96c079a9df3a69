import { expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { pause, render } from "../../../testing/render"
import { Button } from "../controls/button"
import { MenuButton } from "./menu-button"
import { MenuItem } from "./menu-item"

const isOpen = () => {
  const flyout = document.querySelector(".flyout")
  return flyout !== null && getComputedStyle(flyout).pointerEvents === "auto"
}

function menu(choose = () => {}) {
  const { container } = render(
    <>
      <MenuButton button={<Button>More</Button>} label="More">
        <MenuItem label="Choose me" onSelect={choose} />
      </MenuButton>
      <input />
    </>,
  )
  return { face: container.querySelector("button")!, field: container.querySelector("input")! }
}

test("opens on a click, closes on the second, on a choice and when the focus leaves", async () => {
  const choose = vi.fn()
  const { face, field } = menu(choose)
  await userEvent.click(face)
  await expect.poll(isOpen).toBe(true)
  await userEvent.click(face)
  await expect.poll(isOpen).toBe(false)

  await userEvent.click(face)
  await expect.poll(isOpen).toBe(true)
  await userEvent.click(document.querySelector(".menuItem")!)
  expect(choose).toHaveBeenCalledOnce()
  await expect.poll(isOpen).toBe(false)

  await userEvent.click(face)
  await expect.poll(isOpen).toBe(true)
  await userEvent.click(field)
  await expect.poll(isOpen).toBe(false)
})

test("works by keyboard, as one stop of the Tab key", async () => {
  const choose = vi.fn()
  const { field } = menu(choose)
  await userEvent.keyboard("{Tab}")
  expect(document.activeElement).toHaveAttribute("aria-label", "More")
  await pause(100)
  expect(isOpen(), "passing by opens nothing").toBe(false)

  await userEvent.keyboard("{Enter}")
  await expect.poll(isOpen).toBe(true)
  await userEvent.keyboard("{Escape}")
  await expect.poll(isOpen).toBe(false)

  await userEvent.keyboard("{ArrowDown}")
  await expect.poll(isOpen).toBe(true)
  await userEvent.keyboard("{ArrowDown}{Enter}")
  expect(choose).toHaveBeenCalledOnce()
  await expect.poll(isOpen).toBe(false)
  await userEvent.keyboard("{Tab}")
  expect(document.activeElement).toBe(field)
})

test("a question with its own buttons stays open while one of them is pressed", async () => {
  const { container } = render(
    <MenuButton button="Delete" blockCloseOnInternalClick>
      <p>Are you sure?</p>
      <Button id="yes">Yes</Button>
    </MenuButton>,
  )
  await userEvent.click(container.querySelector(".menu")!)
  await expect.poll(isOpen).toBe(true)
  await userEvent.click(document.querySelector("#yes")!)
  await userEvent.click(document.querySelector(".flyout p")!)
  await pause(100)
  expect(isOpen()).toBe(true)
})
