/*
 * Plays comments through real browser pages, first in one person's outline, then among accounts
 * and a visitor who share a list. A test sets an outline written as text with "|" for the caret,
 * sends keys, and compares it with what the page shows, read back in a similar notation. What must
 * cross the network or wait for a redraw is polled. The first group shares one page, so its tests
 * each set the outline anew; the later ones open pages of their own.
 */
import type { Page } from "playwright"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { generateGuid } from "../../../org/util/guid"
import { type OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"
import { shareFirstItem } from "../../../testing/app/shared-list"

const { poll } = expect
/**
 * Finds a part of the text too, so "bread" also matches "bread and". A click needs exactly one
 * match, hence first() where a name shows twice.
 */
const name = (page: Page, text: string) => page.locator(".page .name > .content", { hasText: text })

/** The rows as they show: a comment after its author, "R" for a link that replies, "|" after the text with the caret. */
const rows = (page: Page, top = ".page .project") =>
  page.evaluate(top => {
    // Goes through direct children alone, as a plain descendant query would list a grandchild
    // beside its parent as well.
    const below = (row: Element): string =>
      [...row.querySelectorAll(":scope > .children > .project")].map(write).join(" / ")
    const write = (row: Element): string => {
      const content = row.querySelector(":scope > .name > .content")!
      const author = row.querySelector(":scope > .commentAttribution > .commentAttributionName")?.textContent
      // The header also holds a "Reply" button, whose word would otherwise become part of the
      // text.
      const text = content.matches(".commentsHeader") ? "Comments" : content.textContent.replaceAll("\ufeff", "")
      // Links that the styles hide are still in the document, so finding one isn't enough. The
      // extra level in the selector covers a link after the name as well as one after the
      // children.
      const link = row.querySelector(":scope > * > .commentBottom")?.checkVisibility() ? " R" : ""
      const children = below(row)
      const caret = content === document.activeElement ? "|" : ""
      // A focused text row x with its link gives "x| R", and within the comment "one" that becomes
      // "me: one{x| R}". Without children the empty string adds no braces.
      return `${author ? `${author}: ` : ""}${text}${caret}${link}${children && `{${children}}`}`
    }
    // The row that top finds isn't written itself, just what lies below it. Without a match the
    // result is "", so a poll can go on until the row appears.
    return [...document.querySelectorAll(top)].slice(0, 1).map(below).join()
  }, top)

describe("in one's own outline", () => {
  let me: OutlinePage
  beforeAll(async () => {
    me = await openOutline("a", { fullName: "me" })
  })
  afterAll(() => me.close())

  // Needs the caret in a row. The command's words vanish but the space typed before them stays,
  // hence "a {" in the expected rows. Waiting for the focused, empty name makes the next keys land
  // in the comment.
  async function comment() {
    await me.press("' /add com' Enter")
    await me.page.locator(".comment > .name > .content:focus:empty").waitFor()
  }

  // biome-ignore format: a table
  test.each([
    ["the container is the last child", "", "a {b / Comments{me: one|}} / c"],
    ["Enter goes on with the text", "Enter 'x' Enter 'y'", "a {b / Comments{me: one{x / y| R}}} / c"],
    ["Enter within the text takes its rest along", "ArrowLeft Enter", "a {b / Comments{me: on{e| R}}} / c"],
    ["Enter before the text begins another comment", "Home Enter 'x'", "a {b / Comments{me: x| / me: one}} / c"],
    ["the text doesn't move into the container", "Enter 'x' Shift+Tab", "a {b / Comments{me: one{x| R}}} / c"],
    ["the last comment takes its container along", "Control+Shift+Backspace", "a {b|} / c"],
    ["and so does an empty one", "Backspace Backspace Backspace Backspace 'x'", "a {bx|} / c"],
    ["an empty row below it leads past them", "ArrowDown Home Enter Backspace 'x'", "a {bx| / Comments{me: one}} / c"],
    ["both come back in one step", "Control+Shift+Backspace Control+z", "a {b / Comments{me: one|}} / c"],
    ["arrows pass the header", "ArrowUp", "a {b| / Comments{me: one}} / c"],
    ["and so they do downwards", "ArrowUp ArrowDown 'x'", "a {b / Comments{me: xone|}} / c"],
    ["a completed item above leaves the caret outside", "ArrowUp Control+Enter 'x'", "xa |{b / Comments{me: one}} / c"],
    ["and so does a completed item below", "ArrowDown Control+Enter 'x'", "a {xb| / Comments{me: one}} / c"],
  ])("%s", async (_name, keys, after) => {
    // In the second case, Enter after "one" makes x a child of the comment, and the next Enter
    // makes y a sibling of x: "me: one{x / y| R}".
    await me.set("a|{b} / c")
    await comment()
    await me.press(`'one' ${keys}`)
    await poll(() => rows(me.page)).toBe(after)
  })

  test("Enter after an item that has nothing but comments goes on with the list", async () => {
    // The item has no children of its own here. If the container counted as one, x would land
    // inside a instead of after it.
    await me.set("a|")
    await comment()
    await me.press("'one' ArrowUp End Enter 'x'")
    await poll(() => rows(me.page)).toBe("a {Comments{me: one}} / x|")
  })

  test("a comment doesn't go into a mirror whose comments others have deleted", async () => {
    await me.set("a|{b}")
    await comment()
    await me.press("'one'")
    // The container's id can be read from the server's data only once the comment has arrived
    // there.
    await me.served()
    const [a] = (await me.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
    const originalId = a.ch[1].id
    // A mirror root that points at the container, which is the second child after b. It is pushed
    // to the server rather than made in the page, and priority 0 puts it before b.
    const mirror = { id: generateGuid(), nm: "", metadata: { mirror: { isMirrorRoot: true, originalId } } }
    const project_trees = JSON.stringify([mirror])
    await me.client.push([["bulk_create", { parentid: a.id, starting_priority: 0, project_trees }]])
    await poll(() => rows(me.page)).toBe("a {Comments{me: one} / b / Comments{me: one|}}")
    await me.client.push([["delete", { projectid: originalId }]])
    // The caret may end up in a, in b or in neither once its row is gone, so both marks are
    // optional.
    await poll(() => rows(me.page)).toMatch(/^a \|?\{b\|?\}$/)

    await name(me.page, "a").click()
    await comment()
    await me.press("'two'")
    // Two spaces, since each of the two slash commands left one. The new comment stands in a
    // container below b, not before b where the mirror was put.
    expect(await rows(me.page)).toBe("a  {b / Comments{me: two|}}")
  })

  test("a note on the header leaves it where it is, and outlives the comments", async () => {
    await me.set("a|")
    await comment()
    await me.press("'one'")
    // The focused comment's parent is the header, which has no name to edit, so the note is set
    // through the app's services.
    await me.page.evaluate(() => {
      const { item } = (document.activeElement as any).editor
      ;(globalThis as any).ioc("item").edit(item.parent, { note: "rules" })
    })
    await name(me.page, "a").click()
    await comment()
    await me.press("'two'")
    expect(await rows(me.page)).toBe("a  {Comments{me: two| / me: one}}")
    // Deletes "two", then steps down to "one" and deletes that. Without a note the last comment
    // would take the header along, as the table above shows.
    await me.press("Control+Shift+Backspace ArrowDown Control+Shift+Backspace")
    await poll(() => rows(me.page)).toMatch(/^a {2}\|?\{Comments\|?\}$/)
    expect(await me.page.locator(".comment-container .notes").textContent()).toContain("rules")
  })

  test("a comment far down is scrolled to, with room below it", async () => {
    await me.set(`a|{${Array.from({ length: 600 }, (_, place) => `n${place}`).join(" / ")}}`)
    await name(me.page, "n0").first().hover()
    expect(await me.page.locator(".commentButton").count()).toBe(0)
    await comment()
    // The container comes after 600 rows, so the new comment is in sight only if the page has
    // scrolled to it.
    const box = await me.page.locator(".content:focus").boundingBox()
    expect(box!.y).toBeGreaterThan(50)
    expect(box!.y).toBeLessThan(600)
  })

  test("the item menu comments, and the page's plus button below a comment makes a plain item", async () => {
    await me.set("a|")
    await name(me.page, "a").hover()
    await me.page.getByRole("button", { name: "Item menu" }).click()
    await me.page.getByRole("menuitem", { name: "Add comment" }).click()
    // No space after a this time, as the menu types nothing. The menu's action begins the comment
    // in a later task, so the result is polled.
    await poll(() => rows(me.page)).toBe("a{Comments{me: |}}")
    await me.press("'one'")
    await me.page.locator(".addChildButton").click()
    await me.press("'b'")
    expect(await rows(me.page)).toBe("a{Comments{me: one}} / b|")
    expect(await me.page.locator(".paragraph").count()).toBe(0)
  })

  test("with the switches off nothing is added to a comment, and Enter loses no text", async () => {
    await me.set("a|")
    await comment()
    await me.press("'one'")
    // Either switch is enough to offer comments, so both have to be off.
    for (const feature of ["update_notifications", "team_spaces"])
      await me.client.post(`/features/disable/${feature}`, {})
    await poll(() => me.page.evaluate(() => (globalThis as any).ioc("slash.commands:comment").available({}))).toBe(
      false,
    )
    // The caret stands between n and e. If the text were split before the new row is refused, the
    // "e" would be lost.
    await me.press("ArrowLeft Enter")
    await me.page.getByRole("button", { name: "Reply" }).click()
    await me.served()
    expect(await rows(me.page)).toBe("a {Comments{me: one|}}")
  })
})

test("two accounts and a visitor talk, and each changes only their own words", async () => {
  const ann = await openOutline("list{milk}", { fullName: "Ann" })
  // Markup in a name has to show as plain letters, as the expected threads spell it out.
  const bob = await openOutline("own", { fullName: "<b>Bob" })
  const { token } = await shareFirstItem(ann, bob)
  const visitor = await openPage(await ann.context.browser()!.newContext(), `${ann.client.address}/s/list/${token}`)
  const hoverButton = async (page: Page, text: string, label: string) => {
    await name(page, text).hover()
    // Some people click twice, and mean one comment.
    await page.locator(`.commentButton[aria-label="${label}"]`).dblclick({ delay: 60 })
  }
  // The focus differs from page to page, so its mark is taken out. One element at most has it, so
  // replacing the first is enough.
  const thread = async (page: Page) => (await rows(page, ".comment-container")).replace("|", "")

  await name(ann.page, "milk").click()
  await hoverButton(ann.page, "milk", "Comment")
  await ann.press("'oat?' Enter 'or soy'")
  await name(bob.page, "list").click()
  await bob.press("Control+ArrowDown")
  await name(bob.page, "milk").click()
  // What is expanded is each user's own, so Bob opens list and then milk. One collapsed row means
  // that milk has been drawn and is still closed.
  await poll(() => bob.page.locator(".project.collapsed").count()).toBe(1)
  await bob.press("Control+ArrowDown")
  await poll(() => thread(bob.page)).toBe("Ann: oat?{or soy R}")

  // Somebody else's text takes no edit and no move, also from a script, and a letter begins a reply.
  await name(bob.page, "or soy").click()
  await bob.page.evaluate(() => {
    const { item } = (document.activeElement as any).editor
    ;(globalThis as any).ioc("item").edit(item, { name: "forged" })
  })
  // A delete, a move outwards and a move upwards, none of which may change Ann's text. The thread
  // is compared below, once Bob's reply is undone.
  await bob.press("Backspace Shift+Tab Alt+Shift+ArrowUp")
  const reply = async () => {
    await name(bob.page, "oat?").click()
    return bob.typeInOneGo("<i> yes")
  }
  // A try that doesn't succeed is undone and repeated, because the single undo after the loop has
  // to take back the whole reply: the row, its mention and the letters.
  while (!(await reply())) await bob.press("Control+z Control+z")
  await bob.press("Control+z")
  expect(await thread(bob.page)).toBe("Ann: oat?{or soy R}")
  await bob.press("Control+y")
  // The "Ann" after Bob's name is the mention that his reply begins with.
  await poll(() => thread(ann.page)).toBe("Ann: oat?{or soy R / <b>Bob: Ann <i> yes}")

  await ann.page.getByRole("button", { name: "Mentions", exact: true }).click()
  await ann.page.getByText("type to comment").waitFor()
  await ann.press("Enter 'good'")
  await poll(() => thread(bob.page)).toBe("Ann: oat?{or soy R / <b>Bob: Ann <i> yes{Ann: <b>Bob good}}")
  await ann.page.getByRole("toolbar").getByRole("button", { name: "Mark read with all below" }).click()
  await ann.page.locator(".caughtUp button").click()

  await name(visitor, "milk").click()
  // The visitor may find milk collapsed or its comments already open, so either will do.
  await poll(() => visitor.locator(".project.collapsed, .comment").count()).toBeGreaterThan(0)
  await hoverButton(visitor, "milk", "Comment")
  await visitor.keyboard.type("hi")
  // A new comment on the item goes above the earlier ones, while Bob's reply went below "or soy".
  await poll(() => thread(bob.page)).toMatch(/^Anonymous: Ann hi \/ Ann: oat/)
  await hoverButton(bob.page, "hi", "Reply")
  await bob.press("'ho'")
  await poll(() => thread(visitor)).toMatch(/^Anonymous: Ann hi\{<b>Bob: Ann ho\}/)

  // The copies are Bob's, but not what the others have said, nor a button that somebody has made of a name.
  const metadataPatches = [{ op: "add", path: ["participants", "-1"], value: "Guest #use-template:0123456789ab" }]
  // Gives the visitor a new name in the list's metadata, one that looks like a template button.
  // The next poll waits until the visitor's comment shows it.
  await ann.client.push([["edit", { projectid: await ann.id("list"), metadataPatches }]])
  await poll(() => thread(bob.page)).toMatch(/^Guest #/)
  await name(bob.page, "milk").click()
  await bob.press("Alt+Shift+D")
  // Bob is the author of the whole copy, so what others said gets their name in front: "Ann: oat?"
  // becomes "<b>Bob: Ann: oat?", while his own "Ann ho" stays as it is. The guest's name has lost
  // its "#", so it makes no button.
  const copied =
    "<b>Bob: Guest use-template:0123456789ab: Ann hi{<b>Bob: Ann ho} / " +
    "<b>Bob: Ann: oat?{or soy R / <b>Bob: Ann <i> yes{<b>Bob: Ann: <b>Bob good}}"
  await poll(() => rows(bob.page, ".page .project + .project .comment-container")).toBe(copied)

  await visitor.context().close()
  await Promise.all([ann.close(), bob.close()])
})

test("first comments that two people write at the same moment meet below one header, and undo spares the other's", async () => {
  const ann = await openOutline("list{milk|}", { fullName: "Ann" })
  const bob = await openOutline("own", { fullName: "Bob" })
  await shareFirstItem(ann, bob)
  await name(bob.page, "list").click()
  await bob.press("Control+ArrowDown")
  await name(bob.page, "milk").click()

  // While Bob is offline neither page knows of the other's comment, so both begin a conversation
  // on milk.
  await bob.context.setOffline(true)
  for (const [device, text] of [
    [ann, "oat"],
    [bob, "soy"],
  ] as const) {
    await device.press("' /add com' Enter")
    await device.page.locator(".comment > .name > .content:focus").waitFor()
    await device.press(`'${text}'`)
  }
  // Ann's comment reaches the server before Bob's, and his ends up on top.
  await ann.served()
  await bob.context.setOffline(false)
  const thread = (page: Page) => rows(page, ".comment-container")
  await poll(() => thread(bob.page)).toBe("Bob: Ann soy| / Ann: oat")
  await poll(() => thread(ann.page)).toBe("Bob: Ann soy / Ann: oat|")
  expect(await ann.page.locator(".comment-container").count()).toBe(1)

  // Two steps, the text and the comment. The header has to stay, as Bob's comment lies below it.
  await ann.press("Control+z Control+z")
  await poll(() => thread(bob.page)).toBe("Bob: Ann soy|")
  await ann.press("Control+y Control+y")
  await poll(() => thread(bob.page)).toBe("Ann: oat / Bob: Ann soy|")
  await Promise.all([ann.close(), bob.close()])
})

test("somebody else's list that calls itself the place of comments gets none on what it stands in", async () => {
  const [owner, guest] = [await openOutline("list{milk}"), await openOutline("plans{x}")]
  await shareFirstItem(owner, guest)
  await owner.page.evaluate(() => {
    const { ioc } = globalThis as any
    // The shared list itself gets the layout mode that marks a container of comments.
    ioc("undo").batch.sync(() =>
      ioc("item").root.children[0].setMetadata((draft: any) => (draft.layoutMode = "cmnt-c")),
    )
  })
  await owner.served()
  await guest.page.evaluate(() => {
    const { ioc } = globalThis as any
    const [list, plans] = ioc("item").root.children
    // With the list as a child of plans, a comment on plans meets something that looks like its
    // container but belongs to somebody else.
    ioc("undo").batch.sync(() => plans.moveUnder([list], 0))
  })
  await guest.reload()
  await name(guest.page, "plans").click()
  await guest.press("End ' /add com' Enter")
  await guest.page.locator(".comment > .name > .content:focus").waitFor()
  await guest.press("'secret'")
  // The comment is saved in the guest's own outline, and the owner's list shows nothing of it.
  expect(await guest.served()).toContain("secret")
  expect(await owner.client.show()).toBe("list{milk}")
  await Promise.all([owner.close(), guest.close()])
})

test("what goes on in place of a deleted row is no reply to the comment above it", async () => {
  const ann = await openOutline("list{milk| / bread / jam}", { fullName: "Ann" })
  const bob = await openOutline("own", { fullName: "Bob" })
  await shareFirstItem(ann, bob)
  await ann.press("' /add com' Enter")
  await ann.page.locator(".comment > .name > .content:focus").waitFor()
  await ann.press("'oat?'")
  await ann.served()
  await name(bob.page, "list").click()
  await bob.press("Control+ArrowDown")
  await name(bob.page, "milk").click()
  await bob.press("Control+ArrowDown")
  await name(bob.page, "bread").click()
  await bob.press("End ' and'")
  await bob.served()
  await poll(() => name(ann.page, "bread and").count()).toBe(1)
  await name(ann.page, "bread and").click()
  await ann.press("Control+Shift+Backspace")
  await poll(() => name(bob.page, "bread").count()).toBe(0)
  // Typed with pauses where the deleted row was. The text has to become a new row between milk and
  // jam, beside milk and not within the comment above.
  await bob.page.keyboard.type(" butter", { delay: 80 })
  expect(await rows(bob.page)).toBe("list{milk {Comments{Ann: oat?}} /  butter| / jam} / own")

  // The header stays for what others may be writing below it. It isn't in the way.
  await name(ann.page, "oat?").click()
  await ann.press("Control+Shift+Backspace")
  await name(ann.page, " butter").click()
  // Backspace at the start joins the row to milk. One of the two spaces came before the slash
  // command, the other began " butter".
  await ann.press("Home Backspace")
  expect(await rows(ann.page)).toBe("list{milk  butter| / jam}")
  await Promise.all([ann.close(), bob.close()])
})

test("a comment from a row's menu stands in that row, also where a list shows twice", async () => {
  const owner = await openOutline("outer{inner{milk}}")
  const follower = await openOutline("own")
  await shareFirstItem(owner, follower)
  await owner.page.locator(".page .project .project .bullet").first().click()
  await poll(() => owner.show()).toContain("@")
  // Shared once more from within inner, so that the follower gets this list twice: inside outer
  // and by itself.
  await shareFirstItem(owner, follower)
  await poll(() => follower.show()).toMatch(/inner.*inner/)
  const { page } = follower
  // Only in its own place, not within the other list.
  await name(page, "inner").first().click()
  await follower.press("Control+ArrowDown")
  // Takes the caret out of the list, so that the place of the comment can come only from the row
  // whose menu is opened.
  await name(page, "own").click()
  await name(page, "milk").hover()
  await page.getByRole("button", { name: "Item menu" }).click()
  await page.getByRole("menuitem", { name: "Add comment" }).click()
  await page.locator(".comment > .name > .content:focus").waitFor()
  await follower.press("'fresh'")
  expect(await page.locator(".comment > .name > .content:focus").innerText()).toContain("fresh")
  await Promise.all([owner.close(), follower.close()])
})
