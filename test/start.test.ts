/*
 * Opens the outline in real browser pages and checks what it shows, stores and sends when the
 * service, the session, the storage or a plug-in fails. A test opens its own device, a browser
 * context with a page and a client that talks to the service directly, breaks something by a
 * route, a script or a log-out, and then compares the page with what the service holds. Tabs of
 * one context share cookies and storage, which is how the log-in tests let one tab act on another.
 * `eve` is the second account that the tests share.
 */
import type { Page, Route } from "playwright"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { Devices } from "../src/testing/app/devices"
import { type OutlinePage, openOutline, openPage, press } from "../src/testing/app/outline-page"

/** Another user. Keeps the browser and the service open between the tests. */
let eve: OutlinePage
// Her outline is the one word "secret", so that word on a page tells that her outline has taken
// the place of the test's own. Tests may log in as her and change her settings, but they must
// leave her text as it is.
beforeAll(async () => {
  eve = await openOutline("secret")
})
// When `beforeAll` fails, `eve` is still undefined. The `?.` keeps this hook from adding a second
// error to the real one.
afterAll(() => eve?.close())

/** All but the page's own files. */
const requests = ({ pathname }: URL) => !/^\/($|assets|media|global-settings)/.test(pathname)

/**
 * Tests ask for the address while the session is still good, because they need it for logging in
 * again after the log-out.
 */
const emailOf = async ({ client }: OutlinePage): Promise<string> => (await client.data()).user.email

/**
 * One password serves the accounts used here, so the email alone decides who comes in. The form
 * must already be open, and the caller has to wait for what follows the log-in.
 */
async function logIn(page: Page, email: string) {
  await page.fill("input[name=email]", email)
  await page.keyboard.press("Enter")
  // `:focus` makes this wait until the form has moved on to the password. Without it the field
  // could be filled before the form has dealt with the email.
  await page.fill("input[name=password]:focus", "correct horse")
  await page.keyboard.press("Enter")
}

/** Presses keys whose edits reach the service only when it has ended the session. */
async function pressAsSessionEnds(device: OutlinePage, keys: string) {
  // The promise's function runs at once, so `end` is the real `resolve` before anything below can
  // call it.
  let end = () => {}
  const ended = new Promise<void>(resolve => {
    end = resolve
  })
  // Holds back one exchange, the next one, and lets later ones pass. It has to be in place before
  // the keys are pressed, or the edit could slip out while the session still lives.
  await device.context.route("**/push_and_poll", route => ended.then(() => route.continue()), { times: 1 })
  await device.press(keys)
  // The session ends while the edit is on its way. Letting the request go after that makes it
  // arrive without a valid log-in.
  await device.client.post("/ajax_logout", {})
  end()
}

test("without the service the page starts with all that there was, and sends later what was done meanwhile", async () => {
  const device = await openOutline("one{two}")
  // The page's own files still load, but no data does, so whatever the reload shows was kept by
  // the browser.
  await device.context.route(requests, route => route.abort())
  await device.reload()
  await device.page.waitForSelector("text=Offline. Last saved: just now")
  await device.page.click("text=two")
  await device.press("End Enter 'three'")
  // This second start without the service proves that the edit made offline was stored too, and
  // not just the outline as it was last received.
  await device.reload()
  expect(await device.show()).toBe("one{two / three}")
  await device.context.unroute(requests)
  expect(await device.served()).toBe("one{two / three}")
  await device.page.waitForSelector(".offlineNotice", { state: "detached" })
  await device.close()
})

test("a page whose program can't be fetched at first opens by itself", async () => {
  const device = await openOutline("one")
  onTestFinished(() => device.close())
  // The page itself arrives, but its scripts don't. The files are let through again without
  // another reload, so "one" can appear only if the page tries again on its own.
  await device.context.route("**/assets/**", route => route.abort())
  await device.page.reload()
  await device.context.unroute("**/assets/**")
  await device.page.waitForSelector("text=one")
})

