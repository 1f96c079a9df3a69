import { flushSync } from "react-dom"
import { beforeAll, beforeEach, expect, test, vi } from "vitest"
import { page, userEvent } from "vitest/browser"
import { container, ioc } from "../../metal/registries"
import { pause, render } from "../../testing/render"
import { Button } from "../kit/controls/button"
import { createStepSequence } from "../kit/controls/step-sequence"
import { TextInput } from "../kit/controls/text-input"
import { CornerCloseButton } from "../kit/layers/close-button"
import { DialogContainer } from "./dialog-container"
import type { DialogStore } from "./dialog-store"
import dialogsProvider from "./provider"

/**
 * Holds the listener that the provider adds on registering, so calling it plays a change of
 * location.
 */
let changeLocation = () => {}
let dialogs: DialogStore

beforeAll(async () => {
  await page.viewport(1000, 900)
  const subscription = { add: (listener: () => void) => (changeLocation = listener), use: () => {} }
  // Must come before the provider registers: that is when it looks for this service and adds its
  // listener.
  ioc.resolver("location:change:before", () => subscription as never)
  dialogsProvider.register!(container as never)
  dialogs = ioc("dialogs") as DialogStore
})

beforeEach(() => {
  dialogs.hide()
  render(<DialogContainer />)
})

/**
 * The fallback tells a closed dialog from an open one without text. Title and text run together,
 * as in "TitleFirst".
 */
const shown = () => document.querySelector(".dialog-box")?.textContent ?? "nothing"

test("a dialog replaces the one before; a location change closes any", async () => {
  dialogs.showAlert("First", "Title")
  await expect.poll(shown).toBe("TitleFirst")
  dialogs.showAlert("Second")
  await expect.poll(shown).toBe("Second")
  changeLocation()
  await expect.poll(shown).toBe("nothing")
})

test("a dialog that fits has nothing to scroll", async () => {
  dialogs.showAlert("Short")
  await expect.poll(shown).toBe("Short")
  const { scrollHeight, clientHeight } = document.querySelector(".dialog-box")!
  expect(scrollHeight).toBe(clientHeight)
})

test.each([
  ["stands before the text", <p key="text">{"long ".repeat(99)}</p>],
  ["has only content beside it that takes no room", <p key="text" style={{ position: "fixed" }} />],
])("the cross is in the corner when it %s", async (_, text) => {
  // A roadblock has no cross of its own, so the one measured is the one in the content.
  dialogs.show([<CornerCloseButton key="cross" onClose={() => {}} />, text], {
    roadblock: true,
    boxStyles: { height: 300 },
  })
  const place = () => {
    const cross = document.querySelector(".dialog-box [aria-label=Close]")?.getBoundingClientRect()
    const box = document.querySelector(".dialog-box")?.getBoundingClientRect()
    // Distances from the box's top and right edges. While either element is missing the result
    // isn't a pair, and polling goes on.
    return cross && box && [Math.round(cross.top - box.top), Math.round(box.right - cross.right)]
  }
  await expect.poll(place).toEqual([37, 37])
})

test("a dialog that fails leaves the screen, and the next one shows", async () => {
  const Broken = () => {
    throw new Error("fails on purpose")
  }
  dialogs.show(<Broken />, { roadblock: true })
  // The store must let go of the broken dialog too, not just the screen.
  await expect.poll(() => dialogs.current).toBeNull()
  await expect.poll(shown).toBe("nothing")
  dialogs.showAlert("Still works")
  await expect.poll(shown).toBe("Still works")
})

test("Escape and the backdrop close a dialog, but no roadblock", async () => {
  dialogs.show(<p>Must stay</p>, { roadblock: true })
  await expect.poll(shown).toBe("Must stay")
  expect(document.querySelector("[aria-label=Close]")).toBeNull()
  await userEvent.keyboard("{Escape}")
  document.querySelector<HTMLElement>(".dialog-box")!.previousElementSibling!.dispatchEvent(new MouseEvent("click"))
  // The text is there already, so polling would pass at once. Waiting first gives a close time to
  // show.
  await pause(350)
  expect(shown()).toBe("Must stay")

  // Hiding the cross doesn't make a roadblock: Escape still works.
  dialogs.show(<p>May go</p>, { hideCloseButton: true, boxStyles: { width: 325 } })
  await expect.poll(shown).toBe("May go")
  expect(document.querySelector("[aria-label=Close]")).toBeNull()
  expect(document.querySelector(".dialog-box")!.getBoundingClientRect().width).toBe(325)
  await userEvent.keyboard("{Escape}")
  await expect.poll(shown).toBe("nothing")
})

