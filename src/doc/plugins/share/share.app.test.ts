/*
 * Plays the sharing of lists through real browser pages, from the owner's dialog to what others
 * see, may change and are told. Ann owns the lists, bob has an account of his own, and a visitor
 * comes by the secret link in a fresh browser context. Ann's page serves test after test, so a
 * dialog or a share left open by one test is still there in the next. Changes made on one page or
 * through a client are polled for on another, since they take a while to arrive.
 */
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { OutlineClient, type OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"
import type { ItemRecord } from "../../model/item-record"

let ann: OutlinePage
let bob: OutlinePage
/** The addresses, referrers and usage events that left any page. */
const told: string[] = []

beforeAll(async () => {
  ann = await openOutline("Trip|{tent / map} / private")
  bob = await openOutline("mine")
})
afterAll(async () => {
  await ann.close()
  await bob.close()
})

const { poll } = expect
const names = (page: Page) => page.locator(".page .name .content").allInnerTexts()
/**
 * The default is evaluated at each call. By then beforeAll has set ann, which has no value yet
 * when this line runs.
 */
const dialog = (page = ann.page) => page.getByRole("dialog")
const linkSwitch = () => dialog().getByRole("switch", { name: "Share via secret link" })

async function openDialog(page: Page, name: string) {
  await page.locator(".page .name .content", { hasText: name }).first().hover()
  await page.locator(".itemMenu").click()
  await page.getByRole("menuitem", { name: /^(Share|Shared|Embedded)$/ }).click()
}

async function choose(chooser: string, level: string) {
  await dialog().getByRole("button", { name: chooser }).click()
  await ann.page.getByRole("menuitem", { name: new RegExp(`^${level}`) }).click()
}

/**
 * The row is found by a part of its text and must be the sole match, as a click on several
 * elements throws. End puts the caret behind the text, wherever the click landed.
 */
async function type(page: Page, after: string, text: string) {
  await page.locator(".page .name .content", { hasText: after }).click()
  await page.keyboard.press("End")
  await page.keyboard.type(text)
}

/**
 * A successful try leaves its "!" behind: "maps" becomes "maps!", which is still found by the part
 * "maps", so the check can be repeated. The lists are compared as strings because two separate
 * arrays are never identical.
 */
async function takesTyping(page: Page, name: string): Promise<boolean> {
  const before = await names(page)
  await type(page, name, "!")
  return String(await names(page)) !== String(before)
}

async function visit(address: string): Promise<Page> {
  // A new context shares no cookies with ann's, so the page comes without her account. The
  // listener is in place before the page opens and catches its first requests, too.
  const context = await ann.context.browser()!.newContext()
  context.on("request", async request => {
    // Opening the link has to send its address to the server. Recorded, it would break the later
    // check that the key appears nowhere in what was told.
    if (request.isNavigationRequest()) return
    const isEvent = request.url().includes("event-bus")
    told.push(`${request.url()} ${request.headers().referer} ${isEvent ? request.postData() : ""}`)
  })
  return openPage(context, address)
}

test("a link lets a visitor and a follower work on the list, until it is turned off", async () => {
  await openDialog(ann.page, "Trip")
  await linkSwitch().click()
  await choose("Access by the link", "Can edit")
  const address = await dialog().getByLabel("Secret link", { exact: true }).inputValue()
  expect(address).toMatch(/\/s\/trip\/\w{16}$/)
  await ann.served()
  // The id is looked up while the item still exists, because the undelete below needs it again.
  const map = { projectid: await ann.id("map") }
  await ann.client.push([["delete", map]])

  const visitor = await visit(address)
  expect(await names(visitor)).toEqual(["Trip", "tent"])
  // The visitor's page never knew this item, so it needs a fresh copy of the list.
  await ann.client.push([["undelete", { ...map, priority: 1 }]])
  await poll(() => names(visitor)).toEqual(["Trip", "tent", "map"])
  await type(visitor, "tent", " and pegs")
  await poll(() => names(ann.page)).toContain("tent and pegs")
  await visitor.keyboard.press("Enter")
  await visitor.keyboard.type("stove")
  await poll(() => ann.client.show()).toBe("Trip{tent and pegs / stove / map} / private")

  await bob.page.goto(address)
  await bob.page.getByRole("button", { name: "Follow this doc" }).click()
  await bob.page.waitForURL(/:\d+\/#\/\w+$/)
  await poll(() => names(bob.page)).toEqual(["Trip", "tent and pegs", "stove", "map"])

  // The follower doesn't know the link, and another address would open for nobody else.
  await openDialog(bob.page, "Trip")
  await dialog(bob.page).getByText("You have edit access to this embedded document").waitFor()
  // count() does not wait. The text above must have come first, or an unfinished dialog would pass
  // with zero.
  expect(await dialog(bob.page).getByRole("textbox").count()).toBe(0)
  await bob.press("Escape")
  await bob.page.locator(".page .name .content", { hasText: "Trip" }).first().click()
  await bob.press("Control+Shift+Backspace")
  await dialog(bob.page).getByRole("button", { name: "Remove" }).click()
  const notice = bob.page.getByText("removed from this account")
  await notice.waitFor()
  await bob.press("Control+z")
  await notice.waitFor({ state: "detached" })

  await type(bob.page, "map", "s")
  await poll(() => names(visitor)).toContain("maps")

  // Zooming keeps the link's address.
  await visitor.locator(".project .project .bullet").last().click()
  await visitor.waitForURL(/\/s\/trip\/\w+#\/\w+$/)
  await visitor.reload()
  await poll(() => names(visitor)).toEqual(["maps"])

  // Ann's dialog has stayed open since the start of the test, so the level changes while the
  // others have the list in front of them.
  await choose("Access by the link", "Can view")
  for (const page of [visitor, bob.page]) {
    // The new level takes a moment to arrive. Until then each try adds a "!", and the poll ends
    // with the first one that changes nothing.
    await poll(() => takesTyping(page, "maps")).toBe(false)
    // The click before typing left the pointer on this row. Coming from the corner, the hover
    // enters it anew.
    await page.mouse.move(0, 0)
    await page.locator(".page .name .content", { hasText: "maps" }).hover()
    await page.locator(".itemMenu").click()
    await page.getByRole("menuitem", { name: "Export" }).waitFor()
    const changing = /^(Bullets|Complete|Add|Move|Upload|Duplicate|Make|Delete)/
    expect(await page.getByRole("menuitem", { name: changing }).allInnerTexts()).toEqual([])
    await page.keyboard.press("Escape")
  }

  await linkSwitch().click()
  for (const page of [visitor, bob.page]) await page.getByText("The project was unshared").waitFor()
  await visitor.waitForURL(`${ann.client.address}/`)
  await bob.page.waitForURL(`${ann.client.address}/`)
  // The viewing event proves that the recording worked. Without it, the check for the missing key
  // would pass on an empty list, too.
  expect(told.join("\n")).toContain("Share: Viewed")
  expect(told.join("\n")).not.toContain(address.slice(-16))
  await visitor.context().close()
  await ann.press("Escape")
})

test("invitations are checked, sent as one step of undo, and end with the last person", async () => {
  await ann.set("Plan|{step} / other")
  await openDialog(ann.page, "Plan")
  const field = dialog().getByPlaceholder("Enter emails")
  const people = () => dialog().getByRole("listitem").allInnerTexts()
  // Commas and semicolons part the addresses. A blank stays with its part, as in " nobody", and
  // two bad ones turn the message to the plural.
  for (const [text, error] of [
    ["", "Please include a valid email address"],
    ["a@b.cd, nobody", "One of emails is invalid:\n nobody\nPlease include a valid email address"],
    ["x;y", "Several emails are invalid: \nx\ny\nPlease include a valid email addresses"],
  ] as const) {
    await field.fill(text)
    await field.press("Enter")
    expect(await dialog().getByRole("alert").textContent()).toBe(error)
  }
  await field.fill("c@b.cd; a@b.cd,b@b.cd")
  await field.press("Enter")
  await poll(async () => (await people()).map(row => row.split("\n")[0])).toEqual(
    ["c", "a", "b"].map(name => `${name}@b.cd invited`),
  )
  await dialog().getByText("This Plorin has no mail server").waitFor()
  await dialog().getByText("can be reached only from this computer").waitFor()

  // A change to another item's sharing, made elsewhere, must not turn the dialog to that item.
  await ann.client.push([["share", { projectid: await ann.id("other") }]])
  await poll(() => ann.page.locator(".project.shared").count()).toBe(2)
  expect(await dialog().getByRole("heading", { level: 1 }).innerText()).toBe("Plan")

  await ann.press("Escape")
  expect(await ann.show()).toBe("Plan|{step} / other")
  // One undo takes back all three invitations and leaves "other" as the one shared item. The redo
  // restores them, and the count of four below builds on that.
  await ann.press("Control+z")
  await poll(() => ann.page.locator(".project.shared").count()).toBe(1)
  await ann.press("Control+Shift+z")

  await openDialog(ann.page, "Plan")
  // The executor runs at once, so answer is set before anything calls it. The type checker cannot
  // see that, hence the "!".
  let answer!: () => void
  const answered = new Promise<void>(resolve => (answer = resolve))
  // Holds back the page's requests until answer() is called, to look at the dialog in between.
  // Once the promise is settled, later requests go straight on, so the route can stay.
  await ann.page.route("**/push_and_poll", route => answered.then(() => route.continue()))
  await field.fill("d@b.cd")
  await field.press("Enter")
  await poll(async () => (await people()).length).toBe(4)
  expect((await people()).at(-1), "not mailed yet").not.toContain("invited")
  answer()
  await poll(async () => (await people()).at(-1)).toContain("invited")
  const remove = (name: string) =>
    dialog()
      .getByRole("button", { name: `Remove ${name}@b.cd` })
      .click()
  // Removing "c" brings the row of "a" under the resting pointer, where a second press would hit
  // its button.
  await remove("c")
  // The second click of a double click spares whoever comes under the pointer.
  await ann.page.mouse.down({ clickCount: 2 })
  await ann.page.mouse.up({ clickCount: 2 })
  expect((await people()).map(row => row[0])).toEqual(["a", "b", "d"])
  for (const name of "abd") await remove(name)
  await poll(() => ann.page.locator(".project.shared").count()).toBe(1)

  await linkSwitch().click()
  await field.fill("a@b.cd")
  await field.press("Enter")
  await dialog().getByRole("button", { name: "Remove a@b.cd" }).click()
  await poll(people).toEqual([])
  // With the link on, an empty list of people does not end the sharing: "Plan" and "other" still
  // make two. It takes the link going off as well to get down to one.
  expect(await ann.page.locator(".project.shared").count()).toBe(2)
  await linkSwitch().click()
  await poll(() => ann.page.locator(".project.shared").count()).toBe(1)
  await ann.press("Escape")
})

test("a visitor signs up in the follow dialog and arrives in the own outline", async () => {
  await ann.set("Books|{one}")
  await openDialog(ann.page, "Books")
  await linkSwitch().click()
  const address = await dialog().getByLabel("Secret link", { exact: true }).inputValue()
  await ann.press("Escape")
  await ann.served()

  const visitor = await visit(address)
  await visitor.getByRole("button", { name: "Follow this doc" }).click()
  await dialog(visitor).getByRole("button", { name: "Sign up" }).click()
  await visitor.getByPlaceholder("Email").fill("newcomer@example.org")
  await visitor.keyboard.press("Enter")
  await visitor.getByPlaceholder("Password").fill("correct horse")
  await visitor.keyboard.press("Enter")
  await visitor.waitForURL(/:\d+\/#\/\w+$/)
  // The first guide fills the home of the new account, and leaves the newcomer where he wanted to be.
  const newcomer = new OutlineClient(visitor.context(), ann.client.address)
  await poll(async () =>
    (await newcomer.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren.map(({ nm }: ItemRecord) => nm),
  ).toEqual(["", "Welcome to Plorin"])
  await poll(() => names(visitor)).toEqual(["Books", "one"])
  await visitor.context().close()

  const own = await openPage(ann.context, address)
  await own.getByRole("button", { name: "Follow this doc" }).click()
  await own.getByText("This is your own list. It's already in your account!").waitFor()
  await own.close()

  // Pasted beside the list, its address goes again and leaves the caret in a text, also at the top of the page.
  await ann.page.locator(".page .project .project > .name > .content", { hasText: "Books" }).click()
  // Home and Enter open an empty row above "Books", and ArrowUp goes into it. After the paste that
  // row has to be gone, with the caret at the start of "Books".
  await ann.press("Home Enter ArrowUp")
  await ann.page.evaluate(address => {
    const clipboardData = new DataTransfer()
    clipboardData.setData("text/plain", address)
    document.activeElement!.dispatchEvent(
      new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
    )
  }, address)
  await poll(() => ann.show()).toBe("|Books{one}")
  await ann.page.getByText("This is your own list. It's already in your account!").waitFor()
})

test("a team space is for its members while updates are off, and deleting it asks", async () => {
  await ann.set("Team|{task}")
  await openDialog(ann.page, "Team")
  const teamSwitch = dialog().getByRole("switch", { name: "Team space" })
  await teamSwitch.click()
  await poll(() => teamSwitch.getAttribute("aria-checked")).toBe("true")
  await teamSwitch.click()
  await poll(() => ann.page.locator(".project.shared").count()).toBe(0)
  await teamSwitch.click()
  await poll(() => teamSwitch.getAttribute("aria-checked")).toBe("true")
  await linkSwitch().click()
  const address = await dialog().getByLabel("Secret link", { exact: true }).inputValue()
  await dialog().getByPlaceholder("Enter emails").fill("bob@example.org")
  await ann.press("Enter")
  await ann.served()

  // A browser that has been here before would start with the switches that it has stored.
  await bob.close()
  bob = await openOutline("mine")
  await bob.client.post("/features/disable/update_notifications", {})
  await bob.page.goto(address)
  await bob.page.getByText('Join the "Team" team space to access this document').waitFor()
  await dialog(bob.page).getByRole("button", { name: "OK" }).click()
  // Before he joins, bob can read but not write. A "!" that got through here would show up as a
  // second one in the "task!" expected below.
  expect(await takesTyping(bob.page, "task")).toBe(false)
  await dialog(bob.page).getByRole("button", { name: "Cancel" }).click()

  const outbox = Object.fromEntries((await ann.client.data()).globals).MAIL_OUTBOX
  const mail = readdirSync(outbox)
    .sort()
    .findLast(file => file.endsWith("invitation.txt"))!
  // The token is whatever follows the last slash, so the mail has to end with the link.
  const access_token = readFileSync(join(outbox, mail), "utf8").trim().split("/").at(-1)!
  await bob.client.post("/get-share-id/", { access_token })
  // A refused try can bring up the dialog, which would be in the way of the next one. Escape
  // clears it after each try, and finally passes the result on unchanged.
  await poll(() => takesTyping(bob.page, "task").finally(() => bob.press("Escape"))).toBe(true)
  await poll(() => dialog().getByRole("listitem").innerText()).not.toContain("invited")

  await ann.press("Escape")
  await poll(() => ann.show()).toBe("Team|{task!}")
  await ann.press("Control+Shift+Backspace")
  await dialog().getByText("you are deleting a team space containing 2 members").waitFor()
  await dialog().getByRole("button", { name: "Delete" }).click()
  await bob.page.getByText("The project was unshared").waitFor()
})

test("after too many dead links, a pasted one tells when it can be opened; files elsewhere don't count", async () => {
  const eve = await openOutline("|")
  onTestFinished(() => eve.close())
  for (let time = 0; time < 5; time++) await eve.client.post("/get-share-id/", { access_token: "nothing" })
  await eve.context.grantPermissions(["clipboard-read", "clipboard-write"])
  // Listening has to start before the pasting, or the request could be missed. It catches the
  // first one, so a lookup for the foreign address, which is pasted first, would end up here and
  // fail the check below.
  const asked = eve.page.waitForRequest("**/get-share-id/")
  for (const host of ["https://files.example.org", eve.client.address]) {
    await eve.page.evaluate(link => navigator.clipboard.writeText(link), `${host}/s/trip/to-${host.length}`)
    await eve.press("Enter Control+v")
  }
  // The token tells the host by its length: the foreign address has 25 characters and would give
  // "to-25". The "&" marks the end of the value, so a longer number cannot pass for it.
  expect((await asked).postData()).toContain(`access_token=to-${eve.client.address.length}&`)
  await eve.page.getByText("Please paste this one again in a quarter of an hour.").first().waitFor()
})
