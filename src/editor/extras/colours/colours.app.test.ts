/*
 * Drives the colour features in a running outline by keyboard and mouse, then compares the
 * outline's markup and the computed styles with what is expected. The tests share one page, so
 * settings such as the theme or the root's metadata carry over from one to the next; tests that
 * depend on the latest colour or on stored tag colours write them first. In the outline strings
 * `|` is the caret, `[` the other end of a selection, ` / ` divides items, `//` begins a note and
 * `*` marks a selected item.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { dateMarkup } from "../../../testing/app/dates"
import { checkKeys } from "../../../testing/app/key-case"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// If opening failed there is no outline, and the optional call keeps a second error from covering
// the first.
afterAll(() => outline?.close())

const span = (name: string, text: string) => `<span class="colored ${name}">${text}</span>`
/**
 * Both are the combinations registered for platforms other than macOS.
 */
const SHORTCUT = "Control+Shift+H"
const PICKER = "Control+Alt+h"

/**
 * Assigns whole fields of the main root: `color: {}` drops every stored tag colour, while fields
 * that aren't named stay. The values travel as an argument, since a function evaluated in the page
 * can't see the test's variables.
 */
const setRootMetadata = (values: object) =>
  outline.page.evaluate(values => {
    const { ioc } = globalThis as any
    ioc("undo").batch.sync(() => ioc("item").root.setMetadata((draft: object) => void Object.assign(draft, values)))
  }, values)
/**
 * Gives one value for each match in document order, so the expectations also check how many
 * elements there are.
 */
const style = (selector: string, property: string) =>
  outline.page
    .locator(`.page ${selector}`)
    .evaluateAll((all, property) => all.map(one => getComputedStyle(one).getPropertyValue(property)), property)

async function chooseTheme(name: string) {
  await outline.page.evaluate(`ioc("settings:dialog")()`)
  await outline.page.getByRole("button", { name: "Theme" }).click()
  await outline.page.getByRole("menuitem", { name, exact: true }).click()
  await outline.page.getByRole("button", { name: "Close" }).click()
  // Waits until the dialog is gone, so that the next keys reach the outline.
  await outline.page.locator(".dialog-box").waitFor({ state: "detached" })
}

// Without a latest colour the shortcut opens the pickers, at red or at the colour that the text has.
test.each([
  ["colours text", "[ab|c", "Enter", `${span("c-red", "ab|")}c`],
  [
    "highlights it in place of that",
    span("c-red", "[a|b"),
    "ArrowDown Space",
    span("bc-red", "a|") + span("c-red", "b"),
  ],
  ["takes the marked colour away", span("c-sky", "[a|b"), "Enter", `a|${span("c-sky", "b")}`],
  ["removes colours", `[a${span("c-sky", "b|")}`, "ArrowLeft Enter", "ab|"],
  ["colours what is typed next", "a|", "Tab Enter 'bc'", `a${span("c-orange", "bc|")}`],
  ["leaves the text at Escape, and what is typed next doesn't replace it", "a[b|", "Escape", "a|b"],
])("the picker %s", async (_name, before, keys, after) => {
  await setRootMetadata({ latestColor: null })
  await outline.set(before)
  // The keys count from the swatch that has the focus at opening. For "removes colours" the
  // selection is only partly sky, so that is red, and ArrowLeft reaches "remove color". For
  // "highlights it in place of that" it is the red of the text row, and ArrowDown goes to the red
  // of the highlights.
  await outline.press(`${SHORTCUT} ${keys}`)
  expect(await outline.show()).toBe(after)
  expect(await outline.mistakes()).toEqual([])
})

test("a date that the text begins with takes the colour, too", async () => {
  const date = dateMarkup(new Date(2099, 0, 6))
  await setRootMetadata({ latestColor: null })
  await outline.set(`|${date} b`)
  await outline.press(`Control+a ${SHORTCUT} Enter`)
  // Where the caret ends up doesn't matter here.
  expect((await outline.show()).replace("|", "")).toBe(span("c-red", `${date} b`))
})

