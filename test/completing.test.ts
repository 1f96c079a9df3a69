/*
 * Completes and hides items in one open page and checks which rows stay drawn, when they go and
 * where the caret lands. The tests share that page: its text is set anew before each one, but the
 * switch that hides completed items is not, so a test that turns it on also turns it off. Outlines
 * are written as text, with "|" for the caret, "✓" for a completed item and braces around
 * children. outline.show() still lists items that are hidden, so what is really drawn is read by
 * rows().
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

const rows = () => outline.page.locator(".page .project .project > .name .content").allTextContents()
const showsRows = (...names: string[]) => vi.waitFor(async () => expect(await rows()).toEqual(names))
/**
 * A click flips the switch whatever its state, so calls come in pairs. Where a test keeps show()
 * in a variable and compares it after the second call, a failure of that comparison doesn't leave
 * completed items hidden for the tests that follow.
 */
const toggleShown = () => outline.page.locator(".header .iconButton:has(.icon--check)").click()

beforeEach(async () => {
  await outline.set("a")
})

test("completed items leave after a pause, and the caret goes on at once", async () => {
  await toggleShown()
  await outline.set("a / b| / c")
  // Timed inside the page: on a busy machine the pause may be over before the test has looked.
  const stay = await outline.page.evaluateHandle(() => {
    const times = { pressed: 0, left: 0 }
    const row = document.activeElement!.closest(".project")!
    addEventListener("keydown", () => (times.pressed ||= performance.now()), { capture: true, once: true })
    // The parent's children may change for other reasons, so the row itself is asked whether it is
    // still in the page. Until it has gone, "left" is 0, which makes the difference below negative
    // and fails the test.
    new MutationObserver(() => {
      if (!row.isConnected) times.left ||= performance.now()
    }).observe(row.parentElement!, { childList: true })
    return times
  })
  await outline.press("Control+Enter")
  expect(await outline.show()).toBe("a / ✓ b / |c")
  await showsRows("a", "c")
  expect(await stay.evaluate(({ pressed, left }) => left - pressed)).toBeGreaterThan(700)
  expect(await outline.show()).toBe("a / ✓ b / |c")

  await outline.press("Control+z")
  await showsRows("a", "b", "c")
  expect(await outline.show()).toBe("a / b| / c")
  await toggleShown()
})

test("rows don't move up while the pointer is on its way to the next one", async () => {
  await toggleShown()
  await outline.set("a / b| / c")
  // Sent inside the page: on a busy machine a hand would seem to rest.
  const hand = await outline.page.evaluate(() =>
    setInterval(() => document.body.dispatchEvent(new MouseEvent("mousemove", { bubbles: true })), 50),
  )
  await outline.press("Control+Enter")
  // This is twice the shortest stay that the first test accepts, and the movements every 50 ms
  // have to hold the row all that time.
  await outline.pause(1400)
  expect(await rows()).toEqual(["a", "b", "c"])
  await outline.page.evaluate(hand => clearInterval(hand), hand)
  await showsRows("a", "c")
  await toggleShown()
})

test("an item that isn't completed any more stays", async () => {
  await toggleShown()
  await outline.set("a / b| / c")
  await outline.press("Control+Enter Control+z")
  await outline.pause(1400)
  await showsRows("a", "b", "c")
  await toggleShown()
})

// Children go with their completed parent, so in the second case the caret passes both d and b and
// lands at the start of a. In the third no row above b stays, so it goes down to a instead.
test.each([
  ["to the row above", "a / ✓ b| / c{✓ d}", "|a / ✓ b / c{✓ d}"],
  ["past others that go", "a / ✓ b{d|} / c", "|a / ✓ b{d} / c"],
  ["below, when nothing stays above", "✓ b| / a / c{✓ d}", "✓ b / |a / c{✓ d}"],
])("hiding completed items takes the caret %s", async (_name, before, after) => {
  await outline.set(before)
  const all = await rows()
  await toggleShown()
  await showsRows("a", "c")
  const shown = await outline.show()
  await toggleShown()
  await showsRows(...all)
  expect(shown).toBe(after)
})

