/*
 * Drives the bracket searches with key presses in a browser page and compares the outline's text
 * with what is expected. A single page serves all the tests, so each one first calls set with an
 * outline of its own. Keys then go in through press, and show reads the outline back, mostly by
 * polling, since lists and edits can arrive after the keys. The later tests open the same kind of
 * picker through the page's "inline-search" service instead of brackets.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// If openOutline fails there is nothing to close, and the optional call keeps a second error from
// covering the first.
afterAll(() => outline?.close())

const picker = () => outline.page.locator(".popper-container")
const entries = () => picker().locator(".locationEntry")

/** Without the addresses of links, the lists of backlinks and what is folded. */
const show = async () =>
  (await outline.show())
    .replace(/ href="[^"]*"|\+ /g, "")
    .replace(/\{[^{}/]*Backlink[^{}]*\{[^{}]*\}\}| \/ [^{}/]*Backlink[^{}]*\{[^{}]*\}/g, "")

/** Waits until the index has the outline's items. */
async function set(text: string) {
  await outline.set(text)
  // An undefined length fails the comparison and is polled again. Every outline passed to set must
  // therefore contain the word "target", or this wait runs out of time.
  await expect
    .poll(() =>
      outline.page.evaluate(
        async () => (await (globalThis as any).ioc("global-search").iterator("target").next()).value?.length,
      ),
    )
    .toBeGreaterThan(0)
}

// The columns are name, outline before, keys, and outline after. "|" is the caret, " / " starts
// the next item, " // " a note, and quoted keys are typed as text. For example, "x |" becomes "x
// [[|]]" after "[[", then "x [[targ|]]"; Enter replaces the whole pair with the link and puts a
// blank behind it.
test.each([
  ["the pair closes itself", "x|", "'[[a' Escape", "x[[a|]]"],
  ["the closing pair can be deleted", "x|", "'((' Delete Delete", "x((|"],
  ["a link takes the pair's place", "x |", "'[[targ' Enter", "x <a>target</a> |"],
  ["a sign that ends a word opens no tags", "F# #hob / |", "'[[F#' Enter", "F# #hob / <a>F# #hob</a> |"],
  ["a blank that is there stays the only one", "x | y", "'[[targ' Tab", "x <a>target</a> |y"],
  [
    "closing brackets that one types oneself are there once",
    "|",
    "'((so (they) say)) late' Enter 'x'",
    "((so (they) say)) late / x|",
  ],
  ["the opening pair takes the closing one along", "|y", "'[[a' Backspace Backspace Backspace 'x'", "x|y"],
  ["Enter leaves the pair closed", "x|y", "'[[a' Escape 'b' Enter 'c'", "x[[ab]] / c|y"],
  ["after Escape the list stays closed while one writes on", "x|", "'[[a' Escape 'b'", "x[[ab|]]"],
  ["whoever writes on between the closing brackets types both", "x|", "'((a b),' Enter 'c)'", "x((a b), / c)|"],
  ["whoever has closed half of a pair breaks the line there", "|", "'((a b)' Enter 'c)'", "((a b) / c)|"],
  ["a pair in a pair closes once, too", "|", "'[[ $((i)) -eq 0 ]]; x' Enter 'y'", "[[ $((i)) -eq 0 ]]; x / y|"],
  ["Enter leaves both", "|", "'[[a ((b' Escape Enter 'c'", "[[a ((b))]] / c|"],
  ["and Escape closes both lists", "|", "'[[a ((b' Escape 'c' Enter 'd'", "[[a ((bc))]] / d|"],
  ["the outer pair outlives the inner one", "|", "'[[a ((' Backspace Backspace 'b]] c'", "[[a b]] c|"],
  ["brackets of different partners hold code", "f((a) or| (b)) c", "Enter", "f((a) or / | (b)) c"],
  ["so do those of a call", "if ((a =| b()) or c)", "Enter", "if ((a = / | b()) or c)"],
  ["and a condition of the shell", "if (( a or| b )) c", "Enter", "if (( a or / | b )) c"],
  [
    "and of an assignment in a condition",
    "while ((c = get(x)| or go())) d",
    "Enter",
    "while ((c = get(x) / | or go())) d",
  ],
  ["and what was typed to its end", "|", "'f((a, b))' ArrowLeft ArrowLeft 'c' Enter", "f((a, bc / |))"],
  ["and an index", "|", "'x[[i]]' ArrowLeft ArrowLeft 'j' Enter", "x[[ij / |]]"],
  ["what the next line closes is its own", "x // |\nf(g(a))", "'((b' Escape", "x // ((b|))\nf(g(a))"],
  ["the caret between two pairs is in neither", "((a)) x| ((b))", "'y' Enter", "((a)) xy / | ((b))"],
  ["a mirror replaces an empty item", "|", "'((targ' Enter", "target|"],
  ["a mirror follows an item with text", "x|", "'((targ' Enter", "x / target|"],
  ["also once a typo in front is mended", "x|", "'((tar' Home 'y' End ArrowLeft ArrowLeft 'g' Enter", "yx / target|"],
  ["a mirror made in a note spares the name", "x // n|", "Backspace '((targ' Enter", "x / target|"],
  [
    "what was typed in the name spares code in the note",
    "x| // f((a)) b",
    "'((' Backspace Backspace Shift+Enter Home ArrowRight ArrowRight ArrowRight Enter",
    "x // f((\n|a)) b",
  ],
  ["a mirror stays among search results", "x|", "Escape 'x' Enter Tab End '((targ' Enter", "x / target|"],
  ["a mirror spares a note", "| // note", "'((targ' Enter", " // note / target|"],
])("%s", async (_name, before, keys, after) => {
  // The extra item gives each search something to find and satisfies the wait in set.
  await set(`target / ${before}`)
  await outline.press(keys)
  await expect.poll(show).toBe(`target / ${after}`)
  // The count doesn't wait, so a row also fails if its list is still open once the text is right.
  expect(await picker().count()).toBe(0)
})