test("a service that is unplugged shows as offline by itself, and gets everything when it is back", async () => {
  // This test has a service of its own, as killing the one that the other tests share would take
  // `eve` down with it.
  const devices = await Devices.open()
  onTestFinished(() => devices.close())
  const device = await devices.add("ann@example.org")
  await device.press("'one'")
  expect(await device.served()).toBe("one")
  await devices.service.kill()
  await device.page.waitForSelector("text=Offline. Last saved")
  await device.press("Enter 'two'")
  await devices.service.start()
  await device.page.waitForSelector(".offlineNotice", { state: "detached" })
  expect(await device.served()).toBe("one / two")
})

test("a service that takes edits and never answers shows as offline too", async () => {
  const device = await openOutline("one|")
  // From here the page's time is the test's to move. It's installed before the edit, so that the
  // page's waiting for an answer runs on this clock.
  await device.page.clock.install()
  const held = new Promise<Route>(resolve => {
    // Pressing Enter makes an item, so its push contains "create" and is held. Exchanges without
    // that word go through, which leaves a service that seems well except that it doesn't answer
    // the edit.
    void device.context.route("**/push_and_poll", route =>
      route.request().postData()!.includes("create") ? resolve(route) : route.continue(),
    )
  })
  await device.press("Enter")
  // The push must be under way before the clock jumps a minute ahead. Otherwise the time would
  // pass with no request waiting for an answer.
  const push = await held
  await device.page.clock.fastForward("01:00")
  await device.page.waitForSelector("text=Offline. Last saved")
  await push.continue()
  await device.page.waitForSelector(".offlineNotice", { state: "detached" })
  await device.close()
})

test("when the session has ended, the same user logs in once for all tabs, and everything is saved", async () => {
  const device = await openOutline("one|")
  const email = await emailOf(device)
  const tab = await openPage(device.context, device.client.address)
  await pressAsSessionEnds(device, "Enter 'two'")
  // Both tabs have to ask for the log-in before anyone answers. Otherwise the end of the test
  // couldn't show that one log-in has served for both.
  for (const page of [tab, device.page]) await page.waitForSelector("text=Your current login has expired")
  // The page holds unsent edits of another user, so logging in as `eve` must be turned down with a
  // message instead of handing her those words.
  await logIn(device.page, await emailOf(eve))
  await device.page.waitForSelector("text=You’ve used a different email")
  await logIn(device.page, email)
  await device.page.waitForSelector("[role=dialog]", { state: "detached" })
  // The event stands for the user turning to the other tab, which then has to find the new session
  // without a log-in of its own.
  await tab.evaluate(() => dispatchEvent(new Event("focus")))
  await tab.waitForSelector("[role=dialog]", { state: "detached" })
  expect(await device.served()).toBe("one / two")
  await device.close()
})

/**
 * As a string the script runs in the page, where `ioc` is a global, and TypeScript needn't know
 * that name.
 */
const logOut = (page: Page) => page.evaluate('ioc("more-menu.auth.log-out").onSelect()')
/**
 * Answers no boolean, in spite of its name: it waits for the button and fails when none turns up
 * in time.
 */
const isLoggedOut = (page: Page) => page.getByRole("button", { name: "Log in" }).waitFor()

