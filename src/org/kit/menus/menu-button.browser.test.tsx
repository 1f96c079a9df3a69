import { expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { pause, render } from "../../../testing/render"
import { Button } from "../controls/button"
import { MenuButton } from "./menu-button"
import { MenuItem } from "./menu-item"

const isOpen = async () => {
  await pause(250)
  return document.querySelector(".flyout") !== null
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
  expect(await isOpen()).toBe(true)
  await userEvent.click(face)
  expect(await isOpen()).toBe(false)

  await userEvent.click(face)
  expect(await isOpen()).toBe(true)
  await userEvent.click(document.querySelector(".menuItem")!)
  expect(choose).toHaveBeenCalledOnce()
  expect(await isOpen()).toBe(false)

  await userEvent.click(face)
  expect(await isOpen()).toBe(true)
  await userEvent.click(field)
  expect(await isOpen()).toBe(false)
})

test("works by keyboard, as one stop of the Tab key", async () => {
  const choose = vi.fn()
  const { field } = menu(choose)
  await userEvent.keyboard("{Tab}")
  expect(document.activeElement).toHaveAttribute("aria-label", "More")
  expect(await isOpen(), "passing by opens nothing").toBe(false)

  await userEvent.keyboard("{Enter}")
  expect(await isOpen()).toBe(true)
  await userEvent.keyboard("{Escape}")
  expect(await isOpen()).toBe(false)

  await userEvent.keyboard("{ArrowDown}")
  expect(await isOpen()).toBe(true)
  await userEvent.keyboard("{ArrowDown}{Enter}")
  expect(choose).toHaveBeenCalledOnce()
  expect(await isOpen()).toBe(false)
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
  expect(await isOpen()).toBe(true)
  await userEvent.click(document.querySelector("#yes")!)
  expect(await isOpen()).toBe(true)
  await userEvent.click(document.querySelector(".flyout p")!)
  expect(await isOpen()).toBe(true)
})
