/*
 * Drives the outline with a real mouse and compares the result with text. Most cases are table
 * rows: an outline before, a list of gestures and the outline after, where the first word of a
 * gesture picks a function from the gestures record and the other words become its arguments. All
 * cases share one page, which gets a new outline at the start of each case, so they must run one
 * after another. Links have tests of their own, as they need addresses and ids that are known only
 * at run time.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/**
 * Finds an item by its text, then an element inside it by selector. The selectors in use begin
 * with a child combinator, which keeps them to the item's own row; without it, the rows of nested
 * items would match too.
 */
const part = async (item: string, selector: string) =>
  outline.page.locator(`[projectid="${await outline.id(item)}"] ${selector}`).first()
const name = (item: string) => part(item, "> .name .content")

/** What a hand does, as the tables below write it: "zoom b, button Back". */
const gestures: Record<string, (...words: string[]) => Promise<unknown>> = {
  click: async item => (await name(item!)).click(),
  "double-click": async item => (await name(item!)).dblclick({ position: { x: 4, y: 8 } }),
  /** Into the air between two rows. */
  "click-above": async item => (await name(item!)).click({ position: { x: 1, y: -2 }, force: true }),
  "alt-click": async item => (await name(item!)).click({ modifiers: ["Alt"] }),
  "shift-click": async item => (await name(item!)).click({ modifiers: ["Shift"] }),
  "right-click": async item => (await name(item!)).click({ button: "right" }),
  // The bullet is a direct child of the name, so this never hits a child item's bullet.
  bullet: async item => (await part(item!, "> .name > .bullet")).click(),
  // The first click zooms, which replaces what lies under the mouse. The position is therefore
  // measured beforehand, and the second press, marked as the second of a double click, lands at
  // the same point on the new page once its caret is set.
  async "double-bullet"(item) {
    const { x, y } = (await (await part(item!, "> .name > .bullet")).boundingBox())!
    const { mouse } = outline.page
    await mouse.click(x + 9, y + 9)
    await outline.page.waitForSelector(".project.root .content:focus")
    await mouse.down({ clickCount: 2 })
    await mouse.up({ clickCount: 2 })
  },
  arrow: async item => (await part(item!, "> .name > .expand")).click(),
  "double-arrow": async item => (await part(item!, "> .name > .expand")).click({ clickCount: 2 }),
  crumb: text => outline.page.locator(".breadcrumbs").getByText(text!, { exact: true }).click(),
  // The words after the verb are joined again, so "button Add an item" looks for the label "Add an
  // item". The match is exact because "Add an item after this list" contains the same words.
  button: (...label) => outline.page.getByRole("button", { name: label.join(" "), exact: true }).click(),
  "double-button": (...label) => outline.page.getByRole("button", { name: label.join(" "), exact: true }).dblclick(),
  below: () => outline.page.locator(".listEndSpacer").click({ position: { x: 200, y: 100 } }),
  back: () => outline.page.goBack(),
  type: text => outline.page.keyboard.type(text!),
  // Takes a single word, so a step presses one key or chord, such as Control+z.
  press: key => outline.press(key!),
  /** Longer than between the two clicks of a double click. */
  pause: () => outline.pause(400),
  // Waits until a closed list has taken the row out of the page. The item is named by its text
  // without the caret mark: b|c in the outline is "bc" here.
  gone: async item => (await name(item!)).waitFor({ state: "detached" }),
  async tick(item) {
    await (await part(item!, "> .name > .content")).evaluate((content: any) =>
      (globalThis as any)
        .ioc("undo")
        .batch.sync(() =>
          content.editor.item.setMetadata((draft: { layoutMode: string }) => (draft.layoutMode = "todo")),
        ),
    )
    await (await part(item!, "> .name .item-checkbox")).click()
  },

  /** No hand is quite still. */
  async "shaky-click"(item) {
    const { x, y, height } = (await (await name(item!)).boundingBox())!
    const { mouse } = outline.page
    // Aims four pixels above the row's lower edge and moves one pixel sideways while the button is
    // down, so the browser sees a tiny drag instead of a still click.
    await mouse.move(x + 100, y + height - 4)
    await mouse.down()
    await mouse.move(x + 101, y + height - 4)
    await mouse.up()
  },

  // Waits until the item is the page's root and holds the focus; otherwise the next gesture could
  // still meet the old page.
  async zoom(item) {
    await gestures.bullet!(item!)
    await outline.page.waitForSelector(`.project.root[projectid="${await outline.id(item!)}"] .content:focus`)
  },

  async drag(from, to) {
    // Both boxes are measured before the button goes down, since the rows may look different
    // during the drag.
    const [start, end] = [(await (await name(from!)).boundingBox())!, (await (await name(to!)).boundingBox())!]
    const { mouse } = outline.page
    await mouse.move(start.x + 4, start.y + start.height / 2)
    await mouse.down()
    // A short move within the first name starts the drag before the mouse leaves that row.
    await mouse.move(start.x + 8, start.y + start.height / 2)
    // Ends four pixels past the middle of the target in the direction of travel: above it for
    // "drag d b", below it for "drag a c". The six steps give the page moves to follow on the way.
    await mouse.move(end.x + 12, end.y + end.height / 2 + (end.y < start.y ? -4 : 4), { steps: 6 })
    await mouse.up()
  },
}