test("where a log-in has ended, unsent edits wait for their user, and the next one comes to the own outline", async () => {
  const device = await openOutline("one|")
  onTestFinished(() => device.close())
  const { page, context, client } = device
  const email = await emailOf(device)
  await pressAsSessionEnds(device, "Enter 'two'")
  await page.waitForSelector("text=Your current login has expired")
  await page.locator("[role=dialog] button", { hasText: "Log out" }).click()
  await isLoggedOut(page)
  await page.click("text=Log in")
  await logIn(page, email)
  await page.waitForSelector("text=two")
  expect(await device.served()).toBe("one / two")

  // From here no tab of this context can exchange edits, so "three" stays on the device. Waiting
  // until it's stored comes before the log-out, since the later steps look for it in the storage.
  await context.route("**/push_and_poll", route => route.abort())
  await page.click("text=two")
  await device.press("End Enter 'three'")
  await device.hasStored("three")
  await client.post("/ajax_logout", {})
  const tab = await context.newPage()
  await tab.goto(client.address)
  await tab.click("text=Log in")
  await logIn(tab, await emailOf(eve))
  await tab.waitForSelector("text=secret")
  // The stored outline stays that of its user when this one's account changes.
  const hears = async () => {
    await eve.client.post("/change_settings", { same_color_for_links: "yes" })
    return tab.evaluate(() => localStorage["userstorage.settings"])
  }
  // A try posts the setting again and then reads the storage, so the poll goes on until the news
  // has reached the tab. From then on `eve`'s tab has surely had its chance to overwrite what was
  // stored.
  await expect.poll(hears, { interval: 300 }).toContain('"same_color_for_links":true')
  // With the service out of reach, "three" can come from nowhere but the storage, so `eve`'s
  // log-in hasn't replaced the first user's outline there.
  await context.route(requests, route => route.abort())
  await page.reload()
  await page.waitForSelector("text=three")
  await context.unroute(requests)
  await tab.close()
  // The page mustn't need an exchange to know whose outline it may show.
  await page.reload()
  await page.waitForSelector("text=secret")
  await context.unroute("**/push_and_poll")
  expect(await device.show()).toBe("secret")
  // Asking her client as well shows that the waiting words weren't sent into her account while the
  // page was logged in as her.
  expect(await eve.client.show()).toBe("secret")

  await logOut(page)
  await page.click("text=Log in")
  await logIn(page, email)
  await page.waitForSelector("text=three")
  expect(await device.served()).toBe("one / two / three")
})

// The number picks which of the two idle tabs logs out. The third tab, with the unsent words,
// isn't in `tabs` and is checked on its own.
test.each([0, 1])("a log-out in tab %i empties the others, but for one with unsent edits", async place => {
  const device = await openOutline("one|")
  onTestFinished(() => device.close())
  const { page, context, client } = device
  const email = await emailOf(device)
  const second = await openPage(context, client.address)
  const unsent = await openPage(context, client.address)
  // Set on the one tab and not on the context, so the other two keep talking to the service.
  await unsent.route("**/push_and_poll", route => route.abort())
  await unsent.click("text=one")
  await press(unsent, "End Enter 'two'")
  const tabs = [page, second]
  await logOut(tabs[place]!)
  for (const tab of tabs) await isLoggedOut(tab)
  // Once its exchanges get through, this tab learns that the session is gone. It must ask for a
  // log-in and still show "two", where the others were emptied.
  await unsent.unroute("**/push_and_poll")
  await unsent.waitForSelector("text=Your current login has expired")
  expect(await unsent.locator("text=two").count()).toBe(1)

  // Somebody else's outline is stored when its user comes back.
  await second.close()
  await page.reload()
  await page.click("text=Log in")
  await logIn(page, await emailOf(eve))
  await page.waitForSelector("text=secret")
  // By now the browser holds `eve`'s session and outline. The log-in in the waiting tab takes both
  // over, which the reload of the other page then confirms.
  await logIn(unsent, email)
  await unsent.waitForSelector("[role=dialog]", { state: "detached" })
  await page.reload()
  await page.waitForSelector("text=two")
})

test("after a log-out in a second tab the next log-in there has the storage, and shows in the first tab, too", async () => {
  const device = await openOutline("one")
  onTestFinished(() => device.close())
  const { page, context, client } = device
  const { user } = await client.data()
  const second = await openPage(context, client.address)
  // Makes the first tab pass for one in the background while the second one is used. It stays so
  // until the page is loaded anew.
  await page.evaluate(() => {
    document.hasFocus = () => false
  })
  await logOut(second)
  await isLoggedOut(second)
  await page.waitForSelector("text=Log in")
  expect(await page.locator("text=one").count()).toBe(0)
  await second.click("text=Log in")
  await logIn(second, await emailOf(eve))
  await second.waitForSelector("text=secret")
  expect(await second.evaluate("FULL_OFFLINE_ENABLED")).toBe(true)

  // The former user has logged in and out again in a third tab.
  await second.evaluate(user => new BroadcastChannel("plorin-log-out").postMessage(user), user)
  // If that late message had cleared the storage, this reload without the service would have
  // nothing to show. The message names the former user, so `eve`'s data must outlast it.
  await context.route(requests, route => route.abort())
  await second.reload()
  await second.waitForSelector("text=secret")
  await context.unroute(requests)
  await page.evaluate(() => dispatchEvent(new Event("focus")))
  await page.waitForSelector("text=secret")
})

