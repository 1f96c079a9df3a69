/*
 * Runs the settings in real browser pages against a running server. The tests work the dialog
 * through its visible names and roles, then check the outcome in the page, in the data the server
 * returns, or on a second device. Where a failure or a demand for the password is needed, a route
 * answers one request in the server's place and lets the following ones through. Changing a label
 * in the dialog can therefore break a test here.
 */
import { readFileSync } from "node:fs"
import jsQR from "jsqr"
import { URI } from "otpauth"
import type { Page } from "playwright"
import { expect, onTestFinished, test } from "vitest"
import { Devices } from "../../../testing/app/devices"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

async function open(outline = "a"): Promise<OutlinePage> {
  const device = await openOutline(outline)
  // Registered with the running test, so the device is closed even when an expectation fails.
  onTestFinished(() => device.close())
  return device
}

async function openSettings(page: Page) {
  // A string is evaluated as an expression inside the page, where `ioc` is a global. The dialog's
  // code is loaded on demand, so the heading is awaited before a test touches any control.
  await page.evaluate(`ioc("settings:dialog")()`)
  await page.getByRole("heading", { name: "Account", exact: true }).waitFor()
}

/**
 * Without `exact`, Playwright also accepts a part of the name and ignores its case.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true })
const toggle = (page: Page, name: string) => page.getByRole("switch", { name, exact: true })
const style = (page: Page, selector: string, name: string) =>
  page
    .locator(selector)
    .first()
    .evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), name)
/**
 * Asks the server and not the page, so it shows whether a change has really arrived there.
 */
const served = async ({ client }: OutlinePage) => (await client.data()).settings

async function choose(page: Page, dropdown: string, option: string) {
  await page.getByRole("button", { name: dropdown }).click()
  await page.getByRole("menuitem", { name: option, exact: true }).click()
}

test("what is changed offline arrives later; switches follow to other devices, theme and font to new ones", async () => {
  const devices = await Devices.open()
  onTestFinished(() => devices.close())
  const first = await devices.add("looks@example.org")
  const second = await devices.add("looks@example.org")
  const width = async () => (await second.page.locator(".page").boundingBox())!.width
  // Measured before anything changes, as the later comparisons are relative to these two.
  const [narrow, light] = [await width(), await style(second.page, "body", "background-color")]

  await openSettings(first.page)
  await first.context.setOffline(true)
  await choose(first.page, "Theme", "Dark")
  await choose(first.page, "Font", "Typewriter")
  await toggle(first.page, "Full-width page").click()
  // The changes exist only on this device so far. Reopening before they are stored would lose
  // them.
  await first.page.evaluate(`ioc("storage").settled()`)
  // Makes sure that the device really was offline; otherwise the test would prove nothing about
  // late delivery.
  expect(await served(second)).toMatchObject({ theme: "default" })
  await first.reopen(() => first.context.setOffline(false))

  // The new width is the sign that the first device's changes have got through. Only after it does
  // the unchanged background in the next check mean that the theme isn't followed.
  await expect.poll(width).toBeGreaterThan(narrow)
  expect(await style(second.page, "body", "background-color")).toBe(light)
  // A device that joins afterwards starts with the served theme and font, unlike the second one,
  // which was already open.
  const third = await devices.add("looks@example.org")
  expect(await style(third.page, "body", "background-color")).not.toBe(light)
  expect(await style(third.page, ".page .content", "font-family")).toContain("Courier")
})