/**
 * Turns rows into tests. Steps are split at a comma with a space, then at spaces: "zoom b, click
 * d" calls zoom with b, then click with d. A verb that is not in gestures fails the test. Gestures
 * that read one word ignore further ones, so "type" can only type text without spaces.
 */
const table = (cases: [title: string, before: string, steps: string, after: string][]) =>
  test.each(cases)("%s", async (_title, before, steps, after) => {
    await outline.set(before)
    for (const step of steps.split(", ")) {
      const [verb, ...words] = step.split(" ")
      await gestures[verb!]!(...words)
    }
    // Asks again until the text matches, because folding and zooming may still be under way when
    // the last gesture returns.
    await vi.waitFor(async () => expect(await outline.show()).toBe(after))
    expect(await outline.mistakes()).toEqual([])
  })

describe("zooming", () => {
  // In the outlines, @ stands before the item that is the page, | is the caret and braces hold
  // children. Titles read on from one row to the next, so the order of the rows matters to the
  // reader.
  table([
    ["a bullet makes its item the page", "a{b{c}}", "zoom b", "a{@ b{|c}}"],
    ["two clicks are one", "a{b / c{d / word}}", "double-bullet c, type x", "a{b / @ c{x|d / word}}"],
    ["an item without children takes the caret itself", "a{b}", "zoom b", "a{@ |b}"],
    ["a crumb leads out", "a{b{@ c{d}}}", "crumb a", "@ a{|b{c{d}}}"],
    ["back returns to the caret", "a{b{c|}}", "zoom b, button Back", "a{b{c|}}"],
    ["and forward again", "a{b{c / d}}", "zoom b, click d, button Back, button Forward", "a{@ b{c / d|}}"],
    ["so do the browser's own buttons", "a{b{c|}}", "zoom b, back", "a{b{c|}}"],
  ])
})

describe("folding", () => {
  // A + marks a closed list. The cases tell where letters go after an arrow is clicked: without a
  // caret elsewhere they land at the start of the arrow's row, giving "xy|a"; with the caret in c
  // they stay there; with the caret inside the closed list they change nothing until it is open
  // again.
  table([
    ["the arrow opens", "+ a{b{c}} / d", "arrow a", "|a{b{c}} / d"],
    ["letters typed during the slide arrive", "a{b} / d", "arrow a, type xy", "+ xy|a{b} / d"],
    ["whoever writes elsewhere goes on there", "a{b} / c|d", "arrow a, type xy", "+ a{b} / cxy|d"],
    ["keys spare the list that is closed around the caret", "a{b|} / d", "arrow a, type xy", "+ a{b} / d"],
    ["opened again, it has the caret inside", "a{b|c} / d", "arrow a, pause, arrow a, type xy", "a{bxy|c} / d"],
    [
      "also when other lists were opened meanwhile",
      "a{b|c} / + d{e}",
      "arrow a, gone bc, arrow d, type q, pause, arrow a, type xy",
      "a{bxy|c} / d{e}",
    ],
    ["the arrow below an open note is hit", "a // 1\n2\n3| / b{c}", "arrow b", "a // 1\n2\n3| / + b{c}"],
    ["two clicks open everything below", "+ a{+ b{c}} / d", "double-arrow a", "|a{b{c}} / d"],
    ["or close it", "a{b{c}} / d", "double-arrow a", "+ |a{+ b{c}} / d"],
  ])
})

describe("selecting items", () => {
  // A * marks a selected item. An item is selected together with its children, so a drag from a to
  // the nested c marks only a.
  table([
    ["a drag across names", "a / b / c / d", "drag a c", "* a / * b / * c / d"],
    ["upwards too", "a / b / c / d", "drag d b", "a / * b / * c / * d"],
    ["takes whole parents", "a{b{c}} / d", "drag a c", "* a{b{c}} / d"],
    ["it may begin on a tag", "a / #b / c / d", "drag #b c", "a / * #b / * c / d"],
    ["Alt-clicks gather items", "a / b / c", "alt-click a, alt-click c", "* a / b / * c"],
    ["and let them go", "a / b", "alt-click a, alt-click a", "a / b"],
    ["Shift-click selects up to there", "a| / b / c / d", "shift-click c", "* a / * b / * c / d"],
    ["a second one moves the end", "a / b| / c / d", "shift-click d, shift-click a", "* a / * b / c / d"],
    ["a click ends the selection", "a / b", "alt-click a, click b", "a / b|"],
    ["a right click keeps it", "a / b", "alt-click a, right-click a", "* a / b"],
    ["a click on a selected bullet ends it, without zooming", "a / b", "alt-click a, bullet a", "a / b"],
  ])
})

