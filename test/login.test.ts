/*
 * Walks through sign-up, log-in, password reset, second factor and a failing service in a browser,
 * with a separate service and data folder for each visitor. Arriving starts the service, opens the
 * page and registers the clean-up with the running test, so it has to be called inside one. Two
 * clocks are at work: the service reads a time that moves when the test adds to it, while the
 * page's timers follow Playwright's clock. Steps go from field to field by focus, so a test also
 * fails if the caret doesn't come by itself.
 */
import { once } from "node:events"
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { TOTP } from "otpauth"
import type { Browser, BrowserContext, Page, Route } from "playwright"
import { SMTPServer } from "smtp-server"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { startService } from "../src/service"
import { built } from "../src/testing/app/build"
import { launchBrowser, OutlineClient } from "../src/testing/app/outline-page"

const PASSWORD = "correct horse"
const TRY_LATER = "There was a problem logging in, please try again later."
const WRONG_CODE = "This code is wrong or too old."
const MINUTE = 60_000

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser?.close())

/** Somebody in front of the first screen, with a service of their own whose clock the test moves. */
class Visitor {
  /**
   * Starts at the real time and then stands still, so codes and log-ins grow old only by what a
   * test adds.
   */
  now = Date.now()
  readonly data = mkdtempSync(join(tmpdir(), "plorin-login-"))
  address!: string
  context!: BrowserContext
  page!: Page
  mailServerIsDown = false
  /**
   * Stays empty without a mail server; lastMail then turns to the outbox folder.
   */
  private readonly received: string[] = []

  static async arrive({ sendsMail = false } = {}): Promise<Visitor> {
    const visitor = new Visitor()
    const service = await startService({
      port: 0,
      dataFolder: visitor.data,
      pageFolder: built("page"),
      passwordCost: 4,
      // Passed as a function, so the running service sees each later change of the field.
      now: () => visitor.now,
      smtp: sendsMail ? await visitor.startMailServer() : undefined,
    })
    visitor.address = service.address
    visitor.context = await browser.newContext()
    // The order counts: the browser lets go of the service, the service of its folder, and then
    // the folder is removed.
    onTestFinished(async () => {
      await visitor.context.close()
      await service.close()
      rmSync(visitor.data, { recursive: true, force: true, maxRetries: 20 })
    })
    visitor.page = await visitor.context.newPage()
    // Runs before the page's own scripts at every load, so the setting is there from the first
    // visit on.
    await visitor.page.addInitScript(() => localStorage.setItem("PREVENT_ONBOARDING", "true"))
    // Installed before the page loads, so the timers made at its start can be moved forward as
    // well.
    await visitor.page.clock.install()
    await visitor.page.goto(service.address)
    return visitor
  }

  private async startMailServer() {
    const server = new SMTPServer({
      authOptional: true,
      disableReverseLookup: true,
      onData: async (stream, _, done) => {
        // The mail is kept even when the server then reports an error, so received may hold one
        // that the service counts as failed. A later mail still comes last in the list.
        this.received.push((await stream.toArray()).join(""))
        done(this.mailServerIsDown ? new Error("down") : null)
      },
    })
    const listening = server.listen(0, "127.0.0.1")
    // The port is chosen by the system and known only once the server listens.
    await once(listening, "listening")
    onTestFinished(() => server.close())
    return {
      host: "127.0.0.1",
      port: (listening.address() as AddressInfo).port,
      secure: false,
      from: "plorin@example.org",
    }
  }

  /** Opens Ann's account from another device, and gives that device. */
  async openAccount(): Promise<OutlineClient> {
    // A context has its own cookies, so this sign-up leaves the visitor's page logged out.
    const context = await browser.newContext()
    onTestFinished(() => context.close())
    const client = new OutlineClient(context, this.address)
    await client.signUp("ann@example.org")
    return client
  }

