/*
 * Plays one long story with two accounts and a visitor without one, each in a browser context of
 * their own. Ann shares a list by email and by link, Bob joins through the link with his last
 * recovery code, and the visitor just opens it. Their edits, comments and mentions must then be
 * counted alike before and after a restart of the service. The steps build on each other, so an
 * added edit also changes the counts expected further down.
 */
import { TOTP } from "otpauth"
import type { Page } from "playwright"
import { expect, onTestFinished, test } from "vitest"
import { Devices } from "../src/testing/app/devices"
import { OutlineClient, OutlinePage, openPage, press } from "../src/testing/app/outline-page"

const { poll } = expect
/**
 * Looks for part of the text, so "tent" still finds the item once it reads "tents".
 */
const name = (page: Page, text: string) => page.locator(".page .name > .content", { hasText: text })
const button = (page: Page, label: string) => page.getByRole("button", { name: label, exact: true })

/** Unread updates and mentions in the whole outline. */
const counts = (page: Page) =>
  page.evaluate(() => {
    // Any item leads to the root of the tree, so the first editor on the page will do. The page
    // must show at least one.
    const { item } = document.querySelector<any>(".page .content").editor
    const updates = item.projectTree.rootProject.featured("updates")
    return [updates.updatesCountToShow(), updates.mentionsCountToShow()]
  })

/**
 * Cuts off what follows the bullet and makes every kind of blank a plain space, which leaves a
 * line like "Robert mentioned you".
 */
const annotations = async (page: Page) =>
  (await page.locator(".page .annotations").allInnerTexts()).map(line => line.replace(/\s•.*/, "").replace(/\s/g, " "))

async function typeAfter(page: Page, text: string, keys: string) {
  // Clicks far to the right of the short text, which puts the caret at its end: "tent" becomes
  // "tents".
  await name(page, text).click({ position: { x: 400, y: 10 } })
  await press(page, keys)
}

async function mention(page: Page, person: string) {
  await press(page, "' @'")
  await page.locator(".suggestMenu").getByRole("menuitem", { name: person, exact: true }).click()
}

async function openShareDialog(page: Page, text: string) {
  await name(page, text).hover()
  await page.locator(".itemMenu").click()
  await page.getByRole("menuitem", { name: /^Shared?$/ }).click()
}

/** Gives the account a second factor, and answers the only recovery code that it leaves unused. */
async function addSecondFactor(client: OutlineClient, email: string): Promise<string> {
  const headers = { "X-Requested-With": "XMLHttpRequest" }
  const reply = await client.context.request.get(`${client.address}/api/mfa/init/`, { headers })
  const { secret, recovery_codes: codes } = await reply.json()
  await client.post("/api/mfa/enable/", { mfa_code: new TOTP({ secret }).generate() })
  // A recovery code is spent by a log-in, so the loop logs in once for every code but the first.
  for (const recovery_code of codes.slice(1)) {
    await client.post("/api/auth", { email, password: "correct horse" })
    await client.post("/api/auth/mfa/recovery-code/", { recovery_code })
  }
  return codes[0]
}