test("after an undo, the list comes with the next letters", async () => {
  await set("target / |")
  await outline.press("'((targ' Enter")
  await expect.poll(show).toBe("target / target|")
  await outline.press("Control+z 'et'")
  // Undo brings back "((targ))" with the caret before the closing pair, so "et" completes the
  // word.
  expect(await show()).toBe("target / ((target|))")
  // Enter mirrors only if the list is open, and the mirror search doesn't open for pairs it takes
  // for old ones. The pair must still be known as typed after undo, by its item and its count.
  await outline.press("Enter")
  await expect.poll(show).toBe("target / target|")
})

test("the list follows a syllable that changes while it is composed", async () => {
  await set("target 한국 / x |")
  await outline.press("'[['")
  // The caret may stay in place while the syllable changes, so the list depends on the input hook,
  // which reports composed input as a caret move.
  await outline.compose(["ㅎ", "하", "한"])
  await expect.poll(() => entries().allInnerTexts()).toEqual([expect.stringContaining("한국")])
  await outline.compose([], "한")
})

test("the matched word of a long name shows, and the list stays in a low window", async () => {
  await outline.page.setViewportSize({ width: 1000, height: 420 })
  await set(
    `${Array(9)
      .fill(`${"word ".repeat(99)}target`)
      .join(" / ")} / x|`,
  )
  await outline.press("' [[target'")
  const match = entries().first().locator("b")
  await match.waitFor()
  // A clipped word still has a rectangle. Asking which element lies at its centre tells whether it
  // can be seen there; outside the window the answer is null, which counts as not painted.
  const isPainted = (match: Element) => {
    const { x, y, width, height } = match.getBoundingClientRect()
    return match.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }
  await expect.poll(() => match.evaluate(isPainted)).toBe(true)
  await expect.poll(async () => (await picker().boundingBox())!.y).toBeGreaterThan(0)
  // The page is shared, so the tests that follow get a higher window again.
  await outline.page.setViewportSize({ width: 1000, height: 800 })
})

test("a new item goes into Notes, made once; all of it is one step of undo", async () => {
  await set("target / |")
  await outline.press("'[[a<b' Enter")
  await expect.poll(show).toBe("target / <a>a&lt;b</a> | / Notes{a&lt;b{}}")
  // Creating the item and inserting the link happen in one changeOutline call, so a single undo
  // must take back both, Notes included.
  await outline.press("Control+z")
  expect(await show()).toBe("target / [[a&lt;b|]]")

  await outline.press("Control+y End '[[second' Enter")
  await expect.poll(show).toContain("<a>second</a> | / Notes{second{} / a&lt;b{}}")
  // The second new item must go into the Notes that the first one made.
  expect((await show()).match(/Notes/g)).toHaveLength(1)
})

