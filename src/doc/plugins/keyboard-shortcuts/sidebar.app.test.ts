/*
 * Holds the shortcut card to its word: the labels are read from the drawn card, pressed as
 * written, and the outcome is compared with a table of cases. This happens once for each of three
 * user agents, since the labels may differ by system. The cases of one system share a page, so a
 * case that leaves something switched or open has to undo it. Two further tests open pages of
 * their own and follow the margin that the page leaves for the card.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

/**
 * In the outlines, "|" is the caret, "[" the other end of a selection, braces hold children and
 * "/" parts siblings. In front of an item, "@" marks the one zoomed into, "+" a collapsed one and
 * "✓" a completed one.
 */
interface Case {
  before: string
  /** The outline afterwards, or a question to the page that has to turn true. */
  after: string | ((outline: OutlinePage) => Promise<boolean>)
  /** Keys that put the page back as it was. "again" stands for the shortcut itself. */
  leave?: string
  /** The service of the plug-in that answers the key, where a build may be without it. */
  needs?: string
}

/**
 * Answers at once without waiting, so the callers poll it. Taking the first match keeps a selector
 * with several matches from throwing.
 */
const shows = (selector: string) => (outline: OutlinePage) => outline.page.locator(selector).first().isVisible()
/**
 * Also true when nothing matches the selector.
 */
const hides = (selector: string) => async (outline: OutlinePage) => !(await shows(selector)(outline))
/**
 * The type is the stored layout mode, which differs from the label: "Bullet" is kept as "bullets".
 */
const becomes = (type: string, needs: string): Case => ({
  before: "a|",
  needs,
  // Asks the server's data rather than the page, so the change has to be saved first. An item
  // without metadata gives undefined, which equals no type.
  async after(outline) {
    await outline.served()
    const { rootProjectChildren } = (await outline.client.data()).projectTreeData.mainProjectTreeInfo
    return rootProjectChildren[0].metadata?.layoutMode === type
  },
})

/**
 * Keys are the names on the card, in the card's order.
 */
const cases: Record<string, Case> = {
  "Zoom in": { before: "a|{b}", after: "@ a{|b}" },
  "Zoom out": { before: "@ a{b|}", after: "|a{b}" },
  Expand: { before: "+ a|{b}", after: "a|{b}" },
  Collapse: { before: "a|{b}", after: "+ a|{b}" },
  Indent: { before: "a / b|", after: "a{b|}" },
  Outdent: { before: "a{b|}", after: "a / b|" },
  "Move up": { before: "a / b|", after: "b| / a" },
  "Move down": { before: "a| / b", after: "b / a|" },
  "Add a note": { before: "a|", after: shows(".notes > .content:focus") },
  Complete: { before: "a| / b", after: "✓ a / |b" },
  Duplicate: { before: "a|", after: "a / |a #copy" },
  Delete: { before: "a / b|", after: "a|" },
  Search: { before: "a|", after: shows(".header input:focus"), leave: "again" },
  "Show/hide completed": { before: "✓ a / b|", after: hides(".project.done"), leave: "again" },
  "Star page": { before: "@ a{b|}", after: shows("[aria-label=Unstar]"), leave: "again" },
  "Navigate home": { before: "@ a{b|}", after: shows(".mainTreeRoot.selected") },
  "Switch between pages": { before: "a|", after: shows("input:focus"), leave: "Esc" },
  "Or link selected text": { before: "[a|", after: shows(".flyout input"), leave: "Esc", needs: "link:editor" },
  Bold: { before: "[a|", after: "[<b>a|</b>" },
  Italic: { before: "[a|", after: "[<i>a|</i>" },
  Underline: { before: "[a|", after: "[<u>a|</u>" },
  "Toggle this sidebar": { before: "a|", after: hides(".right-bar aside"), leave: "again" },
  "Copy mirror(s) to paste": { before: "a|", after: shows("text=Mirror(s) copied") },
  "Jump to previous sibling": { before: "a{b} / @ c|{d}", after: "@ a{|b} / c{d}" },
  "Jump to next sibling": { before: "@ a|{b} / c{d}", after: "a{b} / @ c{|d}" },
  "Explode tags": { before: "a #tag / b|", after: hides(".contentTag") },
  Bullet: becomes("bullets", "item-type-picker:bullet"),
  "To do": becomes("todo", "item-type-picker:todo"),
  "Heading 1": becomes("h1", "item-type-picker:h1"),
  "Heading 2": becomes("h2", "item-type-picker:h2"),
  Paragraph: becomes("p", "item-type-picker:p"),
}

/**
 * The modifier signs bring their own "+", because a label sets them right before the key. "Ctrl"
 * has none here, as its label already contains it.
 */
const keyNames: Record<string, string> = {
  "⌘": "Meta+",
  "⇧": "Shift+",
  "⎇": "Alt+",
  "↵": "Enter",
  "⇥": "Tab",
  "⌫": "Backspace",
  "→": "ArrowRight",
  "←": "ArrowLeft",
  "↑": "ArrowUp",
  "↓": "ArrowDown",
  "?": "Shift+Slash",
  Ctrl: "Control",
  Esc: "Escape",
}