  async openAccountWithSecondFactor() {
    const client = await this.openAccount()
    const headers = { "X-Requested-With": "XMLHttpRequest" }
    const reply = await client.context.request.get(`${this.address}/api/mfa/init/`, { headers })
    const { secret, recovery_codes } = await reply.json()
    // Moves the service's clock by a minute before each code. A code covers thirty seconds by
    // default, so the next one falls into a later period and isn't a repetition. It is reckoned
    // from the same clock that the service reads, so both agree.
    const nextCode = () => {
      this.now += MINUTE
      return new TOTP({ secret }).generate({ timestamp: this.now })
    }
    // The factor is set up in two steps: the first hands out the secret, and the second proves
    // with a code that it was taken over.
    await client.post("/api/mfa/enable/", { mfa_code: nextCode() })
    return { client, nextCode, recoveryCodes: recovery_codes as string[] }
  }

  /** Types into a field that has got the caret by itself, and presses Enter. */
  async enter(placeholder: string, text: string): Promise<void> {
    await this.page.fill(`input[placeholder="${placeholder}"]:focus`, text)
    await this.page.keyboard.press("Enter")
  }

  /** Slowly, as a hand does: whatever moves the button meanwhile loses the click. */
  async click(name: string): Promise<void> {
    // Before its first frame a dialog stands still as well, and on a busy machine that comes late.
    await this.page.waitForFunction(() => {
      // Without a dialog there is nothing to wait for. With one, a transform of none tells that it
      // has stopped moving.
      const dialog = document.querySelector(".dialog-box")
      return !dialog || getComputedStyle(dialog).transform === "none"
    })
    await this.page.getByRole("button", { name, exact: true }).click({ delay: 100 })
  }

  /**
   * Begins at the first screen and ends with the password. With a second factor the caller has to
   * enter the code.
   */
  async logIn(): Promise<void> {
    await this.click("Log in")
    await this.enter("Email", "ann@example.org")
    await this.enter("Password", PASSWORD)
  }

  sees(text: string): Promise<void> {
    return this.page.getByText(text).waitFor()
  }

  async hasCaretInOutline(): Promise<void> {
    // An element without size doesn't count as visible for Playwright, so being in the document
    // with the focus is enough.
    await this.page.waitForSelector(".page .content:focus", { state: "attached" })
  }

  lastMail(): string {
    // Without a mail server the newest mail is the last file by name, so the names in the outbox
    // must sort by time.
    if (this.received.length) return this.received.at(-1)!
    const outbox = join(this.data, "outbox")
    return readFileSync(join(outbox, readdirSync(outbox).sort().at(-1)!), "utf8")
  }

  mailedCode(): string {
    return /Your code is (\d+)/.exec(this.lastMail())![1]!
  }
}

test("a new user comes to the first line by keyboard alone", async () => {
  const ann = await Visitor.arrive()
  await ann.sees("A simpler way to stay organized.")
  await ann.page.keyboard.press("Tab")
  await ann.page.keyboard.press("Enter")
  await ann.enter("Email", "ann@example.org")
  await ann.enter("Password", "short")
  await ann.sees("Please choose a password with at least 10 characters.")
  expect(await ann.page.getAttribute("[name=password]", "autocomplete")).toBe("new-password")
  // An hour between the two tries must not spoil a sign-up that no code has to confirm.
  ann.now += 60 * MINUTE
  await ann.enter("Password", PASSWORD)
  await ann.hasCaretInOutline()
  await ann.page.keyboard.type("My first line")
  // The client uses the visitor's own context and with it the log-in just made, so it reads what
  // the service has saved.
  await expect.poll(() => new OutlineClient(ann.context, ann.address).show()).toBe("My first line")
})

test("an unknown address opens no account at the log-in, and goes along to the sign-up", async () => {
  const ann = await Visitor.arrive()
  await ann.click("Log in")
  await ann.enter("Email", "ann@example.org")
  await ann.sees("There is no account with this email.")
  await ann.click("Sign up")
  // The address isn't entered again here: the caret has to be in the password field with the
  // address already taken over.
  await ann.enter("Password", PASSWORD)
  await ann.hasCaretInOutline()
})