test("a second search chooses the new item's parent, and Escape leads back step by step", async () => {
  await set("target / |")
  await outline.press("'[[new'")
  await picker().getByText("No matching locations found").waitFor()
  await outline.press("ArrowUp Enter 'x' Escape")
  await picker().getByText("link to").waitFor()
  // The "x" went into the second search, so the outline's text is unchanged.
  expect(await show()).toBe("target / [[new|]]")
  await picker().getByText("No matching locations found").waitFor()
  // The editor has no caret while the second search is in use. The link still replaces "[[new]]"
  // because the target keeps its last match.
  await outline.press("ArrowUp Enter 'targ' Enter")
  await expect.poll(show).toBe("target{new{}} / <a>new</a> |")
})

/** Opens move-to for the item with the caret. */
const moveTo = () =>
  outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const { root, item } = ioc("caret").current.editor
    // The callback runs in the page and can't use variables of the test. The call returns once the
    // picker is asked for, without waiting for a choice.
    ioc("inline-search").execute(root, item, { onSelect: (parent: any) => parent.moveUnder([item], 0) })
  })

test("a caller that offers places hears when none is chosen", async () => {
  await set("target / moved|")
  // Not awaited yet: the promise settles only when the picker calls onClose, which takes the
  // Escape below.
  const closed = outline.page.evaluate(() => {
    const { root, item } = (globalThis as any).ioc("caret").current.editor
    return new Promise(onClose => (globalThis as any).ioc("inline-search").execute(root, item, { onClose }))
  })
  await picker().waitFor()
  await outline.press("Escape")
  await closed
  expect(await picker().count()).toBe(0)
})

test("move-to lists five results and more on request, never the item itself", async () => {
  await set(`${Array.from({ length: 12 }, (_, n) => `target ${n}`).join(" / ")} / target self|`)
  await moveTo()
  await outline.press("'target'")
  for (let count = 0; count < 12; count = await entries().count()) {
    await picker().getByText("More results").waitFor()
    // Only the first round checks the page size; the later ones click on until all twelve are
    // listed.
    if (count === 0) expect(await entries().count()).toBe(5)
    await picker().getByText("More results").click()
  }
  expect(await entries().count()).toBe(12)
  // "target self" matches the search as well, so its absence shows that the moved item is left out
  // on purpose.
  expect(await picker().innerText()).not.toContain("self")
  // Of "target 0" to "target 11", only one contains a 7.
  await outline.press("' 7' Enter")
  await expect.poll(show).toContain("target 7{target self}")
  expect(await picker().count()).toBe(0)
})

test("moving to Notes makes it first; older recent places keep their order and the ten newest stay", async () => {
  const names = [..."abcdefghij"]
  await set(`${names.join(" / ")} / target / moved|`)
  await moveTo()
  await outline.press("Enter")
  await expect.poll(show).toContain("Notes{moved}")

  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const { root } = ioc("item")
    // The larger number is the more recent use: "a" gets 100 and "j" gets 91.
    const uses = root.children.slice(0, 10).map((item: any, place: number) => [item.id, 100 - place])
    ioc("undo").batch.sync(() =>
      root.setMetadata((draft: any) => {
        delete draft._recentlySavedTo
        // Replacing the whole map also drops the move to Notes above, which is why Notes isn't in
        // the list expected below.
        draft.recentlySavedTo = Object.fromEntries(uses)
      }),
    )
  })
  await outline.press("Control+Home '[[zz'")
  // Without a choice of parent, the new item would go to the most recent place, "a".
  await picker().getByText("New “zz” in: a").waitFor()
  await picker().getByText("New “zz” in…").click()
  await outline.press("'target' Enter")
  // The next "[[" must open a new list, and its entries must not be read from the old one.
  await picker().waitFor({ state: "detached" })
  await outline.press("'[['")
  const listed = async () => (await entries().allInnerTexts()).map(text => text.split("\n")[0])
  // "target" was just used and leads. The link to "zz" was typed in front of "a", which now reads
  // "zz a". With "b" to "i" that makes ten, so "j", the oldest, drops out.
  await expect.poll(listed).toEqual(["target", "zz a", ...names.slice(1, 9)])
})
