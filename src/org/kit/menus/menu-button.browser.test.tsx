/*
 * Drives `MenuButton` in a browser with pointer and key presses, and checks when its menu opens
 * and closes, where the focus ends up and who receives the keys. Opening and closing take time, so
 * the tests poll `isOpen` until the state is reached. Within a test the steps build on each other:
 * the focus, the pointer and the open state carry over to the next one.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { pause, render } from "../../../testing/render"
import { Button } from "../controls/button"
import { IconButton } from "../controls/icon-button"
import { MenuButton } from "./menu-button"
import { MenuItem } from "./menu-item"

/**
 * Being in the page isn't enough: a flyout that doesn't take the pointer counts as closed. The
 * search covers the whole document, because the box stands outside the rendered container.
 */
const isOpen = () => {
  const flyout = document.querySelector(".flyout")
  return flyout !== null && getComputedStyle(flyout).pointerEvents === "auto"
}

/**
 * The input after the button is a place for the focus to go. `face` is the inner button, not the
 * element around it that holds the focus and the label.
 */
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

test("Escape closes it, even if something else took the focus before the button was released", async () => {
  const { face, field } = menu()
  // This falls between press and click. The blur sets `hasLostFocus`, so the click fetches the
  // focus back to the button; otherwise Escape would go to the field.
  face.addEventListener("mouseup", () => field.focus())
  await userEvent.click(face)
  await expect.poll(isOpen).toBe(true)
  await userEvent.keyboard("{Escape}")
  await expect.poll(isOpen).toBe(false)
  expect(document.activeElement).toBe(field)
})

test("works by keyboard, as one stop of the Tab key", async () => {
  const choose = vi.fn()
  const { field } = menu(choose)
  await userEvent.keyboard("{Tab}")
  expect(document.activeElement).toHaveAttribute("aria-label", "More")
  // Polling for false would succeed at once, so a menu that opens late shows up only after a fixed
  // wait.
  await pause(100)
  expect(isOpen(), "passing by opens nothing").toBe(false)

  await userEvent.keyboard("{Enter}")
  await expect.poll(isOpen).toBe(true)
  await userEvent.keyboard("{Escape}")
  await expect.poll(isOpen).toBe(false)

  await userEvent.keyboard("{ArrowDown}")
  await expect.poll(isOpen).toBe(true)
  // The earlier ArrowDown only opened the menu; this one reaches the entry.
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
  // Safari gives a pressed button no focus. The press must leave it where it is.
  expect(document.activeElement).toBe(container.querySelector(".menu"))
  await userEvent.click(document.querySelector(".flyout p")!)
  await pause(100)
  expect(isOpen()).toBe(true)
})

test("Tab goes through the controls of a menu that has no entries, and on after them", async () => {
  render(
    <>
      <MenuButton button="Delete" label="Delete" blockCloseOnInternalClick>
        <p>Are you sure?</p>
        <Button>Yes</Button>
        <Button>No</Button>
      </MenuButton>
      <Button>After</Button>
    </>,
  )
  await userEvent.keyboard("{Tab}{Enter}")
  await expect.poll(isOpen).toBe(true)
  const stops: (string | null | undefined)[] = []
  // The stops are the button, Yes and No. The third Tab gets index 3, the length of that list: the
  // focus returns to the button and the browser's own Tab goes on from there to After. That blur
  // closes the menu.
  for (let press = 0; press < 3; press++) {
    await userEvent.keyboard("{Tab}")
    stops.push(document.activeElement?.textContent)
  }
  expect(stops).toEqual(["Yes", "No", "After"])
  await expect.poll(isOpen).toBe(false)
})

test("the first click leaves open what the pointer has opened on its way, and the second closes it", async () => {
  const hidden = vi.fn()
  const { container } = render(
    <MenuButton button={<span>…</span>} label="More" actOnHover onHide={hidden}>
      <MenuItem label="Choose me" />
    </MenuButton>,
  )
  const face = container.querySelector("span")!
  // The pointer may still rest here from an earlier test, and then hovering would not count as
  // entering.
  await userEvent.unhover(face)
  await userEvent.hover(face)
  await expect.poll(isOpen).toBe(true)
  hidden.mockClear()
  await userEvent.click(face)
  // At the press the menu was open by pointer, so `wasOpenAtPress` stayed false and the click kept
  // it open. The focus then ended the pointer mode, so the next press counts it as open.
  expect([container.querySelector(".menu")!.ariaExpanded, hidden.mock.calls]).toEqual(["true", []])
  await userEvent.click(face)
  await expect.poll(isOpen).toBe(false)
  await userEvent.unhover(face)
})

test("Enter runs the action of the button itself, and opens its menu", async () => {
  const toggle = vi.fn()
  render(
    <MenuButton button={<IconButton icon="check" onClick={toggle} />} label="Show completed" actOnHover>
      Show completed
    </MenuButton>,
  )
  // Enter clicks the face, and that click bubbles to the menu button. So one key both toggles and
  // opens, and the second Enter toggles and closes.
  await userEvent.keyboard("{Tab}{Enter}")
  await expect.poll(isOpen).toBe(true)
  expect(toggle).toHaveBeenCalledOnce()
  await userEvent.keyboard("{Enter}")
  await expect.poll(isOpen).toBe(false)
  expect(toggle).toHaveBeenCalledTimes(2)
})

test("an open menu takes its keys before the page, but not while it only hangs under the pointer", async () => {
  const page = vi.fn()
  window.addEventListener("keydown", page)
  onTestFinished(() => window.removeEventListener("keydown", page))
  const choose = vi.fn()
  const { container } = render(
    <>
      <MenuButton button={<Button>More</Button>} label="More" actOnHover>
        <MenuItem label="Choose me" onSelect={choose} />
      </MenuButton>
      <input />
    </>,
  )
  const [face, field] = [container.querySelector("button")!, container.querySelector("input")!]
  field.focus()
  await userEvent.hover(face)
  await expect.poll(isOpen).toBe(true)
  await userEvent.keyboard("{ArrowDown}{Enter}")
  // Both keys got through to the window and neither chose the entry, as the focus was in the
  // field.
  expect([choose.mock.calls.length, page.mock.calls.length]).toEqual([0, 2])
  await userEvent.unhover(face)
  await expect.poll(isOpen).toBe(false)

  field.blur()
  page.mockClear()
  // Focus on the button ends the pointer mode, which gives the menu its keys.
  container.querySelector<HTMLElement>(".menu")!.focus()
  await userEvent.keyboard("{ArrowDown}")
  await expect.poll(isOpen).toBe(true)
  await userEvent.keyboard("{ArrowDown}{Enter}")
  // The zero includes the ArrowDown that opened the menu: the button stops that one itself.
  expect([choose.mock.calls.length, page.mock.calls.length]).toEqual([1, 0])
})

test("an entry that fails takes only its menu with it", async () => {
  const Broken = () => {
    throw new Error("fails on purpose")
  }
  const { container } = render(
    <>
      page
      <MenuButton button={<Button>More</Button>}>
        <Broken />
      </MenuButton>
    </>,
  )
  await userEvent.click(container.querySelector("button")!)
  await pause(50)
  // Without a boundary inside the menu, React would unmount the whole tree and leave no text.
  expect(container.textContent).toBe("pageMore")
})