test("half an address holds up neither the mouse nor the keyboard", async () => {
  const ann = await Visitor.arrive()
  await ann.click("Sign up")
  await ann.page.fill("[name=email]:focus", "ann@")
  // The unfinished address must not keep the other face from opening.
  await ann.click("Log in")
  await ann.sees("Don't have an account?")
  await ann.page.fill("[name=email]:focus", "ann@")
  // Leaving the field by keyboard brings the complaint, but the focus still moves on to the
  // button.
  await ann.page.keyboard.press("Tab")
  await ann.sees("Please enter a valid email.")
  await ann.page.waitForSelector("[type=submit]:focus")
})

// Under both faces the account exists already, so even the sign-up has to ask for the current
// password and offer a new one.
test.each(["Log in", "Sign up"])("a wrong password under %s is told, and a new one can be had", async face => {
  const ann = await Visitor.arrive()
  await ann.openAccount()
  await ann.click(face)
  await ann.enter("Email", "ann@example.org")
  await ann.enter("Password", "forgotten horse")
  await ann.sees("Email and password don’t match.")
  expect(await ann.page.getAttribute("[name=password]", "autocomplete")).toBe("current-password")

  const [reset] = await Promise.all([ann.context.waitForEvent("page"), ann.page.click("text=Forgot your password?")])
  await reset.fill("[name=email]", "ann@example.org")
  await reset.click("button")
  // Without a mail server the page names the folder in which the mail was put.
  expect(await reset.innerText("code")).toBe(join(ann.data, "outbox"))
  await reset.goto(/http\S+/.exec(ann.lastMail())![0])
  for (const name of ["password", "repeated"]) await reset.fill(`[name=${name}]`, "another horse")
  await reset.click("button")
  await reset.waitForSelector("text=Your new password is set")
  await reset.close()
  // The caret is no longer sure to be in this field after the other window, and enter accepts a
  // focused field only.
  await ann.page.focus("[name=password]")
  await ann.enter("Password", "another horse")
  await ann.hasCaretInOutline()
})

test("with a mail server a code signs up and logs in, and one that came too late is replaced", async () => {
  const ann = await Visitor.arrive({ sendsMail: true })
  await ann.click("Sign up")
  ann.mailServerIsDown = true
  await ann.enter("Email", "ann@example.org")
  await ann.sees("We couldn’t send you a code.")
  ann.mailServerIsDown = false
  // The address is still in the field after the failure, so another Enter is enough.
  await ann.page.press("[name=email]", "Enter")
  await ann.sees("We sent a one-time verification code to your email.")
  await ann.enter("Code", ann.mailedCode())
  await ann.hasCaretInOutline()

  // Without its cookies the browser is logged out while the outline stays open. The typing leads
  // to a save, and that brings the expiry to light.
  await ann.context.clearCookies()
  await ann.page.keyboard.type("milk")
  await ann.sees("Your current login has expired")
  await ann.sees("We sent a one-time verification code to your email.")
  // Twenty minutes are more than a mailed code lasts, so the right code is refused.
  ann.now += 20 * MINUTE
  await ann.enter("Code", ann.mailedCode())
  await ann.sees(WRONG_CODE)
  // The new mail must have been sent before it is read; otherwise mailedCode would give the old
  // code once more.
  await Promise.all([ann.page.waitForResponse(/api\/auth/), ann.click("Send a new code")])
  await ann.enter("Code", ann.mailedCode())
  await ann.hasCaretInOutline()
})

test("the second factor is asked for, and a recovery code stands in for it", async () => {
  const ann = await Visitor.arrive()
  const { recoveryCodes } = await ann.openAccountWithSecondFactor()
  await ann.logIn()
  await ann.enter("code", "")
  await ann.sees("Please enter the code from your authenticator app.")
  // Five digits can't match, as a code has six by default.
  await ann.enter("code", "12345")
  await ann.sees(WRONG_CODE)
  await ann.click("Use a recovery code")
  // Too much time has passed since the password, so even a valid recovery code is turned down. It
  // isn't used up by that: the same one is accepted below.
  ann.now += 20 * MINUTE
  await ann.enter("recovery code", recoveryCodes[0]!)
  await ann.sees("This took too long. Please start logging in again.")

  // Leads back to the password, with the address still known.
  await ann.page.keyboard.press("Escape")
  await ann.enter("Password", PASSWORD)
  await ann.click("Use a recovery code")
  await ann.enter("recovery code", recoveryCodes[0]!)
  await ann.hasCaretInOutline()
})

