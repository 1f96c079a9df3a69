/*
 * Starts the page in the state of a particular user and checks which dialogs and home page follow.
 * Each test opens an outline of its own, then reloads it with chosen globals and, where needed, an
 * experiment's cookie; these take effect only through that reload. Afterwards it works with
 * visible buttons and texts, and reads the page's own objects where the screen can't tell.
 */
import { afterEach, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
afterEach(() => outline.close())

const dialog = () => outline.page.getByRole("dialog")
const button = (name: string) => outline.page.getByRole("button", { name, exact: true })
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

/** Starts the page again with these globals in place of the service's, and without a first guide. */
async function startWith(globals: Record<string, unknown>, experiment?: string) {
  // The cookie is set before the reload, so the request for the page already carries it.
  if (experiment) {
    await outline.context.addCookies([{ name: `experiment__${experiment}`, value: "1", url: outline.client.address }])
  }
  // An init script runs ahead of the page's own scripts, on this reload and on every later one.
  await outline.page.addInitScript(globals => {
    localStorage.setItem("PREVENT_ONBOARDING", "true")
    // The empty setter lets the page assign these names without an error and without effect.
    for (const [name, value] of Object.entries(globals)) {
      // A copy, since the page clears the first load's flags when it has run here before.
      Object.defineProperty(globalThis, name, { get: () => structuredClone(value), set: () => {} })
    }
  }, globals)
  await outline.reload()
}

const newUser = { FIRST_LOAD_FLAGS: { isNewUser: true } }

test("the weekly report counts the week, links to searches, and shows once", async () => {
  outline = await openOutline("a{b} / c")
  // Both times lie eight days back, a full week and a day, which the dialog gives as 1 week.
  await startWith({ COHORT: daysAgo(8), LAST_WEEKLY_REPORT: daysAgo(8) })
  await dialog().getByText("You’ve used Plorin for 1 week.").waitFor()
  // The three are a, its child b, and c.
  expect(await dialog().innerText()).toContain("Total Bullets: 3")
  await dialog().getByRole("link", { name: "view" }).first().click()
  await dialog().waitFor({ state: "hidden" })
  expect(await outline.page.getByRole("textbox", { name: "Search" }).inputValue()).toBe("last-changed:7d")

  // The globals still claim a report eight days old after this reload, so what keeps the dialog
  // away must be remembered elsewhere.
  await outline.reload()
  // Before loading ends no dialog could be open, and the check below would prove nothing.
  await outline.page.locator("#loadingScreen").waitFor({ state: "hidden" })
  expect(await outline.page.evaluate("ioc('dialogs').current")).toBe(null)
})

test("a rating is recorded before the closing of its prompt", async () => {
  outline = await openOutline("a")
  await startWith({ FIRST_LOAD_FLAGS: { showFriendRecommendation: true } })
  await button("It’s okay.").hover()
  await dialog().getByText("It’s okay.").waitFor()
  // Emptied just before the click, the queue holds only what the rating and the closing add.
  await outline.page.evaluate("Object.assign(ioc('ga'), { account: 'test', queue: [] })")
  await button("It kinda stinks.").click()
  await dialog().getByText("Thanks for your feedback!").waitFor()
  // Of each entry's path only the part behind "10_days/" is compared, and the order counts: the
  // rating first, then the closing.
  await expect
    .poll(() => outline.page.evaluate("ioc('ga').queue.map(([, path]) => path.split('10_days/')[1])"))
    .toEqual(["rating_given/low", "rating_dialog_closed/"])
})

test("with templates on the home page, a new user sees the intro and can then just type", async () => {
  outline = await openOutline("")
  await startWith(newUser, "guide_g/yY0Wuh/inline-template-browser_exp5")
  await button("Next").waitFor()
  expect(await button("Previous").count()).toBe(0)
  // Goes from the first step to the second, back, and on to the third, where the button reads "Get
  // Started".
  for (const name of ["Next", "Previous", "Next", "Next", "Get Started"]) await button(name).click()
  await dialog().waitFor({ state: "hidden" })

  const page = () => outline.page.locator(".page").innerHTML()
  await expect.poll(page).toContain("What's on your mind?")
  await expect.poll(page).toContain("Project board")
  await outline.press("'abc'")
  // The prompt and the templates are drawn on the page but are no part of the outline, which holds
  // just the typed letters.
  expect(await outline.show()).toBe("abc|")
  await outline.press("Backspace Backspace Backspace")
  await button("New").click()
  await expect.poll(page).not.toContain("What's on your mind?")
})

test("the left bar's experiment opens it, under another name and with a button for a new page", async () => {
  outline = await openOutline("a")
  await startWith({}, "guide_g/pl/onboarding_exp2")
  await outline.page.getByText("Your notes").waitFor()
  await button("New").click()
  await outline.press("'b'")
  // The new page follows a on the same level and has the caret at once, so b needs no click.
  expect(await outline.show()).toBe("a / @ b|")
})

test("the dashboard's experiment makes a new user's home one, whose button offers templates", async () => {
  outline = await openOutline("a")
  await startWith(newUser, "guide_g/pl/dashboard_templates_exp4")
  // Looks only inside the page, since the left bar can have a button of the same name.
  await outline.page.locator(".page").getByRole("button", { name: "New", exact: true }).click()
  await dialog().getByText("Project board").waitFor()
  expect(await button("Add a card at the end").count()).toBe(0)
})