test("selected items are coloured whole, by mouse; the shortcut then repeats the colour, which undo doesn't forget", async () => {
  await setRootMetadata({ latestColor: null })
  await outline.set("a| // n / b / c")
  await outline.press(`Shift+ArrowDown Shift+ArrowDown ${SHORTCUT}`)
  // The first click already chooses and closes the picker, so the second one meets whatever is
  // there afterwards. The items must stay coloured and selected all the same.
  await outline.page.locator(".picker-text").getByTitle("Red").dblclick({ delay: 60 })
  expect(await outline.show()).toContain(`* ${span("c-red", "a")} // ${span("c-red", "n")} / * ${span("c-red", "b")}`)
  await outline.press("Control+z")
  expect(await outline.show()).not.toContain("colored")
  // Puts the caret into the last item, which leaves plain text editing for the check below.
  await outline.page.click(".page .content >> text=c >> nth=-1")

  // No Enter follows the shortcut: undo took the colour off the items but left it as the latest
  // one, so it is applied without the pickers.
  await checkKeys(outline, { before: "[a|b", keys: SHORTCUT, after: `${span("c-red", "a|")}b` })
  expect(await style(".c-red", "color")).toEqual(["rgb(224, 36, 36)"])
  await chooseTheme("Dark")
  await expect.poll(() => style(".c-red", "color")).toEqual(["rgb(249, 128, 128)"])
  // The later tests compare colours of the default theme.
  await chooseTheme("Default")
})

test("a tag has its colour in every spelling, after a reload too; a stored tag brings no rules of its own", async () => {
  // The key is in lower case because the style sheet skips any other. It holds a quote, brackets
  // and braces that would end the selector if they were written as they are.
  await setRootMetadata({ color: { tags: { '#x"]) {} .content { display: none } :is([a="': 0 } } })
  await outline.set("#Big / #big #other|")
  await outline.page.hover("text=Big")
  await outline.page.getByRole("button", { name: "Tag color" }).click()
  await outline.page.getByTitle("Green").click()
  await outline.page.mouse.move(0, 700)
  expect(await outline.show()).toBe("#Big / #big #other|")
  await outline.served()
  await outline.reload()
  const green = "rgb(188, 240, 218)"
  // Both spellings share the entry "#big"; the tag without an entry keeps a transparent
  // background.
  expect(await style(".contentTag", "background-color")).toEqual([green, green, "rgba(0, 0, 0, 0)"])
})

test("the pickers open by keyboard also after a first colour: for text, for selected items, and for the tag at the caret", async () => {
  // With a latest colour set, the plain shortcut would apply it at once; these keys have to open
  // the pickers regardless. The empty `color` removes the tag colours of the test before.
  await setRootMetadata({ latestColor: { attribute: 9, value: 0 }, color: {} })
  await outline.set("[a|b")
  await outline.press(`${PICKER} ArrowRight Enter`)
  expect(await outline.show()).toBe(`${span("c-orange", "a|")}b`)

  await outline.set("#one #t|wo")
  // The caret is inside "#two", so the popup is the tag's. Opening it again after Escape shows
  // that the caret has come back to the same place.
  await outline.press(`${PICKER} Escape ${PICKER} ArrowRight Enter`)
  // The colour of a tag is kept in the root's metadata, so the text itself doesn't change.
  expect(await outline.show()).toBe("#one #t|wo")
  expect(await style(".contentTag", "background-color")).toEqual(["rgba(0, 0, 0, 0)", "rgb(252, 217, 189)"])

  await outline.set("#a| / b")
  await outline.press(`Shift+ArrowDown Shift+ArrowDown ${PICKER} Enter`)
  // Selected items take precedence over the tag at the caret: "#a" gets a text colour like any
  // other text.
  expect(await outline.show()).toBe(`* ${span("c-red", "#a")} / * ${span("c-red", "b")}`)
  await outline.press("ArrowDown")
})

test("a colour for text that another device has deleted meanwhile is no mistake", async () => {
  const errors: Error[] = []
  // Collects uncaught errors of the page, which wouldn't fail the test by themselves.
  outline.page.on("pageerror", error => errors.push(error))
  await outline.set("a / [b|")
  await outline.served()
  await outline.press(PICKER)
  // Deletes the item through another client while the picker for its text is open.
  await outline.client.push([["delete", { projectid: await outline.id("b") }]])
  await expect.poll(() => outline.show()).toBe("a")
  await outline.press("Enter")
  expect([await outline.show(), errors]).toEqual(["a|", []])
})

test("operators find colours", async () => {
  await outline.set(`${span("c-red", "a")} / b // ${span("c-sky", "n")} / ${span("bc-sky", "c")} / d`)
  // The names of the found items, joined without a separator. "text:colored" finds b through its
  // note, and the unknown colour finds nothing.
  const found = {
    "text:red": "a",
    "text:colored": "ab",
    "text:highlighted": "c",
    "highlight:sky": "c",
    "text:mauve": "",
  }
  for (const [query, names] of Object.entries(found)) {
    await outline.page.evaluate(query => (globalThis as any).ioc("search").search(query), query)
    const rows = outline.page.locator(".page .project.matches > .name > .content")
    await expect.poll(async () => (await rows.allInnerTexts()).join(""), { message: query }).toBe(names)
  }
})