test("an expired log-in takes the second factor too, and then saves what was typed", async () => {
  const ann = await Visitor.arrive()
  const { client, nextCode } = await ann.openAccountWithSecondFactor()
  await ann.logIn()
  await ann.enter("code", nextCode())
  await ann.hasCaretInOutline()

  await ann.context.clearCookies()
  await ann.page.keyboard.type("milk")
  await ann.enter("Password", PASSWORD)
  // Going back from the code asks for the password again, and the second round must work like the
  // first.
  await ann.click("back")
  await ann.enter("Password", PASSWORD)
  await ann.enter("code", nextCode())
  await ann.hasCaretInOutline()
  // Typed without a click, so the caret has to be where it was, after milk. The word at the
  // service then holds both parts.
  await ann.page.keyboard.type("shake")
  await expect.poll(() => client.show()).toBe("milkshake")
})

// Three ways to fail: no connection, an error as the answer, and no answer at all. In the last the
// request stays open and the page's clock jumps a minute, so its own time limit strikes.
test.each<[string, (route: Route, page: Page) => Promise<void>]>([
  ["refuses", route => route.abort()],
  ["fails", route => route.fulfill({ status: 502, body: "Bad Gateway" })],
  ["hangs", (_, page) => page.clock.fastForward(MINUTE)],
])("a service that %s is told at every step, and the next press works", async (_, fail) => {
  const ann = await Visitor.arrive()
  const { nextCode } = await ann.openAccountWithSecondFactor()
  await ann.click("Log in")
  // The list is built once, before the loop. nextCode therefore moves the clock a single time, and
  // its code is still good when its turn comes.
  for (const [field, text] of Object.entries({ Email: "ann@example.org", Password: PASSWORD, code: nextCode() })) {
    // The field must have the caret before the route is set, or a late request of the step before
    // could use up the single failure.
    await ann.page.waitForSelector(`[placeholder=${field}]:focus`)
    await ann.page.route(/api\/auth/, route => fail(route, ann.page), { times: 1 })
    await ann.enter(field, text)
    await ann.sees(TRY_LATER)
    // Enter alone is enough, because the field has kept its text. The route has served its one
    // time, so this request reaches the service.
    await ann.page.keyboard.press("Enter")
  }
  await ann.hasCaretInOutline()
})

test.each([
  { name: "before the log-in", logsIn: false },
  { name: "right after it", logsIn: true },
])("an outline that doesn't come $name leaves a button that tries again", async ({ logsIn }) => {
  const ann = await Visitor.arrive()
  await ann.openAccount()
  await ann.sees("A simpler way to stay organized.")
  // A log-in asks whether the browser has kept it, and then starts anew.
  await ann.page.route(/get_user_data/, () => ann.page.clock.fastForward(MINUTE), { times: logsIn ? 2 : 1 })
  await (logsIn ? ann.logIn() : ann.page.reload())
  await ann.click("Try again")
  if (!logsIn) await ann.logIn()
  await ann.hasCaretInOutline()
})

test("two Plorins on one machine keep one browser logged in, also where an earlier version did", async () => {
  // Cookies are kept by host and not by port, so two services on one machine share them and must
  // not overwrite each other's.
  const [first, second] = [await Visitor.arrive(), await Visitor.arrive()]
  const { context } = first
  const clients = [first, second].map(({ address }) => new OutlineClient(context, address))
  for (const [index, client] of clients.entries()) {
    await client.signUp("ann@example.org")
    // For the first service alone the cookie is given the plain name, with its value unchanged.
    // The second then signs up beside it.
    if (index) continue
    const [cookie] = await context.cookies()
    await context.clearCookies()
    await context.addCookies([{ ...cookie!, name: "plorin_session" }])
  }
  // Both are asked after the second sign-up, so a cookie that had replaced the first one would
  // show here.
  expect(await Promise.all(clients.map(client => client.data().then(({ user }) => user.email)))).toEqual([
    "ann@example.org",
    "ann@example.org",
  ])
})