describe("ticking a box", () => {
  // A ✓ marks a completed item. Typing xy afterwards shows who has the caret: the next row if
  // nobody else was writing, the writer's row if he was elsewhere, and nobody if his row is hidden
  // in a closed list.
  table([
    ["leads on to the next row", "a / b / c", "tick b, type xy", "a / ✓ b / xy|c"],
    ["from the row itself, too", "a / b| / c", "tick b, type xy", "a / ✓ b / xy|c"],
    ["leaves a writer where he is", "a / b / c|d", "tick a, type xy", "✓ a / b / cxy|d"],
    ["also below that row", "a{b|} / c", "tick a, type xy", "✓ a{bxy|} / c"],
    [
      "gives nobody the caret who has closed the list around his row",
      "a{b|} / c / d",
      "arrow a, tick c, type xy",
      "+ a{b} / ✓ c / d",
    ],
  ])
})

describe("beside the text", () => {
  // An opening bracket marks where selected text begins, with the caret at its end. Typing x after
  // a gesture proves that the caret is not merely drawn there but takes the keys.
  table([
    ["a click between two rows takes the lower one", "ab / cd", "click-above cd", "ab / |cd"],
    ["a click below an open note selects nothing", "a // 1\n2\n3| / b / c", "shaky-click b", "a // 1\n2\n3 / b| / c"],
    [
      "… and a double click the word there",
      "a // 1\n2\n3| / b / c / d",
      "double-click b",
      "a // 1\n2\n3 / [b| / c / d",
    ],
    [
      "… and the next click hits the row that it aims at",
      "a // 1\n2\n3| / b / c / d",
      "shaky-click b, shaky-click c, type x",
      "a // 1\n2\n3 / b / cx| / d",
    ],
    ["a click goes on writing in the last item", "a{b}", "below", "a{b|}"],
    ["the button adds an item", "a{b}", "button Add an item", "a{b} / |"],
    ["a double click on it adds one", "a{b}", "double-button Add an item, pause, type x", "a{b} / x|"],
    ["… and after a list", "a{b}", "double-button Add an item after this list, pause, type x", "a{b} / x|"],
    ["undo leads back from there", "a|b / c", "button Add an item, press Control+z, type x", "ax|b / c"],
    [
      "and from a row after a list",
      "a|b{c} / d",
      "button Add an item after this list, press Control+z, type x",
      "ax|b{c} / d",
    ],
    ["an empty page gets its first item", "a{@ b}", "below", "a{@ + b{|}}"],
  ])
})

describe("a link", () => {
  test("to an item zooms there", async () => {
    await outline.set("target{x} / see |")
    // The address ends in the last twelve characters of the item's id, and the space typed after
    // it completes the link.
    await outline.page.keyboard.type(`${outline.client.address}/#/${(await outline.id("target")).slice(-12)} `)
    // The second click of a double click would take the caret on the new page.
    await outline.page.locator(".contentLink").dblclick()
    await vi.waitFor(async () => expect(await outline.page.title()).toBe("target - Plorin"))
    await outline.press("'y'")
    // The y before x shows that the caret went to the target's first child. The pattern leaves the
    // end open, as the rest contains the link with an id that changes from run to run.
    expect(await outline.show()).toMatch(/^@ target{y\|x/)
  })

  test("that leads elsewhere opens another page", async () => {
    await outline.set('<a href="http://127.0.0.1:9/">there</a> / a|')
    // The wait starts before the click, or a page that opens quickly could be missed.
    const opened = outline.context.waitForEvent("page")
    await outline.page.locator(".contentLink").click()
    await (await opened).close()
  })

  test("whose item is gone offers to go as well", async () => {
    // No item in the outline has this id, so the click brings up a choice instead of zooming.
    // Unlinking keeps the text and drops only the link.
    await outline.set(`<a href="${outline.client.address}/#/0123456789ab">gone</a> / a`)
    await outline.page.locator(".contentLink").click()
    await outline.page.getByRole("button", { name: "Unlink" }).click()
    expect(await outline.show()).toBe("gone / a")
  })
})