test("two-factor log-in is set up from its QR code, used with every recovery code, and switched off", async () => {
  const { page, client, context } = await open()
  const { email } = (await client.data()).user
  // Only the first request is refused, which brings up the password form. The retry after the
  // confirmation reaches the real server.
  await page.route("**/api/mfa/init/", route => route.fulfill({ status: 403, json: { authType: "password" } }), {
    times: 1,
  })
  await openSettings(page)
  await toggle(page, "MFA").click()
  await page.getByPlaceholder("Password", { exact: true }).fill("correct horse")
  await button(page, "Confirm password").click()
  await button(page, "Setup MFA").click()
  // Listening starts before the click, since a download that begins at once could otherwise be
  // missed.
  const download = page.waitForEvent("download")
  await button(page, "Download").click()
  const codes = readFileSync(await (await download).path(), "utf8").split("\n")
  expect(await page.locator("#recovery-codes .code").allInnerTexts()).toEqual(codes)
  await button(page, "Next").click()

  // Reads the drawn pixels out of the canvas, which is taken to be square. They are spread into a
  // plain array to cross from the page to the test, then wrapped again for `jsQR`.
  const { size, pixels } = await page.getByRole("img", { name: "QR code" }).evaluate((canvas: HTMLCanvasElement) => ({
    size: canvas.width,
    pixels: [...canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.width).data],
  }))
  // The QR code holds an otpauth address, from which the test builds the same code generator that
  // a phone would.
  const authenticator = URI.parse(jsQR(Uint8ClampedArray.from(pixels), size, size)!.data)
  await button(page, "Next").click()
  // One digit short of the usual six, so it can't be right by chance.
  await page.getByPlaceholder("Enter code").fill("12345")
  await page.keyboard.press("Enter")
  await page.getByText("This code is wrong or too old.").waitFor()
  await page.getByPlaceholder("Enter code").fill(authenticator.generate())
  await page.keyboard.press("Enter")
  await page.getByText("Hooray! MFA is set up!").waitFor()
  await page.keyboard.press("Escape")
  expect(await toggle(page, "MFA").isChecked()).toBe(true)

  // Uses up every code but the first. Each log-in must still ask for the second factor, and each
  // code is spent once, so `codes[0]` is then the last one left.
  for (const recovery_code of codes.slice(1)) {
    expect(await client.post("/api/auth", { email, password: "correct horse" })).toMatchObject({
      is_mfa_required: true,
    })
    await client.post("/api/auth/mfa/recovery-code/", { recovery_code })
  }
  // A page made by the browser itself gets its own context, so it doesn't share the session of
  // `page` and has to log in.
  const elsewhere = await context.browser()!.newPage()
  onTestFinished(() => elsewhere.close())
  await elsewhere.goto(client.address)
  await button(elsewhere, "Log in").click()
  await elsewhere.locator("input[name=email]").fill(email)
  await elsewhere.keyboard.press("Enter")
  await elsewhere.locator("input[name=password]:focus").fill("correct horse")
  await elsewhere.keyboard.press("Enter")
  await button(elsewhere, "Use a recovery code").click()
  await elsewhere.locator("input[name=authenticatorCode]").fill(codes[0]!)
  await elsewhere.keyboard.press("Enter")
  await button(elsewhere, "Show recovery codes").click()
  const fresh = await elsewhere.locator(".code").allInnerTexts()
  // Spending the last code must bring a full new list: as many unknown codes as the old list had.
  // A single code carried over would make the count too small.
  expect(fresh.filter(code => !codes.includes(code))).toHaveLength(codes.length)
  await button(elsewhere, "Get new codes").click()
  await button(elsewhere, "Ok").click()
  await elsewhere.locator("#recovery-codes").waitFor()
  // Asking for new codes replaces the list again, so the one shown a moment ago must be gone.
  expect(await elsewhere.locator(".code").allInnerTexts()).not.toContain(fresh[0])

  await elsewhere.keyboard.press("Escape")
  await openSettings(elsewhere)
  await toggle(elsewhere, "MFA").click()
  await button(elsewhere, "Disable").click()
  await expect.poll(() => toggle(elsewhere, "MFA").isChecked()).toBe(false)
  // The password alone is enough again, which shows that the server has switched it off and not
  // just the page.
  expect(await client.post("/api/auth", { email, password: "correct horse" })).not.toHaveProperty("is_mfa_required")
})