/** Does what the label says, as a reader of it would. */
async function follow({ page }: OutlinePage, label: string) {
  // The words are tried before single characters, or "Ctrl" would be taken letter by letter. "⌘⇧K"
  // becomes "Meta+Shift+K" and then "Meta+Shift+k"; a capital would be sent as an upper-case key
  // even without Shift.
  const keys = label.replace(/Ctrl|Esc|./gu, key => keyNames[key] ?? key).replace(/\+[A-Z]$/, key => key.toLowerCase())
  const [modifier, click] = keys.split("+click")
  if (click) await page.locator(".contentTag").click({ modifiers: [modifier as "Alt"] })
  else await page.keyboard.press(keys)
}

describe.each(["X11; Linux x86_64", "Windows NT 10.0; Win64; x64", "Macintosh; Intel Mac OS X 10_15_7"])(
  "the listed keys work on %s",
  system => {
    let outline: OutlinePage
    let labels: Record<string, string>

    beforeAll(async () => {
      const userAgent = `Mozilla/5.0 (${system}) AppleWebKit/537.36 Chrome/156.0.0.0 Safari/537.36`
      outline = await openOutline("a|", { userAgent })
      await outline.press("Control+/")
      await outline.page.locator(".right-bar aside").waitFor()
      // The element after the name is the shortcut. A second line of help comes after that and is
      // left out.
      labels = await outline.page.$$eval(".right-bar dt", names =>
        Object.fromEntries(names.map(name => [name.textContent, name.nextElementSibling!.textContent])),
      )
      // Fails for a row without a case, a case without a row, and a different order.
      expect(Object.keys(labels)).toEqual(Object.keys(cases))
    })
    // The page is undefined if opening it failed, and that first error should be the one reported.
    afterAll(() => outline?.close())

    test.for(Object.entries(cases))("%s", async ([name, { before, after, leave, needs }], { skip }) => {
      // Skipped where the service isn't registered, since no one would answer the key.
      if (needs) skip(await outline.page.evaluate(key => !(globalThis as any).ioc.maybe(key), needs))
      const isThere = async () => (typeof after === "string" ? (await outline.show()) === after : after(outline))
      await outline.set(before)
      // The outcome must not be there beforehand, or the case would pass without the key doing
      // anything.
      await expect.poll(isThere).toBe(false)
      await follow(outline, labels[name]!)
      // Polls the outline itself rather than a yes or no, so a failure prints what was there
      // instead.
      if (typeof after === "string") await expect.poll(() => outline.show()).toBe(after)
      else await expect.poll(isThere).toBe(true)
      // Toggles are pressed a second time and open inputs closed, so the next case starts from the
      // same page.
      if (leave) await follow(outline, leave === "again" ? labels[name]! : leave)
    })
  },
)

// The margin goes 0, 256, 18, 0, 18, 256 and, in print, 0 again. The second 18 shows that the
// collapsed state was kept while the card was off.
test("the page makes room for the sidebar, which stays collapsed while it is switched off", async () => {
  const outline = await openOutline("a|")
  const margin = () => expect.poll(() => outline.page.evaluate(() => getComputedStyle(document.body).paddingRight))
  await margin().toBe("0px")
  await outline.press("Control+/")
  await margin().toBe("256px")
  await outline.page.getByRole("heading", { name: "Keyboard Shortcuts" }).click()
  await margin().toBe("18px")
  await outline.press("Control+/")
  await margin().toBe("0px")
  await outline.press("Control+/")
  await margin().toBe("18px")
  await outline.page.getByRole("button", { name: "Show the shortcuts" }).press("Enter")
  await margin().toBe("256px")
  await outline.page.emulateMedia({ media: "print" })
  await margin().toBe("0px")
  await outline.close()
})

// At first 740 - 256 = 484 pixels are left and the card opens. The pinned bar takes 296 more,
// which leaves 188, less than the 240 required, and the card collapses by itself.
test("the sidebar gives way to a pinned left bar where there is no room for both", async () => {
  const outline = await openOutline("a|", { device: { viewport: { width: 740, height: 600 } } })
  const { page } = outline
  const handle = (name: string) => page.getByRole("button", { name })
  await outline.press("Control+/")
  await handle("Slide the shortcuts away").waitFor()
  await page.locator(".leftBarToggle").click()
  // Whoever wants it back has it over the page.
  await handle("Show the shortcuts").click()
  await handle("Slide the shortcuts away").waitFor()
  const width = await page.locator(".pageContainer").evaluate(element => element.clientWidth)
  // Though the card is open again, the page has given up only the collapsed width: 740 - 296 - 18
  // = 426.
  expect(width).toBe(740 - 296 - 18)
  await outline.close()
})
