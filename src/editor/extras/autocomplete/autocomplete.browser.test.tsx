/*
 * Plays a touch on the second tile of the strip and compares the values reported with those
 * expected, on both sides of the tap limit and for a cancelled touch.
 */
import { expect, onTestFinished, test } from "vitest"
import { platformFlags } from "../../../org/platform/flags"
import { pause, render } from "../../../testing/render"
import { AutocompleteList } from "."

test.each([
  { slide: 9, end: "touchend", chosen: ["#b"] },
  { slide: 10, end: "touchend", chosen: [] },
  { slide: 0, end: "touchcancel", chosen: [] },
])("on the touch strip a slide of $slide px and $end choose $chosen", async ({ slide, end, chosen }) => {
  // The list reads this shared flag while rendering, so it is set first, and put back even when
  // the test fails.
  Object.assign(platformFlags, { mobileLayout: true })
  onTestFinished(() => void Object.assign(platformFlags, { mobileLayout: false }))
  const values: string[] = []
  const items = [{ value: "#a" }, { value: "#b" }]
  const { container } = render(<AutocompleteList visible items={items} onAutocomplete={value => values.push(value)} />)
  const target = container.querySelectorAll("button")[1]!
  const touch = (type: string, clientX: number) => {
    const touches = [new Touch({ identifier: 1, target, clientX })]
    target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }))
  }
  touch("touchstart", 0)
  touch("touchmove", slide)
  touch(end, slide)
  // A tile reports its choice from a timeout, so the values are complete only a turn later.
  await pause(0)
  expect(values).toEqual(chosen)
})