test("the account's fields save what was typed last, and say when they can't", async () => {
  const device = await open()
  const { page } = device
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const user = async () => (await device.client.data()).user
  await openSettings(page)

  let release = () => {}
  // Holds back the name requests until `release` is called, so "Ann Lee" is entered while the
  // request for "Ann" is still under way. The later name has to win.
  const held = new Promise<void>(resolve => (release = resolve))
  await page.route("**/change_name", route => held.then(() => route.continue()))
  for (const name of ["Ann", "Ann Lee"]) {
    await field("Name").fill(name)
    await field("Name").blur()
  }
  release()
  await expect.poll(user).toMatchObject({ firstName: "Ann", lastName: "Lee" })

  // Password managers do this unasked.
  await field("Email").evaluate((input: HTMLInputElement) => {
    input.focus()
    input.value = ""
    input.setRangeText("filled")
    input.dispatchEvent(new InputEvent("input", { bubbles: true }))
    input.blur()
  })
  // "filled" is no email address, yet text put in by a script gets no complaint. The "abc" entered
  // next does.
  expect(await page.getByText("Please include a valid email address").count()).toBe(0)
  await field("Email").fill("abc")
  await field("Email").blur()
  await page.getByText("Please include a valid email address").waitFor()
  // Three attempts follow with the same address: this one fails in the network, the next is met
  // with a demand for the password, and the retry after the confirmation goes through.
  await page.route("**/api/change_email", route => route.abort(), { times: 1 })
  await field("Email").fill("new@example.org")
  await field("Email").blur()
  await page.getByText("There was a problem changing your email.").waitFor()
  const demand = { status: 403, json: { authType: "password" } }
  await page.route("**/api/change_email", route => route.fulfill(demand), { times: 1 })
  await field("Email").press("Enter")
  await page.getByPlaceholder("Password", { exact: true }).fill("correct horse")
  await button(page, "Confirm password").click()
  const sent = page.getByRole("status").filter({ hasText: "We’ve sent" })
  expect(await sent.innerText()).toMatch(/a file in \S+outbox/)
  const [message, next] = [(await sent.boundingBox())!, (await field("Password").boundingBox())!]
  // The lower edge of the message may touch the upper edge of the next field but not cover it.
  expect(message.y + message.height).toBeLessThanOrEqual(next.y)
  expect(await user()).toMatchObject({ email: "new@example.org" })

  await field("Password").focus()
  // The keys below go to whatever has the focus, so typing must wait until the first of the
  // password fields has it.
  await page.locator("[name=new_password1]:focus").waitFor()
  await device.press("'another password' Tab 'another password' Tab 'wrong' Enter")
  // A wrong old password marks its field as invalid and puts the focus there. Only this field is
  // filled again, so the new password typed twice before must have been kept.
  await page.locator("[name=old_password][aria-invalid]:focus").fill("correct horse")
  await device.press("Enter")
  await field("Password").waitFor()
  // Confirms access with the new password, which the server must know by now.
  await device.client.post("/api/auth/sudo/", { password: "another password" })

  // Escape is pressed with the cursor still in the field, without a blur by the test, and the name
  // must be saved all the same.
  await field("Name").fill("Ann Escape")
  await device.press("Escape")
  await expect.poll(user).toMatchObject({ lastName: "Escape" })
})

test("a name that another device has changed shows in the settings, though this one was away", async () => {
  const device = await open()
  // The name is changed while the device is closed, so no push can tell it; it has to learn the
  // name when it starts again.
  await device.reopen(() => device.client.post("/change_name", { name: "Ann New", clientId: "phone" }))
  await openSettings(device.page)
  await expect.poll(() => device.page.getByLabel("Name", { exact: true }).inputValue()).toBe("Ann New")
})

test("a backup is made by its switch and restored beside the outline of today", async () => {
  const device = await open("old{child}")
  const { page, context } = device
  await openSettings(page)
  const opening = () => context.waitForEvent("page")

  // The wait for the new page is set up first and the click comes second, so a page that opens at
  // once isn't missed.
  const [where] = await Promise.all([opening(), toggle(page, "Auto-backup my Plorin to Dropbox").click()])
  await where.getByText("Your backups go to a folder").waitFor()
  await expect.poll(() => served(device)).toMatchObject({ backup_to_dropbox: true })
  // Renames the item after the backup was made, so that the backup and the outline of today can be
  // told apart.
  await device.client.push([["edit", { projectid: await device.id("old"), name: "new" }]])

  const [list] = await Promise.all([opening(), page.getByRole("link", { name: "Restore from a Dropbox" }).click()])
  await button(list, "Restore").click()
  // The backup comes back as an item of its own that holds "old", and "new" stays beside it
  // untouched. The pattern leaves room for whatever follows "Backup of" in the title.
  await expect.poll(() => device.show()).toMatch(/^\+ Backup of .*\{\+ old\{child\}\} \/ new\{child\}$/)
})