test("the caret doesn't go into a row that is leaving", async () => {
  await toggleShown()
  await outline.set("a / b| / c")
  // The second Control+Enter completes c while b is still on its way out. The caret must pass over
  // b to the start of a, so 'x' gives "xa".
  await outline.press("Control+Enter Control+Enter 'x'")
  await showsRows("xa")
  await outline.press("'y'")
  const shown = await outline.show()
  await toggleShown()
  await expect.poll(() => outline.page.locator(".project.done").count()).toBe(2)
  expect(shown).toBe("xy|a / ✓ b / ✓ c")
})

test("with the last one completed, Enter goes on below it", async () => {
  await outline.set("a{b|} / c")
  await outline.press("Control+Enter Enter 'x'")
  expect(await outline.show()).toBe("a{✓ b / x|} / c")
})

test("with selected items gone, Enter goes on below them, not below the last of their children", async () => {
  await toggleShown()
  await outline.set("a{b|{c}} / d")
  await outline.press("Shift+ArrowDown Control+Enter")
  await expect.poll(() => outline.show()).toBe("|a{✓ b{✓ c}} / d")
  await outline.press("Enter 'x'")
  const shown = await outline.show()
  await toggleShown()
  await expect.poll(() => outline.page.locator(".project.done").count()).toBe(2)
  expect(shown).toBe("a{✓ b{✓ c} / x|} / d")
})

test("a completed row that the user goes on writing in leaves only after the caret", async () => {
  await toggleShown()
  await outline.set("a / b| / c")
  // ArrowUp brings the caret back into b, which is completed by now. The 21 characters typed next
  // at 80 ms each take about 1.7 seconds, and b must stay while the caret is in it.
  await outline.press("Control+Enter ArrowUp End")
  // Longer than completed items stay.
  await outline.page.keyboard.type(" and all that follows", { delay: 80 })
  await outline.press("ArrowDown")
  await showsRows("a", "c")
  const shown = await outline.show()
  await toggleShown()
  await expect.poll(() => outline.page.locator(".project.done").count()).toBe(1)
  expect(shown).toBe("a / ✓ b and all that follows / |c")
})

// The last value is the completion time expected for a; b must keep its first one in both cases.
// In the first case a is completed along with b, in the second only b is opened and then completed
// again by the undo.
test.each([
  ["when a selection is completed", "Control+a Control+a Control+Enter", expect.any(Number)],
  ["when an undo makes it done again", "ArrowDown Control+Enter Control+z", undefined],
])("what was done before keeps its day %s", async (_, keys, other) => {
  await outline.set("a / b|")
  await outline.press("Control+Enter")
  await outline.served()
  const times = async () =>
    (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren.map(({ cp }: any) => cp)
  const [, done] = await times()
  // The service counts in seconds.
  await outline.pause(1100)
  await outline.press(keys)
  await outline.served()
  expect(await times()).toEqual([other, done])
})

test("items that are hidden leave the selection", async () => {
  await outline.set("a / ✓ b| / c / d")
  await outline.press("Shift+ArrowDown Shift+ArrowDown Control+o Backspace")
  const shown = await outline.show()
  await toggleShown()
  await expect.poll(() => outline.page.locator(".page.showCompleted").count()).toBe(1)
  expect(shown).toBe("a| / ✓ b / d")
})

test("a key that was meant for selected items takes no letter once they are hidden", async () => {
  await outline.set("a / ✓ b| / c")
  // Hiding b empties the selection and leaves the caret at the start of a, where Delete would
  // otherwise take the letter.
  await outline.press("Shift+ArrowDown Control+o Delete")
  await showsRows("a", "c")
  const shown = await outline.show()
  await toggleShown()
  await showsRows("a", "b", "c")
  expect(shown).toBe("|a / ✓ b / c")
})

test("with everything completed, letters begin a new item", async () => {
  await toggleShown()
  await outline.set("a / b{c}")
  await outline.press("Control+a Control+a Control+Enter")
  await showsRows()
  await outline.press("'new'")
  expect(await outline.show()).toBe("new| / ✓ a / ✓ b{✓ c}")
  await toggleShown()
})

test("a completed page leads to its parent", async () => {
  await outline.set("a{@ b|{c}} / d")
  await outline.press("Control+Enter")
  await vi.waitFor(async () => expect(await outline.show()).toBe("@ a{✓ b|{c}} / d"))
})
