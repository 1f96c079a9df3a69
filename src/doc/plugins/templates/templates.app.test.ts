/*
 * Drives a real outline page through the life of a template: an item tagged #template becomes a
 * button, and using the button makes a copy of the item with its children. The expectations
 * compare the outline written as one line, where " / " parts siblings, braces hold children, "|"
 * is the caret, "[" the start of a selection and a leading "+" a folded item. Most tests share one
 * page and begin by overwriting its content with set(). Those about sharing open pages for further
 * users and change items through the page's own model, since the point there is who made a button
 * and who may read its template.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { type OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"
import { shareFirstItem } from "../../../testing/app/shared-list"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // The test of the copied button reads the clipboard from inside the page, which the browser
  // refuses without this permission.
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
})
// If opening the page failed, outline is still undefined, and the optional call keeps that first
// error from being buried under a second one.
afterAll(() => outline?.close())

/**
 * Polls, because the page may still be drawing or saving when the keys have been sent. A plain
 * expect would compare a state halfway.
 */
const shows = (text: string) => expect.poll(() => outline.show()).toBe(text)
const buttons = () => outline.page.locator(".template button")

test("a click, or a double click, makes one copy in one step, whose name is plain text ready to be typed over", async () => {
  // The name mixes real markup with escaped markup. The button's label and the copy both lose the
  // bold tag, while the escaped "<i>" stays as text: "a &lt;i&gt;" in the copy's name.
  const template = "+ <b>a</b> &lt;i&gt; #template // note{b{c}}"
  await outline.set(`${template} / z`)
  await outline.page.getByRole("button", { name: "+ New a <i>" }).dblclick({ delay: 60 })
  await shows(`${template} / + [a &lt;i&gt; | // note{b{c}} / z`)
  await outline.press("Control+z")
  // Caret and selection marks are stripped, so this compares the content alone: one undo takes
  // away the whole copy, note and children included.
  await expect.poll(async () => (await outline.show()).replace(/[|[]/g, "")).toBe(`${template} / z`)
})

// While the caret is in the name, the tag is mere text. Leaving the row with ArrowDown turns it
// into a button with an empty child. The undo then takes back the typed " x" but leaves that
// child, hence "{}" in the last line.
test("a name stays a text while it is typed, then gets a child that undo passes over", async () => {
  await outline.set("day| / z")
  await outline.press("' #template'")
  await shows("day #template| / z")
  await outline.press("' x' ArrowDown")
  await shows("+ day #template x{} / |z")
  expect(await buttons().allInnerTexts()).toEqual(["+ New day x"])
  await outline.press("Control+z")
  await shows("+ day #template{} / z")
})

test("only the page on which a template was made gives it a child", async () => {
  await outline.set("made| / z")
  await outline.served()
  const other = await openPage(outline.context, outline.client.address)
  onTestFinished(() => other.close())
  await outline.press("' #template'")
  await other.getByRole("button", { name: "+ New made" }).waitFor()
  await outline.press("ArrowDown")
  await shows("+ made #template{} / |z")
  await outline.served()
  // Gives the other page time to add a child of its own. Without the wait the last check could
  // pass before a second child had arrived.
  await other.waitForTimeout(500)
  await shows("+ made #template{} / |z")
})

test("keys walk over the button, use it and fold it, and never join its label to a name", async () => {
  await outline.set("a| / + t #template{b} / z")
  // Delete at the end of "a" and Backspace at the start of "z" would each join two plain items.
  // Next to a button both must leave the names alone.
  await outline.press("Delete ArrowDown ArrowDown Backspace")
  await shows("a / + t #template{b} / |z")
  await outline.press("ArrowUp Control+ArrowDown")
  await shows("a / |t #template{b} / z")
  // The row has just been unfolded. Folding it again waits until the running animations are over.
  await outline.page.waitForFunction(() => !document.getAnimations().length)
  await outline.press("Control+ArrowUp")
  await outline.page.locator(".readOnly:focus").press("Enter")
  // The copy's name is selected once it is made, so this letter replaces "t" instead of being
  // added to it.
  await outline.press("'u'")
  await shows("a / + t #template{b} / + u|{b} / z")
})

test("a copied button uses its template from elsewhere", async () => {
  await outline.set("Da| #template{b} / far{}")
  // What was typed a moment ago isn't stored yet.
  await outline.press("'y'")
  await outline.page.getByRole("button", { name: "Copy Template Button" }).click()
  const text = await outline.page.evaluate(() => navigator.clipboard.readText())
  // The copied text names the template by the last 12 characters of its id. It says "Day" and not
  // "Da", so the letter typed just before was taken in.
  expect(text).toBe(`Day #use-template:${(await outline.id("Day #template")).slice(-12)}`)
  await outline.page.locator(".page .content").last().click()
  await outline.press("Control+v Enter 'next'")
  await outline.page.getByRole("button", { name: "+ New Day", exact: true }).click()
  // The copy lands right behind the pasted button inside "far", before "next", and not beside the
  // template it was made from.
  await shows(`Day #template{b} / far{+ ${text}{} / + [Day |{b} / next}`)
})

// The tag inside a link, as the start of a longer tag, and glued to a word. The real template "t"
// stands next to each, so that the poll has one button to wait for and a wrong second one would
// show.
test.each(['<a href="https://example.org">see #template here</a>', "#templates", "a#template"])(
  "%s is no template",
  async name => {
    await outline.set(`${name} / + t #template{b}`)
    await expect.poll(() => buttons().allInnerTexts()).toEqual(["+ New t"])
  },
)

test("in a list that may only be read, a template gets no child and makes no copy", async () => {
  // The owner's page is closed before the item becomes a template: it would give it a child.
  const owner = await openOutline("list{soon}")
  const [list, soon] = [await owner.id("list"), await owner.id("soon")]
  await owner.page.close()
  const access_token = "abcdefghijklmnop"
  // The edit goes straight to the server, past any page, so "t #template" arrives without the
  // empty child that a page would add.
  await owner.client.push([
    ["edit", { projectid: soon, name: "t #template" }],
    ["share", { projectid: list }],
    ["add_shared_url", { projectid: list, permission_level: 1, access_token }],
  ])
  await outline.set("a")
  await outline.served()
  // The second user exchanges the token for a share id and adds the shared list to their own
  // outline with it.
  await outline.client.post("/add_shared_subtree", await outline.client.post("/get-share-id", { access_token }))
  await outline.page.getByText("list", { exact: true }).click()
  await outline.press("Control+ArrowDown")
  await expect.poll(() => buttons().isDisabled()).toBe(true)
  // A disabled button stops clicks, but the row also takes Enter, so that way is tried too. The
  // result must show neither a child nor a copy.
  await outline.page.locator(".readOnly:has(.template)").press("Enter")
  await shows("list{t #template} / a")
  await owner.close()
})

/**
 * Edits through the model in one undo batch, so no caret or typing is involved and the change
 * counts as that page's user's. It renames each item with exactly this name: "forged" occurs twice
 * in the next test, and both are changed.
 */
const rename = async ({ page }: OutlinePage, from: string, to: string) =>
  page.evaluate(
    ([from, to]) => {
      const { ioc } = globalThis as any
      const rename = (item: any) => item.name === from && item.applyLocalEdit(to)
      ioc("undo").batch.sync(() => ioc("item").root.forEachItemInSubtree((item: any) => void rename(item)))
    },
    [from, to],
  )

test("in a shared list, a private template is copied by the user's own buttons alone", async () => {
  const ann = await openOutline("list{forged / own / taken / + nest #template{forged}} / + diary #template{secret} / z")
  const bob = await openOutline("")
  onTestFinished(async () => void (await Promise.all([ann.close(), bob.close()])))
  await shareFirstItem(ann, bob)
  // "diary" lies outside the shared list, so Bob can't read it. He can still write a button that
  // points at it into the list.
  const use = `#use-template:${(await ann.id("diary #template")).slice(-12)}`
  await rename(bob, "forged", `forged ${use}`)
  await rename(bob, "taken", `taken ${use}`)
  await bob.served()
  await ann.reload()
  await rename(ann, "own", `own ${use}`)

  const click = (name: string) =>
    ann.page
      .getByRole("button", { name: `+ New ${name}`, exact: true })
      .first()
      .click()
  // Whoever moves a button hasn't made it.
  await ann.page.evaluate(() => {
    const { ioc } = globalThis as any
    const [list] = ioc("item").root.children
    ioc("undo").batch.sync(() => list.moveUnder([list.children[2]], 0))
  })
  await ann.page.locator(".page .name .content", { hasText: /^z$/ }).click()
  for (const name of ["taken", "forged"]) {
    await click(name)
    const refusal = ann.page.getByText("This button can't be used here.")
    await refusal.waitFor()
    // No copy was made, so this text has nowhere to go. If it landed in some item, the comparison
    // below would fail.
    await ann.press("'name of the copy'")
    // The same message comes in both rounds. Unless it is gone first, the second round would find
    // the one left from the first.
    await ann.page.evaluate(`ioc("messages").hideMessage()`)
    await refusal.waitFor({ state: "hidden" })
  }
  // The copy of somebody else's button is the user's own.
  await click("nest")
  await click("own")
  // The copy of "nest" holds Bob's button without the id, so copying a template doesn't turn a
  // foreign button into a working one of Ann's.
  const rest = `+ nest #template{forged ${use}} / + nest {forged #use-template}`
  await expect
    .poll(() => ann.show())
    .toBe(
      `list{+ taken ${use}{} / + forged ${use}{} / + own ${use}{} / + [diary |{secret} / ${rest}} / + diary #template{secret} / z`,
    )
  // Now others can read the template.
  await ann.press("ArrowRight")
  // Shares the diary itself. Bob's button, refused above, now makes a copy right behind itself.
  await ann.page.evaluate(() => {
    const { ioc } = globalThis as any
    const template = ioc("item").root.children[1]
    ioc("undo").batch.sync(() => {
      template.applyLocalShare()
      template.projectTree.applyLocalAddSharedUrl(template, 1)
    })
  })
  await click("forged")
  await expect.poll(() => ann.show()).toContain(`+ forged ${use}{} / + [diary |{secret} / + own ${use}{}`)
})

test("the text of somebody else's button for a private template is no button elsewhere", async () => {
  const ann = await openOutline("list{forged{child} / z} / diary{secret}")
  const bob = await openOutline("")
  onTestFinished(async () => void (await Promise.all([ann.close(), bob.close()])))
  await shareFirstItem(ann, bob)
  // The words after the id make this a name with a tag in its middle, so the tag isn't at the end
  // as in the other tests.
  const forged = `forged #use-template:${(await ann.id("diary")).slice(-12)} more`
  await rename(bob, "forged", forged)
  await bob.served()
  const name = ann.page.locator(".page .name .content", { hasText: "forged" }).first()
  await expect.poll(() => name.innerText()).toContain("more")
  await name.click({ position: { x: 8, y: 8 } })
  await ann.press("End ArrowLeft ArrowLeft Enter")
  // Enter inside this name opens an empty first child and leaves the name whole.
  expect(await ann.show()).toBe(`list{${forged}{| / child} / z} / diary{secret}`)
  await ann.press("ArrowUp Home Shift+End Control+c ArrowDown Control+v")
  // Pasting drops the id. With it, the pasted text would be a button of Ann's own making for her
  // private diary.
  expect(await ann.show()).toBe(`list{${forged}{forged #use-template more| / child} / z} / diary{secret}`)
})

test("among the backlinks of a shared item, a private template makes no copy", async () => {
  // The template gets a link to "task" as its name, which puts it among the backlinks under
  // "task", inside the shared list.
  await outline.set("list{task} / + plan #template{secret}")
  const link = `<a href="#/${(await outline.id("task")).slice(-12)}">task</a> #template`
  await outline.page.evaluate(link => {
    const { ioc } = globalThis as any
    const [list, plan] = ioc("item").root.children
    ioc("undo").batch.sync(() => {
      list.applyLocalShare()
      plan.applyLocalEdit(link)
    })
    const [task] = list.children
    task.isExpanded = task.children[0].isExpanded = true
  }, link)
  await outline.page.getByRole("button", { name: "+ New task" }).first().click()
  await outline.page.getByText("Copy a new one from its template.").waitFor()
  // The text may occur twice, in the template and in its backlink. A third time would be a copy.
  expect(await outline.show()).not.toMatch(/secret.*secret.*secret/)
})
