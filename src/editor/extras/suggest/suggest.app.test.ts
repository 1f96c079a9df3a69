/*
 * Drives the suggest service in a running app through key presses, then compares the outline's
 * text and caret with what is expected. One page serves all the tests, so each sets its own text,
 * arms an input and only then types. In the notation a bar is the caret and a slash parts two
 * items.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/** Turns the "%" before the caret into an input whose options are fruit. A chosen one takes its place. */
async function arm(rules: object = {}) {
  await outline.press("'%'")
  // The callback runs inside the page, and functions can't be passed to it: the rules are plain
  // data, while search, select and disarm are made there.
  await outline.page.evaluate(rules => {
    const scope = globalThis as any
    const { editor, symbol } = scope.ioc("caret").current
    const option = (name: string) => ({
      name,
      disabled: name === "almond",
      select({ node }: { node: HTMLElement }) {
        // The start is read while the node is still in the text. Behind "a " it is 2, so choosing
        // "apple" puts the caret at 7.
        const { start } = editor.rangeOf(node)
        node.replaceWith(name)
        editor.setCaret(start + name.length)
      },
    })
    const fruit = ["apple", "almond", "apricot", "梨"]
    // The term "%a" loses its prefix and finds apple, almond and apricot. Almond is disabled, so
    // one ArrowDown leads from apple to apricot.
    const search = ({ term }: { term: string }) => [
      { name: "Fruit", options: fruit.filter(name => name.startsWith(term.slice(1))).map(option) },
    ]
    scope.ends = 0
    const disarm = () => {
      scope.ends += 1
      editor.refresh()
    }
    scope.ioc("suggest").for(symbol.prev, { prefix: "%", ...rules, disarm, options: { search } })
  }, rules)
  // Keys pressed before the menu has an active entry could miss it.
  await outline.page.waitForSelector(".suggestMenu .active")
}

test.each([
  ["Enter chooses, and doesn't split", {}, "'apr' Enter", "x / a apricot|z"],
  ["Tab chooses, and doesn't indent", {}, "'a' Tab", "x / a apple|z"],
  ["arrows skip what is disabled", {}, "'a' ArrowDown Enter", "x / a apricot|z"],
  ["arrows wrap around", {}, "ArrowUp Enter", "x / a 梨|z"],
  ["Escape leaves the text", {}, "'ap' Escape", "x / a %ap|z"],
  ["the right arrow leaves at the end", {}, "'ap' ArrowRight", "x / a %apz|"],
  ["the caret leaves", {}, "'ap' Home", "x / |a %apz"],
  ["the prefix is deleted", {}, "'a' Backspace Backspace 'b'", "x / a b|z"],
  ["a blank ends a solid input", { solid: true }, "'a b'", "x / a %a b|z"],
  ["no result ends a strict input", { strict: true }, "'q'", "x / a %q|z"],
  ["Enter without a menu splits the item", {}, "'q' Enter", "x / a %q / |z"],
])("%s", async (_name, rules, keys, after) => {
  await outline.set("x / a |z")
  await arm(rules)
  await outline.press(keys)
  await expect.poll(() => outline.page.evaluate("ends")).toBe(1)
  expect(await outline.show()).toBe(after)
  expect(await outline.page.locator(".suggestMenu").count()).toBe(0)
  expect(await outline.mistakes()).toEqual([])
})

test("the input outlives a save, and searches for a composed word once it is complete", async () => {
  await outline.set("a |")
  await arm({ strict: true })
  await outline.show()
  // Neither intermediate word begins a fruit's name, so a search during the composition would end
  // this strict input.
  await outline.compose(["な", "なし"], "梨")
  await expect.poll(() => outline.page.locator(".suggestMenu .menuItem").allInnerTexts()).toEqual(["梨"])
  // Safari reports the key that has ended the word only now.
  const devtools = await outline.devtools()
  await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Enter", windowsVirtualKeyCode: 229 })
  expect(await outline.page.evaluate("ends")).toBe(0)
})