test("the keyboard stays in the dialog and returns to its place afterwards", async () => {
  const field = document.createElement("input")
  document.body.append(field)
  field.focus()
  dialogs.show(
    <>
      <Button>One</Button>
      <Button data-autofocus>Two</Button>
    </>,
  )
  await expect.poll(() => document.activeElement?.textContent).toBe("Two")
  // The cross has an empty text, not a missing one, so `||` is needed to get to its label.
  const focused = () => document.activeElement?.textContent || document.activeElement?.getAttribute("aria-label")
  const stops = [focused()]
  // Three presses make the full circle: from Two to the cross, round to One and back to Two.
  for (let press = 0; press < 3; press++) {
    await userEvent.keyboard("{Tab}")
    stops.push(focused())
  }
  expect(stops).toEqual(["Two", "Close", "One", "Two"])

  dialogs.hide()
  await expect.poll(() => document.activeElement).toBe(field)
  // The last one is still fading out.
  dialogs.show(<TextInput autoFocus />)
  await expect.poll(() => document.activeElement).not.toBe(field)
  dialogs.hide()
  await expect.poll(() => document.activeElement).toBe(field)
  field.remove()
})

test("the cross stays in its corner while a long dialog scrolls", async () => {
  dialogs.show(<p style={{ height: 3000 }}>Long</p>)
  await expect.poll(shown).toBe("Long")
  const box = document.querySelector(".dialog-box")!
  // Until the opening movement ends, the box's measured edges aren't its final ones.
  await expect.poll(() => getComputedStyle(box).transform).toBe("none")
  const { right, top } = box.getBoundingClientRect()
  for (const place of [0, 1000, 3000]) {
    box.scrollTop = place
    // Asks what lies on top 47 pixels in from both edges, so content that covers the cross fails
    // too. The hit may be something inside the button, hence `closest`.
    expect(document.elementFromPoint(right - 47, top + 47)?.closest("button")?.ariaLabel).toBe("Close")
  }
})

test("two quick clicks on a button that closes the dialog run its action once", async () => {
  // `hide` is passed on without its store, so it must not depend on how it is called.
  const confirm = vi.fn(dialogs.hide)
  dialogs.show(<Button onClick={confirm}>Delete</Button>)
  await expect.poll(shown).toBe("Delete")
  await pause(350)
  await userEvent.dblClick(document.querySelector(".dialog-box button")!)
  await expect.poll(shown).toBe("nothing")
  expect(confirm).toHaveBeenCalledOnce()
})

test("a dialog that opens again while it fades out takes the first click", async () => {
  const confirm = vi.fn()
  // With the page updated before this returns, hiding, showing and clicking follow each other
  // without a pause in which the fade could end.
  const show = () => flushSync(() => dialogs.show(<Button onClick={confirm}>Delete</Button>))
  show()
  await expect.poll(() => getComputedStyle(document.querySelector(".dialog-box")!).transform).toBe("none")
  flushSync(dialogs.hide)
  show()
  document.querySelector<HTMLElement>(".dialog-box button")!.click()
  expect(confirm).toHaveBeenCalledOnce()
})

test("the keyboard goes on in the dialog that replaces another", async () => {
  const showSecond = () => dialogs.show(<Button data-autofocus>Second</Button>)
  dialogs.show(
    <Button data-autofocus onClick={showSecond}>
      First
    </Button>,
  )
  await expect.poll(() => document.activeElement?.textContent).toBe("First")
  // Enter presses the focused button, so the focus is inside the very content that gets replaced.
  await userEvent.keyboard("{Enter}")
  await expect.poll(() => document.activeElement?.textContent).toBe("Second")
})

test("a field has the focus as soon as it stands in the page, and nothing takes that away", async () => {
  const outside = document.createElement("input")
  document.body.append(outside)
  outside.focus()
  // `autoFocus` acts when a field is mounted; the key makes each step's field a new one.
  const Steps = createStepSequence(
    ["First", "Second"].map(label => ({ next }) => (
      <>
        <TextInput key={label} autoFocus label={label} />
        <Button onClick={next}>Next</Button>
      </>
    )),
  )
  const focused = () => document.activeElement?.getAttribute("aria-label")
  // No polling here: the field must have the focus as soon as the update is done.
  flushSync(() => dialogs.show(<Steps />))
  expect(focused()).toBe("First")
  // Such as a menu that gives the caret back when it closes.
  outside.focus()
  await expect.poll(focused).toBe("First")

  const next = document.querySelector<HTMLElement>(".dialog-box button")!
  // A click from a script doesn't move the focus, so this puts it where a user's click could.
  next.focus()
  flushSync(() => next.click())
  expect(focused()).toBe("Second")
  // Leaves time for a late change of focus, which the check right after the click can't see.
  await pause(50)
  expect(focused()).toBe("Second")

  flushSync(dialogs.hide)
  expect(document.activeElement).toBe(outside)
  outside.remove()
})
