/*
 * Tries out mentions with two users in the running app: Ann types, and Bob, with whom she shares a
 * list, is the one she mentions. Most tests empty Ann's line, type keys into it and compare the
 * stored markup, in which a mention is shortened to a readable mark. They share both pages and run
 * in order, so what one leaves behind, such as an invited participant or an enabled feature, is
 * there for the next.
 */
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"
import { shareFirstItem } from "../../../testing/app/shared-list"

let ann: OutlinePage
let bob: OutlinePage
let bobsId: number
/** It looks like markup, a tag, an address and a phone number, and must be none of them. */
const BOB = "Bob <i>#x b@example.org 555-123-4567"

const { poll } = expect
/**
 * A locator is looked up anew at each use, so it still finds the row after a redraw.
 */
const line = ({ page }: OutlinePage) => page.locator(".page .project .project .project > .name > .content").first()
const chip = () => line(ann).locator("mention")

beforeAll(async () => {
  ann = await openOutline("list{line} / @home @homework")
  bob = await openOutline("own", { fullName: BOB })
  bobsId = (await bob.client.data()).user.id
  await shareFirstItem(ann, bob)
  await ann.page.waitForFunction(
    id => document.querySelector<any>(".page .project .project .content").editor.item.metadata.participants[id],
    bobsId,
  )
})
afterAll(() => Promise.all([ann.close(), bob.close()]))

/** Enter is meant for the menu, which is drawn a moment after the "@". */
async function press(keys: string) {
  for (const part of keys.split(/(?=Enter)/)) {
    if (part.startsWith("Enter")) await ann.page.locator(".suggestMenu .menu").waitFor()
    await ann.press(part)
  }
}

/**
 * Puts the line into a known state through the item itself, with the caret at its end.
 */
async function begin(markup = "") {
  await ann.page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await line(ann).evaluate((content: any, markup) => {
    ;(globalThis as any).ioc("undo").batch.sync(() => content.editor.item.applyLocalEdit(markup))
  }, markup)
  // The edit has to be saved before typing starts, so that the two don't mix.
  await ann.served()
  // Far to the right of the short text, which sets the caret at the end. A click on a chip would
  // start a search instead.
  await line(ann).click({ position: { x: 550, y: 10 } })
}

/** The stored name, with "[bob]" or "[me]" for a mention. */
async function stored() {
  // Read from the item, not from the screen, so the name drawn in the chip doesn't show up. Only a
  // mention with numeric id, author and time is shortened; a malformed one stays as markup.
  const markup: string = await line(ann).evaluate((content: any) => content.editor.item.name)
  return markup.replace(/<mention class="mention" id="(\d+)" by="\d+" ts="\d+"> <\/mention>/g, (_, id) =>
    Number(id) === bobsId ? "[bob]" : "[me]",
  )
}

// biome-ignore format: a table
test.each([
  ["at the start, with a blank after it", "'@b' Enter 'hi'", "[bob] hi"],
  ["after a letter at the end, set off by a blank", "'hi@' Enter 'x'", "hi [bob] x"],
  ["in the middle, and typing goes on behind it", "'a z' ArrowLeft ArrowLeft ' @' Enter 'x'", "a [bob] x z"],
  ["never between two letters", "'az' ArrowLeft '@b'", "a@bz"],
  ["oneself by 'me'", "'@me' Enter", "[me] "],
  ["a known tag as plain text", "'@ho' Enter 'x'", "@home x"],
  ["a known tag typed in full stays as it is", "'@home' Tab 'x'", "@homex"],
  ["the next letter offers longer ones again", "'@homew' Enter 'x'", "@homework x"],
  ["takes the format that was chosen for it", "Control+b '@zed' Control+b ' x'", "<b>@zed</b> x"],
  ["a blank ends the input", "'@ b'", "@ b"],
  ["a term that fits nothing stays as typed", "'@zebra x'", "@zebra x"],
  ["deleting in a tag offers again, from where the caret is", "'@bxb ' ArrowLeft ArrowLeft Backspace 'o' Enter", "[bob] "],
  ["Backspace takes the whole chip", "'a @' Enter Backspace Backspace 'x'", "a x"],
  ["the text is read again at every letter, and the name stays out of it", "'@' Enter 'a b #c '", "[bob] a b #c "],
])("a mention: %s", async (_name, keys, after) => {
  await begin()
  await press(keys)
  // Polled, because the item gets the typed text with a delay.
  await poll(stored).toBe(after)
})

// A composed "@" isn't handled as ordinary input but when the composition ends, which is a path of
// its own. A second "@" would show up in the stored text.
test("an at sign from an input method is there once, and opens the list too", async () => {
  await begin()
  await ann.compose(["@"], "@")
  await press("'b' Enter 'hi'")
  await poll(stored).toBe("[bob] hi")
})

test("the caret keeps its place while saving stamps the mention anew", async () => {
  await begin()
  await press("'a @' Enter 'xz' ArrowLeft")
  const stamp = await chip().getAttribute("ts")
  // A letter typed and deleted leaves the text as it was but has it saved again. This is repeated
  // until a save brings a new time.
  await poll(async () => {
    await press("'y' Backspace")
    await ann.served()
    return chip().getAttribute("ts")
  }).not.toBe(stamp)
  await press("'y'")
  // The caret was between "x" and "z" before the redraws. Had it moved, the "y" would be somewhere
  // else.
  await poll(stored).toBe("a [bob] xyz")
  expect(await chip().innerText()).toContain(BOB)
})