test("two accounts and a visitor work on one list, from sharing it to closing it", async () => {
  const devices = await Devices.open()
  onTestFinished(() => devices.close())
  const { browser, service } = devices
  const ann = await devices.add("ann@example.org")
  await ann.set("Trip{tent / map / food} / private")
  // Bob's account is set up in a separate context, so the one in which he opens the link starts
  // without a session.
  const bobAtHome = new OutlineClient(await browser.newContext(), service.address)
  await bobAtHome.signUp("bob@example.org")
  await bobAtHome.post("/change_name", { name: "Bob" })
  const lastCode = await addSecondFactor(bobAtHome, "bob@example.org")

  await openShareDialog(ann.page, "Trip")
  await ann.press("'bob@example.org' Enter")
  await ann.page.getByRole("switch", { name: "Share via secret link" }).click()
  const link = await ann.page.getByLabel("Secret link", { exact: true }).inputValue()
  await ann.press("Escape")
  // The sharing must have reached the service before somebody else opens the link.
  await ann.served()

  const context = await browser.newContext()
  const bob = new OutlinePage(context, await openPage(context, link), new OutlineClient(context, service.address))
  await button(bob.page, "Follow this doc").click()
  await bob.page.getByPlaceholder("Email").fill("bob@example.org")
  await bob.press("Enter")
  await bob.page.getByPlaceholder("Password").fill("correct horse")
  await bob.press("Enter")
  await button(bob.page, "Use a recovery code").click()
  await bob.page.getByPlaceholder("recovery code").fill(lastCode)
  await bob.press("Enter")
  await bob.page.waitForURL(/:\d+\/#\/\w+$/)
  await button(bob.page, "Show recovery codes").click()
  await bob.page.locator("#recovery-codes").waitFor()
  await bob.press("Escape")
  await button(bob.page, "Updates").click()
  await button(bob.page, "Mark as read").click()
  await bob.page.locator(".caughtUp button").click()
  // A change in the second of a mark counts as read.
  const second = Math.floor(Date.now() / 1000)
  const visitor = await openPage(await browser.newContext(), link)
  // If the mark fell at 100.9 seconds, `second` is 100 and this waits for 101, so that the edits
  // below count as unread.
  await poll(async () => Math.floor(Date.now() / 1000)).toBeGreaterThan(second)

  await typeAfter(visitor, "tent", "'s'")
  await typeAfter(visitor, "map", "'s'")
  await mention(visitor, "Bob")
  await typeAfter(bob.page, "food", "'!'")
  await mention(bob.page, "ann")
  await name(ann.page, "tents").hover()
  await button(ann.page, "Comment").click()
  await ann.press("'which one?'")
  await poll(() => name(visitor, "food!").locator("mention").innerText()).toContain("ann")
  await poll(() => counts(ann.page)).toEqual([2, 1])
  // The visitor's edit, the comment and its container; the visitor's mention.
  await poll(() => counts(bob.page)).toEqual([3, 1])
  await button(bob.page, "Mentions").click()
  await poll(() => annotations(bob.page)).toEqual(["anonymous mentioned you"])
  await button(bob.page, "Mentions").click()

  await bob.page.evaluate(`ioc("settings:dialog")()`)
  await bob.page.getByRole("textbox", { name: /name/i }).fill("Robert")
  await bob.press("Enter")
  // The mention follows the new name on all three pages, also on the visitor's, who wrote it as
  // "Bob".
  for (const page of [ann.page, visitor, bob.page])
    await poll(() => name(page, "maps").locator("mention").innerText()).toContain("Robert")
  await bob.press("Escape")

  await button(ann.page, "Mentions").click()
  await poll(() => annotations(ann.page)).toEqual(["Robert mentioned you"])
  await ann.page.getByRole("toolbar").getByRole("button", { name: "Mark read", exact: true }).click()
  await ann.page.locator(".caughtUp button").click()

  // Both must have sent everything, as the restart shows what the service itself has kept.
  await Promise.all([ann.served(), bob.served()])
  await service.kill()
  await service.start()
  await Promise.all([ann.reopen(), bob.reopen()])
  await poll(() => counts(bob.page)).toEqual([3, 1])
  // Marking the mention as read took away that one alone; the two updates stay unread.
  await poll(() => counts(ann.page)).toEqual([2, 0])
  // A new device of the same account gets the same counts, so what was read belongs to the account
  // and not to the browser.
  expect(await counts((await devices.add("ann@example.org")).page)).toEqual([2, 0])

  await openShareDialog(ann.page, "Trip")
  // Bob has access by his email and the visitor by the link, so both have to be withdrawn before
  // both pages close.
  await button(ann.page, "Remove bob@example.org").click()
  await ann.page.getByRole("switch", { name: "Share via secret link" }).click()
  for (const page of [bob.page, visitor]) await page.getByText("The project was unshared").waitFor()
})
