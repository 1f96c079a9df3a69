import { afterAll, beforeAll, describe, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "./outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

type Modifier = "Control" | "Shift"

/** One gesture of the mouse, on items by their names. */
const mouse = {
  click: async (name: string, ...modifiers: Modifier[]) => (await part(name, "> .name .content")).click({ modifiers }),
  rightClick: async (name: string) => (await part(name, "> .name .content")).click({ button: "right" }),
  bullet: async (name: string) => (await part(name, "> .name > .bullet")).click(),
  async zoom(name: string) {
    await mouse.bullet(name)
    await outline.page.waitForSelector(`.project.root[projectid="${await outline.id(name)}"] .content:focus`)
  },
  arrow: async (name: string, clickCount = 1) => (await part(name, "> .name > .expand")).click({ clickCount }),
  crumb: (text: string) => outline.page.locator(".breadcrumbs").getByText(text, { exact: true }).click(),
  button: (label: string) => outline.page.getByRole("button", { name: label, exact: true }).click(),
  below: () => outline.page.locator(".listEndSpacer").click({ position: { x: 200, y: 100 } }),

  /** From one name to another, in steps as a hand makes them. */
  async drag(from: string, to: string) {
    const start = (await (await part(from, "> .name .content")).boundingBox())!
    const end = (await (await part(to, "> .name .content")).boundingBox())!
    await outline.page.mouse.move(start.x + 4, start.y + start.height / 2)
    await outline.page.mouse.down()
    await outline.page.mouse.move(start.x + 8, start.y + start.height / 2)
    await outline.page.mouse.move(end.x + 12, end.y + end.height / 2 + (end.y < start.y ? -4 : 4), { steps: 6 })
    await outline.page.mouse.up()
  },
}

async function part(name: string, selector: string) {
  return outline.page.locator(`[projectid="${await outline.id(name)}"] ${selector}`).first()
}

type Case = [name: string, before: string, gesture: () => Promise<unknown>, after: string]

const table = (cases: Case[]) =>
  test.each(cases)("%s", async (_name, before, gesture, after) => {
    await outline.set(before)
    await gesture()
    await vi.waitFor(async () => expect(await outline.show()).toBe(after), { timeout: 2000 })
    expect(await outline.mistakes()).toEqual([])
  })

const both =
  (...gestures: (() => Promise<unknown>)[]) =>
  async () => {
    for (const gesture of gestures) await gesture()
  }
const { click, rightClick, bullet, zoom, arrow, crumb, button, below, drag } = mouse

describe("zooming", () => {
  table([
    ["a bullet makes its item the page", "a{b{c}}", () => zoom("b"), "a{@ b{|c}}"],
    ["an item without children takes the caret itself", "a{b}", () => zoom("b"), "a{@ |b}"],
    ["a crumb leads out", "a{b{@ c{d}}}", () => crumb("a"), "@ a{|b{c{d}}}"],
    [
      "back returns, with the caret",
      "a{b{c}}",
      both(
        () => zoom("b"),
        () => button("Back"),
      ),
      "a{b{c}}",
    ],
    [
      "and forward again",
      "a{b{c}}",
      both(
        () => zoom("b"),
        () => button("Back"),
        () => button("Forward"),
      ),
      "a{@ b{|c}}",
    ],
    [
      "so do the browser's own buttons",
      "a{b{c}}",
      both(
        () => zoom("b"),
        () => outline.page.goBack(),
      ),
      "a{b{c}}",
    ],
  ])
})

describe("folding", () => {
  table([
    ["the arrow opens", "+ a{b{c}} / d", () => arrow("a"), "|a{b{c}} / d"],
    ["and closes", "a{b{c|}} / d", () => arrow("a"), "+ |a{b{c}} / d"],
    ["two clicks open everything below", "+ a{+ b{c}} / d", () => arrow("a", 2), "|a{b{c}} / d"],
    ["or close it", "a{b{c}} / d", () => arrow("a", 2), "+ |a{+ b{c}} / d"],
  ])
})

describe("selecting items", () => {
  table([
    ["a drag across names", "a / b / c / d", () => drag("a", "c"), "* a / * b / * c / d"],
    ["upwards too", "a / b / c / d", () => drag("d", "b"), "a / * b / * c / * d"],
    ["takes whole parents", "a{b{c}} / d", () => drag("a", "c"), "* a{b{c}} / d"],
    [
      "Ctrl-click adds one",
      "a / b / c",
      both(
        () => click("a", "Control"),
        () => click("c", "Control"),
      ),
      "* a / b / * c",
    ],
    [
      "and takes it away",
      "a / b",
      both(
        () => click("a", "Control"),
        () => click("a", "Control"),
      ),
      "a / b",
    ],
    ["Shift-click selects up to there", "a| / b / c / d", () => click("c", "Shift"), "* a / * b / * c / d"],
    [
      "a second one moves the end",
      "a / b| / c / d",
      both(
        () => click("d", "Shift"),
        () => click("a", "Shift"),
      ),
      "* a / * b / c / d",
    ],
    [
      "a click ends the selection",
      "a / b",
      both(
        () => click("a", "Control"),
        () => click("b"),
      ),
      "a / b|",
    ],
    [
      "a right click keeps it",
      "a / b",
      both(
        () => click("a", "Control"),
        () => rightClick("a"),
      ),
      "* a / b",
    ],
    [
      "a click on a selected bullet ends it",
      "a / b",
      both(
        () => click("a", "Control"),
        () => bullet("a"),
      ),
      "a / b",
    ],
  ])
})

describe("below the page", () => {
  table([
    ["a click goes on writing in the last item", "a{b}", below, "a{b|}"],
    ["the button adds an item", "a{b}", () => button("Add an item"), "a{b} / |"],
    ["an empty page gets its first item", "a{@ b}", below, "a{@ + b{|}}"],
  ])
})