// `left` is what may still be found in the storage after the log-out. A row that isn't empty also
// makes the test write the unsent edit.
test.each<[name: string, left: string[]]>([
  ["all that the closed first one has stored", []],
  ["what the closed first one has stored, but for words that were never sent", ["unsent"]],
])("a log-out in a second tab clears %s", async (_name, left) => {
  const device = await openOutline("a|")
  onTestFinished(() => device.close())
  const { page, context, client } = device
  await device.press("Enter 'old'")
  await device.served()
  await device.hasStored("old")
  const second = await openPage(context, client.address)
  if (left.length) {
    // Blocks the first page alone, as the second still has to reach the service to log out.
    await page.route("**/push_and_poll", route => route.abort())
    await device.press("Enter 'unsent'")
    await device.hasStored("unsent")
  }
  await page.close()
  // A planted entry whose key ends in "old", so the search for words below finds it as well if the
  // log-out leaves it behind.
  await second.evaluate(() => localStorage.setItem("signed_url.old", "/"))
  await logOut(second)
  await isLoggedOut(second)
  // Reads both places where words could remain: the database's store, which is also named
  // "localStorage", and the browser's real `localStorage`. The database is closed afterwards,
  // since an open connection would block its deletion.
  const stored = () =>
    second.evaluate(async () => {
      const database = await new Promise<IDBDatabase>(resolve => {
        const request = indexedDB.open("plorin")
        request.onsuccess = () => resolve(request.result)
      })
      const request = database.transaction("localStorage").objectStore("localStorage").getAll()
      await new Promise(resolve => (request.onsuccess = resolve))
      database.close()
      return JSON.stringify([request.result, { ...localStorage }])
    })
  // `match` answers null when nothing is found, hence the empty list. Repeated finds count, so the
  // second row passes only if "unsent" is stored exactly once.
  const words = async () => (await stored()).match(/\b(old|unsent)\b/g) ?? []
  await expect.poll(words).toEqual(left)
})

test("a tab that stays at the log-in screen leaves the storage to whoever logs in in another one", async () => {
  const device = await openOutline("one")
  onTestFinished(() => device.close())
  const { page, context, client } = device
  const email = await emailOf(device)
  // Else the log-out asks whether to lose it.
  await device.served()
  await logOut(page)
  await isLoggedOut(page)
  const tab = await context.newPage()
  await tab.goto(client.address)
  await tab.click("text=Log in")
  await logIn(tab, email)
  await tab.click("text=one")
  await context.setOffline(true)
  await press(tab, "End Enter 'two'")
  // The tab is closed next, so its writing must be done first. The words can't have been sent, and
  // would otherwise be lost with the tab.
  await tab.evaluate('ioc("storage").settled()')
  await tab.close()
  await context.setOffline(false)

  // The tab that was left behind finds those words, too.
  await page.click("text=Log in")
  await logIn(page, email)
  await page.waitForSelector("text=two")
  expect(await device.served()).toBe("one / two")
})

test("a second tab tells of the edits that a closed one has left unsent until they are sent", async () => {
  const device = await openOutline("one|")
  onTestFinished(() => device.close())
  const tab = await openPage(device.context, device.client.address)
  // Cuts off the first page but not the second, so the second tab is online while it tells of
  // edits it didn't make.
  await device.page.route(requests, route => route.abort())
  await device.press("Enter 'two'")
  await device.hasStored("two")
  await device.page.close()
  // The labels merely name the two rounds. The second round hides a notice that has already been
  // shown and expects it back, so telling of it once isn't enough.
  for (const _ of ["at once", "when another message has taken its place"]) {
    await tab.evaluate("ioc('messages').hideMessage()")
    await tab.locator("text=Changes from another tab").waitFor({ state: "detached" })
    await tab.evaluate(() => ["blur", "focus"].map(type => dispatchEvent(new Event(type))))
    await tab.waitForSelector("text=Changes from another tab")
  }
  await tab.click("text=Reload the page")
  await tab.waitForSelector("text=two")
  await expect.poll(() => device.client.show()).toBe("one / two")
})

