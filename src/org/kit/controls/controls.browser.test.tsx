/*
 * Drives the controls in a real browser, because laid-out widths, computed styles, focus and key
 * presses need one. Each test renders a control, acts on it as a user would, and checks what the
 * page then shows or which handler was called. What appears or goes with a delay is awaited by
 * `expect.poll`. Key presses go to whatever has the focus, so the steps within a test depend on
 * their order.
 */
import { useState } from "react"
import { expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { render } from "../../../testing/render"
import { useFormField } from "../hooks/use-form-field"
import { Button, ButtonStyle } from "./button"
import { Dropdown, DropdownOption } from "./dropdown"
import { IconButton } from "./icon-button"
import { createStepSequence } from "./step-sequence"
import { TextInput } from "./text-input"

test("a loading button takes no clicks and keeps its width", async () => {
  const press = vi.fn()
  const button = (loading: boolean) => (
    <Button buttonStyle={ButtonStyle.Primary} loading={loading} onClick={press}>
      Save it all
    </Button>
  )
  const { container, show } = render(button(false))
  const { width } = container.querySelector("button")!.getBoundingClientRect()
  show(button(true))
  // Called on the element itself, so no pointer has to reach the button first.
  container.querySelector("button")!.click()
  expect(press).not.toHaveBeenCalled()
  expect(container.querySelector("button")!.getBoundingClientRect().width).toBe(width)
})

test("a dropdown shows the chosen option and lets the keyboard choose another", async () => {
  function Size() {
    const [size, setSize] = useState("small")
    return (
      <Dropdown label="Size">
        {["small", "large"].map(name => (
          <DropdownOption key={name} label={name} isSelected={name === size} onSelect={() => setSize(name)} />
        ))}
      </Dropdown>
    )
  }
  const { container } = render(<Size />)
  const face = container.querySelector(".dropdown")!
  // The face carries the label of the chosen option as a class, too.
  expect(face).toHaveClass("small")
  await userEvent.click(face)
  // It takes keys once it shows.
  await expect.poll(() => getComputedStyle(document.querySelector(".flyout")!).pointerEvents).toBe("auto")
  // The first arrow reaches "small" and the second "large", which Enter then chooses.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}")
  expect(container.textContent).toBe("large")
  expect(container.querySelector("[role=button]")).toHaveAttribute("aria-label", "Size: large")
})

test("the owner learns what the browser filled in before the page ran", () => {
  const learn = vi.fn()
  render(<TextInput value="" defaultValue={undefined} onChange={learn} />)
  expect(learn).not.toHaveBeenCalled()
  // Without `value`, the text already in the field differs from what the owner knows, so the
  // effect on mount reports it. The default text stands in for the browser's filling in.
  render(<TextInput defaultValue="me@plorin.example" onChange={event => learn(event.currentTarget.value)} />)
  expect(learn).toHaveBeenCalledExactlyOnceWith("me@plorin.example")
})

test("a form field shows its error, takes the focus, and forgets the error with the next key", async () => {
  // Each render puts the field's current check here, so the test can call it from outside the
  // component.
  let isValid = () => true
  function Name() {
    const field = useFormField({ validate: value => (value ? null : "Please tell your name.") })
    isValid = field.isValid
    return <TextInput {...field.inputProps} />
  }
  const { container } = render(<Name />)
  expect(isValid()).toBe(false)
  await expect.poll(() => container.textContent).toBe("Please tell your name.")
  expect(document.activeElement).toBe(container.querySelector("input"))
  // Typed without a click: it relies on the focus that the failed check has set.
  await userEvent.keyboard("A")
  expect(container.textContent).toBe("")
  expect(isValid()).toBe(true)
})

test("steps go on to the last and back to the first, with one state for all", async () => {
  const Sequence = createStepSequence<{ count: number }>(
    ["one", "two"].map(name => ({ next, prev, state, setState }) => (
      <>
        {name} {state.count} {prev ? <button onClick={prev}>back</button> : "first"}
        <button
          id="next"
          onClick={() => {
            setState({ count: state.count + 1 })
            next()
          }}
        />
      </>
    )),
  )
  const { container } = render(<Sequence initialState={{ count: 0 }} />)
  // Looked up anew for each click, since the two steps are different components and React replaces
  // the button between them.
  const next = () => userEvent.click(container.querySelector("#next")!, { force: true })
  expect(container.textContent).toBe("one 0 first")
  await next()
  // Already on the last step: the count still rises to 2, but the step stays.
  await next()
  expect(container.textContent).toBe("two 2 back")
  await userEvent.click(container.querySelector("button")!)
  expect(container.textContent).toBe("one 2 first")
})

test("an icon button explains itself to the pointer, the keyboard and a screen reader", async () => {
  const press = vi.fn()
  // Disabled on purpose: this changes the shading, and Enter must still call `press` below.
  const { container } = render(<IconButton icon="search" tooltip="Search" disabled onClick={press} />)
  const tooltip = () => document.querySelector("[role=tooltip]")?.textContent
  expect(container.querySelector("[role=button]")).toHaveAttribute("aria-label", "Search")

  await userEvent.hover(container.querySelector(".iconButton")!)
  await expect.poll(tooltip).toBe("Search")
  await userEvent.unhover(container.querySelector(".iconButton")!)
  // The tooltip has to be gone first, or the next wait would not prove that the focus opens it.
  await expect.poll(tooltip).toBeUndefined()

  await userEvent.keyboard("{Tab}")
  await expect.poll(tooltip).toBe("Search")
  await userEvent.keyboard("{Enter}")
  expect(press).toHaveBeenCalledOnce()
})
