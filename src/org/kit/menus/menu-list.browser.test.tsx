/*
 * Drives a menu list in a browser with keys, pointer moves and clicks, and checks which entry is
 * highlighted and which callbacks ran. Most tests build the list from a string of names. `show`
 * then draws it again with other entries or props while the list keeps its state, so what the user
 * did just before matters.
 */
import { expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { pause, render } from "../../../testing/render"
import { MenuItem } from "./menu-item"
import { MenuList, type MenuListProps } from "./menu-list"

const selected = () => document.querySelector(".menuItem.active")?.textContent ?? "none"
/**
 * A folded panel stays in the page, so finding it proves nothing; whether it takes the pointer
 * tells.
 */
const isShown = () => getComputedStyle(document.querySelector(".flyout")!).pointerEvents === "auto"

/**
 * The name is also the key, so an entry of the same name counts as the same one in a later
 * drawing. "off" gives a disabled entry.
 */
function list(names: string, props: MenuListProps = {}, choose: (name: string) => void = () => {}) {
  return (
    <MenuList {...props}>
      {names.split(" ").map(name => (
        <MenuItem key={name} label={name} disabled={name === "off"} onSelect={() => choose(name)} />
      ))}
    </MenuList>
  )
}

test("keys move past disabled entries, leave the list upwards and come back", async () => {
  const onHiddenChange = vi.fn()
  render(list("a off b", { onHiddenChange }))
  await userEvent.keyboard("{ArrowDown}")
  expect(selected()).toBe("a")
  // The selection counts only entries that can be chosen, a as 0 and b as 1, so one step passes
  // `off`.
  await userEvent.keyboard("{ArrowDown}")
  expect(selected()).toBe("b")
  await userEvent.keyboard("{Control>}p{/Control}")
  expect(selected()).toBe("a")

  // From 0 a step up gives -1, which hides the list. It still hears arrows, so the next one brings
  // it back at 0.
  await userEvent.keyboard("{ArrowUp}")
  expect(selected()).toBe("none")
  expect(isShown()).toBe(false)
  expect(onHiddenChange).toHaveBeenLastCalledWith(true)
  await userEvent.keyboard("{ArrowDown}")
  expect(selected()).toBe("a")
  expect(isShown()).toBe(true)
})

test("Enter chooses, then tells the owner; a folded list leaves the keys alone", async () => {
  const calls: string[] = []
  const props = { initialSelect: 1, exit: () => calls.push("exit") }
  const { show } = render(list("a b", props, name => calls.push(name)))
  await userEvent.keyboard("{Enter}")
  expect(calls).toEqual(["b", "exit"])

  show(list("a b", { ...props, expanded: false }, name => calls.push(name)))
  await userEvent.keyboard("{Enter}")
  expect(calls).toEqual(["b", "exit"])
})

test("other entries start the selection anew, more entries that an arrow key asked for don't", async () => {
  const { show } = render(list("a b", { initialSelect: 0 }))
  await userEvent.keyboard("{ArrowDown}")
  // The arrow counts as the user's move, so b is looked up by its key and stays selected at 1.
  show(list("a b c", { initialSelect: 0 }))
  expect(selected()).toBe("b")

  // The list has no use for x, but it clears the mark of that move. Equal entries still leave b
  // alone; different ones start again at `initialSelect`.
  await userEvent.keyboard("x")
  show(list("a b c", { initialSelect: 0 }))
  expect(selected(), "the page was only drawn again").toBe("b")
  show(list("c d e", { initialSelect: 0 }))
  expect(selected()).toBe("c")
})

test("a pointer that rests chooses nothing, and Enter takes the highlighted entry", async () => {
  const choose = vi.fn()
  const { container, show } = render(list("a b c", { initialSelect: 0 }, choose))
  await userEvent.hover(container.querySelectorAll(".menuItem")[1]!)
  expect(selected()).toBe("b")
  await userEvent.keyboard("x")
  // The pointer now rests on e. The list follows only its movements, so d, set by `initialSelect`,
  // has to stay.
  show(list("d e f", { initialSelect: 0 }, choose))
  // The browser tells the entry under the pointer a moment later.
  await pause(100)
  expect(selected()).toBe("d")
  await userEvent.keyboard("{Enter}")
  expect(choose).toHaveBeenCalledExactlyOnceWith("d")
})

test("an entry that the user has moved to stays selected when others are enabled", async () => {
  const withUndo = (canUndo: boolean) => (
    <MenuList>
      <MenuItem label="undo" disabled={!canUndo} />
      <MenuItem label="save" />
      <MenuItem label="print" />
    </MenuList>
  )
  const { show } = render(withUndo(false))
  await userEvent.keyboard("{ArrowDown}")
  expect(selected()).toBe("save")
  // Enabling undo shifts save from index 0 to 1, and the selection follows the key, not the
  // number.
  show(withUndo(true))
  expect(selected()).toBe("save")
})

test("of an input method's keys only those with Control move the selection", async () => {
  render(list("a b", { initialSelect: 0 }))
  const press = (key: string, more: KeyboardEventInit) => {
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, ...more }))
    return pause(5).then(selected)
  }
  expect(await press("ArrowDown", { isComposing: true })).toBe("a")
  expect(await press("ArrowDown", { keyCode: 229 })).toBe("a")
  // Control is looked at before the check for an input method, so this n moves on even while text
  // is being composed.
  expect(await press("n", { isComposing: true, ctrlKey: true })).toBe("b")
  expect(await press("ArrowUp", {})).toBe("a")
})

test("a list may take its keys before anybody else", async () => {
  const { container, show } = render(<input />)
  const seen = vi.fn()
  container.addEventListener("keydown", event => seen(event.key))
  const withField = (props: MenuListProps) => (
    <>
      <input />
      {list("a b", props)}
    </>
  )
  show(withField({ stopKeydownEventPropagation: true }))
  container.querySelector("input")!.focus()
  await userEvent.keyboard("{ArrowDown}x")
  // The list stops the arrow before it bubbles up to the container, but lets x pass, which it
  // doesn't use.
  expect(seen.mock.calls.flat()).toEqual(["x"])
})

test("a disabled entry can't be clicked, and a press never takes the focus from the editor", async () => {
  const choose = vi.fn()
  const { container } = render(
    <>
      <input />
      {list("a off", {}, choose)}
    </>,
  )
  const field = container.querySelector("input")!
  field.focus()
  const [a, off] = [...container.querySelectorAll<HTMLElement>(".menuItem")]
  await userEvent.click(off!, { force: true })
  expect(choose).not.toHaveBeenCalled()
  await userEvent.click(a!)
  expect(choose).toHaveBeenCalledExactlyOnceWith("a")
  expect(document.activeElement).toBe(field)
})

test("a list that an arrow key scrolls under the resting pointer keeps its selection", async () => {
  const { container } = render(
    <MenuList maxHeight={120}>
      {Array.from({ length: 30 }, (_, n) => (
        <MenuItem key={n} label={`${n}`} />
      ))}
    </MenuList>,
  )
  await userEvent.hover(container.querySelectorAll(".menuItem")[2]!)
  // A step may scroll another entry under the pointer, which is no movement of it: from 2, twelve
  // steps lead to 14.
  for (let press = 0; press < 12; press++) {
    await userEvent.keyboard("{ArrowDown}")
    await pause(20)
  }
  expect(container.querySelector(".active")?.textContent).toBe("14")
})