/**
 * Gives source text and not a function, because it's set into scripts that run in the page. The
 * second argument of `DOMException` is the error's name, by which a page can tell a full storage
 * from a forbidden one.
 */
const refuse = (type: string) => `throw new DOMException("refused", "${type}")`
test.each([
  {
    name: "is full",
    script: `IDBObjectStore.prototype.put = () => { ${refuse("QuotaExceededError")} }`,
    says: "The storage available to Plorin on your device is full.",
  },
  {
    name: "is blocked",
    script: `IDBFactory.prototype.open = () => { ${refuse("SecurityError")} }
      BroadcastChannel = function () { ${refuse("SecurityError")} }
      Object.defineProperty(window, "localStorage", { get() { ${refuse("SecurityError")} } })`,
    says: "Your browser doesn't let Plorin keep anything on this device.",
  },
])("when the browser's storage $name, the user hears of it once and the page goes on", async ({ script, says }) => {
  const device = await openOutline("one")
  // Such a script runs before the page's own, but only from the next load on, hence the reload.
  await device.context.addInitScript(script)
  await device.reload()
  const { page } = device
  await page.waitForSelector(`text=${says}`)
  await page.keyboard.press("Escape")
  await page.click("text=one")
  await device.press("End Enter 'two'")
  expect(await device.served()).toBe("one / two")
  // The edit after Escape ran into the same refusal, so a dialog here would mean that the user is
  // told twice.
  expect(await page.locator("[role=dialog]").count()).toBe(0)
  await device.close()
})

test("a failed start shows the unsent work, and another try saves it", async () => {
  const device = await openOutline("one|")
  await device.context.route(requests, route => route.abort())
  await device.press("Enter 'unsent words'")
  await device.hasStored("unsent words")
  await device.page.evaluate(async () => {
    const request = indexedDB.open("plorin")
    await new Promise(resolve => (request.onsuccess = resolve))
    const transaction = request.result.transaction("initializationData", "readwrite")
    // Replaces the stored record under the same key, so the next start finds a tree it can't use.
    // The unsent words were stored before and have to be rescued in spite of it.
    transaction.objectStore("initializationData").put({ projectTreeData: { damaged: true } }, "initializationData")
    await new Promise(resolve => (transaction.oncomplete = resolve))
  })
  await device.page.reload()
  await expect.poll(() => device.page.locator("textarea").inputValue()).toContain("unsent words")
  await device.context.unroute(requests)
  await device.page.click("text=Try again")
  await device.page.waitForSelector("text=unsent words")
  expect(await device.served()).toBe("one / unsent words")
  await device.close()
})

test("a user's plug-in that fails costs only itself", async () => {
  const device = await openOutline()
  // The function is carried over into the page as text, so `fail` has to be defined inside it.
  await device.context.addInitScript(() => {
    const fail = () => {
      throw new Error("fails on purpose")
    }
    // A plug-in fails while it's constructed, registered, booted or loaded. The one that works
    // comes last, so its class on the body shows that the four before it didn't stop the row.
    const plugins = [
      class {
        constructor() {
          fail()
        }
      },
      { register: fail },
      { boot: fail },
      Promise.reject(new Error("404")),
      { boot: () => document.body.classList.add("mine") },
    ]
    Object.assign(globalThis, { _PLORIN_PLUGINS_FOR_HACKERS: plugins })
  })
  await device.reload()
  await device.set("works")
  expect(await device.served()).toBe("works")
  expect(await device.page.locator("body.mine").count()).toBe(1)
  await device.close()
})

test("the browser is asked to keep what is stored once edits can't be sent, and only then", async () => {
  const outline = await openOutline("a|", {
    // Counts the calls instead of asking the browser. The count comes into being with the first
    // call, so "not asked" reads as undefined and not as 0.
    prepare: () => {
      StorageManager.prototype.persist = async () => ((globalThis as any).asked = ((globalThis as any).asked ?? 0) + 1)
    },
  })
  onTestFinished(() => outline.close())
  const asked = () => outline.page.evaluate(() => (globalThis as any).asked)
  await outline.press("'b'")
  await outline.served()
  expect(await asked()).toBeUndefined()
  await outline.context.setOffline(true)
  await outline.press("'c'")
  await expect.poll(asked).toBe(1)
})