test("the list has the others, then oneself, then who is only invited, then tags", async () => {
  await line(ann).evaluate((content: any) => {
    // Participants belong to the shared list, which is the parent of the line.
    const item = content.editor.item.parent
    ;(globalThis as any)
      .ioc("undo")
      .batch.sync(() => item.setMetadata((data: any) => void (data.participants.d_1 = "Cy (invited)")))
  })
  await begin()
  await press("'@'")
  const options = ann.page.locator(".suggestMenu").getByRole("menuitem")
  // The letter in front of a name is its avatar, so Bob's entry begins with "BBob".
  await poll(() => options.allTextContents()).toEqual([
    `B${BOB}`,
    expect.stringMatching(/^Uuser/),
    "CCy (invited)",
    "@home",
    "@homework",
  ])
  await press("ArrowDown ArrowDown Enter")
  await poll(stored).toBe("@home ")
})

test("a copied mention is pasted as one", async () => {
  await begin()
  // Copies the whole line "a [bob] b" and pastes it behind itself, hence the "ba" in the middle.
  await press("'a @' Enter 'b' Shift+Home Control+c End Control+v")
  await poll(stored).toBe("a [bob] ba [bob] b")
})

test("an item that only mentions somebody isn't empty: a mirror leaves it alone, and its page has the person's name", async () => {
  await begin()
  // A mirror may take the place of an empty row. This row holds nothing but a chip, and must still
  // count as filled.
  await press("'@' Enter '((home'")
  await ann.page.getByText("mirror from").waitFor()
  await ann.press("Enter")
  await ann.page.locator(".page .project .project", { hasText: "Mirrored from" }).last().waitFor()
  await poll(stored).toBe("[bob] ")
  await line(ann).locator("xpath=..").locator(".bullet").click()
  await poll(() => ann.page.title()).toBe(`@${BOB} - Plorin`)
  await ann.press("End Enter 'kid' Control+k 'kid'")
  await poll(() => ann.page.locator(".switcherPath").allInnerTexts()).toEqual([expect.stringContaining("@Bob")])
  // Closes the switcher, deletes the child and goes back to the list, where the next tests look
  // for the line.
  await ann.press("Escape Control+Shift+Backspace")
  await ann.page.goBack()
})

test("an unknown or malformed mention shows as such, and survives an edit as text", async () => {
  const odd = '<mention class="mention" id="&quot;&gt;&lt;img src=x&gt;" by="" ts="soon"> </mention>'
  await begin(`${odd} a`)
  // An id that nobody has is drawn as unknown, and its markup must not become an element.
  expect(await chip().innerText()).toContain("Unknown")
  // Of an id the browser would make a global.
  expect(await chip().getAttribute("id")).toBeNull()
  await press("'b'")
  // The shortening doesn't apply to this id, so the markup is compared in full and has to come
  // through unchanged.
  await poll(stored).toBe(`${odd} ab`)
})

test("a click searches for the person, and a second one ends the search", async () => {
  await begin()
  await press("'@' Enter")
  await chip().click()
  await ann.page.locator("mention.fullMatch").waitFor()
  // The blank at the end lets the user go on with another term.
  expect(await ann.page.locator(".searchBoxInput").inputValue()).toBe(`@:${bobsId} `)
  await chip().click()
  await poll(() => ann.page.locator(".searchBoxInput").inputValue()).toBe("")
})

test("'Notify people' sends the name as text, and stamps the item only when that worked", async () => {
  await begin()
  await press("'ask @' Enter '& co'")
  await ann.served()
  await line(ann).hover()
  const bell = (name: string) => ann.page.getByRole("button", { name })
  await bell("Comment").waitFor()
  // The button depends on a feature that is switched on only in the next step.
  expect(await bell("Notify all people mentioned").count()).toBe(0)
  await ann.client.post("/features/enable/push-people", {})

  // Only the first request is cut off. The second click goes through to the server.
  await ann.page.route("**/push/send/", route => route.abort(), { times: 1 })
  await bell("Notify all people mentioned").click()
  await ann.page.getByText("The notification wasn't sent. Please try again.").waitFor()

  // The button still has its old name, which shows that the failed attempt didn't mark the item as
  // notified.
  await bell("Notify all people mentioned").click()
  await ann.page.getByText("Notification sent").waitFor()
  await bell("All people have been notified").waitFor()
  const { globals, user } = await bob.client.data()
  const outbox = Object.fromEntries(globals).MAIL_OUTBOX
  const mails = readdirSync(outbox).filter(file => file.endsWith("push.txt"))
  // Exactly one mail: the attempt that failed has left none. Bob's name is in it as he wrote it,
  // with the angle brackets.
  expect(mails.map(file => readFileSync(join(outbox, file), "utf8"))).toEqual([
    expect.stringMatching(
      `^To: ${user.email}\nSubject: @user\\d+ mentioned you.\n\nask @${BOB} & co http\\S+/#/\\w{12}\n$`,
    ),
  ])
})

// This one runs on Bob's page, so it waits for the menu there itself; the helper above looks only
// at Ann's.
test("at the start of a note's line, a mention gets no blank in front", async () => {
  await bob.page.getByText("own", { exact: true }).click()
  await bob.press("End Shift+Enter 'x' Enter '@me'")
  await bob.page.locator(".suggestMenu .menu").waitFor()
  await bob.press("Enter")
  // The mention follows the line break directly. A blank is put in front only where there is text
  // on the same line.
  expect(await bob.show()).toMatch(/x\n<mention/)
})
