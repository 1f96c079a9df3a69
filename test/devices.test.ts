/*
 * Runs several browsers against one service that the tests can kill and start again, and checks
 * that edits are neither lost nor doubled and end up the same everywhere. Devices added with the
 * same e-mail address work on the same outline, so each test uses an address of its own. Routes on
 * the push request stand in for a bad network by failing, holding or delaying it. A test waits for
 * served() before a second device opens, so that the new one finds the outline at the service.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { crash, Devices } from "../src/testing/app/devices"
import { OutlinePage, openPage } from "../src/testing/app/outline-page"

let devices: Devices
beforeAll(async () => {
  devices = await Devices.open()
})
afterAll(() => devices?.close())

const pushes = "**/push_and_poll"

/** Puts the caret at the end of an item's name, then presses the keys. */
async function at(device: OutlinePage, name: string, keys: string) {
  // The anchors make the whole name match, so "one" doesn't find "one more". The name goes into
  // the pattern as it is, so it has to be free of characters that mean something there.
  await device.page.locator(".page .content", { hasText: new RegExp(`^${name}$`) }).click()
  await device.press(`End ${keys}`)
}

test("what was typed outlives a killed page, up to the last pause", async () => {
  const device = await devices.add("ann@example.org")
  // With every push failing, the service never gets the text. What shows after the crash can come
  // only from the browser's own storage, which is why hasStored() is awaited before the page is
  // killed.
  await device.context.route(pushes, route => route.abort())
  await device.set("|")
  await device.press("'milk' Enter 'eggs' Tab ' and ham'")
  await device.hasStored("eggs and ham")
  await crash(device)
  await device.context.unroute(pushes)
  device.page = await openPage(device.context, devices.service.address)
  expect(await device.show()).toBe("milk{eggs and ham}")
  expect(await device.served()).toBe("milk{eggs and ham}")
  await device.context.close()
})

test("a service that is killed between saving and answering saves nothing twice", async () => {
  const device = await devices.add("bea@example.org")
  await device.set("|")
  await device.served()
  const killed = new Promise<void>(resolve => {
    // The order matters: fetch() lets the service save, the kill comes next, and abort() makes the
    // page believe that the request failed. The page has to send the same edits again, and "milk"
    // must still appear once.
    const saveAndKill = async (route: Parameters<Parameters<typeof device.context.route>[1]>[0]) => {
      await route.fetch()
      await devices.service.kill()
      await route.abort()
      resolve()
    }
    device.context.route(pushes, saveAndKill, { times: 1 })
  })
  await device.press("'milk' Enter 'eggs'")
  await killed
  await device.press("Tab ' and flour'")
  await devices.service.start()
  expect(await device.served()).toBe("milk{eggs and flour}")
  await device.reload()
  expect(await device.show()).toBe("milk{eggs and flour}")
  await device.context.close()
})

test("a change shows in the other window at once", async () => {
  const here = await devices.add("cat@example.org")
  await here.set("one / two / three / four")
  await here.served()
  const there = await devices.add("cat@example.org")
  const deleteHere = async (name: string, meanwhile?: () => void) => {
    await at(here, name, "Control+Shift+Backspace")
    meanwhile?.()
    await there.page.waitForSelector(`text=${name}`, { state: "detached" })
  }
  await there.page.evaluate("dispatchEvent(new Event('blur'))")
  await deleteHere("one")

  let answer = () => {}
  const isAsked = new Promise<void>(resolve => {
    // The real answer is fetched first and then held back, so the other window still has a request
    // open when "two" is deleted here.
    const hold = async (route: Parameters<Parameters<typeof there.context.route>[1]>[0]) => {
      const response = await route.fetch()
      const held = new Promise<void>(release => {
        answer = release
      })
      resolve()
      await held
      await route.fulfill({ response })
    }
    there.context.route(pushes, hold, { times: 1 })
  })
  await at(there, "four", "Enter")
  await isAsked
  // The timer starts after the key is pressed and before the wait for the change, so the held
  // answer arrives about 700 ms after the deletion.
  await deleteHere("two", () => setTimeout(answer, 700))

  // Tries that come before the service is back fail.
  const isConnected = new Promise(resolve => {
    // The listener is in place before the service is killed, so the new connection can't be
    // missed. Its first sent frame shows that the window is connected again.
    there.page.on("websocket", socket => socket.once("framesent", resolve))
  })
  await devices.service.kill()
  await devices.service.start()
  await isConnected
  await deleteHere("three")
  await Promise.all([here.context.close(), there.context.close()])
})

test("a browser with a copy of another one's profile shows what is written there", async () => {
  const device = await devices.add("ida@example.org")
  await device.set("old|")
  await device.served()
  const storageState = await device.context.storageState({ indexedDB: true })
  await device.reload()
  const copy = await devices.browser.newContext({ storageState })
  const page = await openPage(copy, devices.service.address)
  await page.waitForFunction(() => (globalThis as any).ioc("app:is-initialized"))
  await at(device, "old", "Enter 'new'")
  await page.getByText("new", { exact: true }).waitFor()
  await copy.close()
  await device.context.close()
})

test("browsers that change the same outline, one of them offline for days, end with the same", async () => {
  const email = "dan@example.org"
  const home = await devices.add(email)
  await home.set("food{milk / eggs / tea} / trips{sea / hills} / jobs{post / bank}")
  await home.served()
  const [work, boat] = await Promise.all([devices.add(email), devices.add(email)])
  const secondTab = new OutlinePage(home.context, await openPage(home.context, devices.service.address), home.client)
  const all = [home, work, boat, secondTab]

  const day = 86_400
  await boat.context.setOffline(true)
  // The constant is in seconds like the service's times, while the browser's clock takes
  // milliseconds. Milk is completed one day ahead and eggs three days ahead, which gives the two
  // days checked at the end.
  await boat.page.clock.setFixedTime(Date.now() + day * 1000)
  await at(boat, "milk", "Control+Enter")
  await at(boat, "sea", "Enter 'lake'")
  await boat.page.clock.setFixedTime(Date.now() + 3 * day * 1000)
  await at(boat, "eggs", "Control+Enter")
  // The deletion and its undo cancel out, so they must not bring back "jobs", which another
  // browser deletes below.
  await at(boat, "post", "Control+Shift+Backspace Control+z")

  await at(home, "hills", "' and woods'")
  await at(work, "milk", "Shift+Tab")
  await at(work, "eggs", "Enter")
  // As one step of undo, however slow the machine is.
  await work.page.keyboard.insertText("ham")
  await work.press("Control+z Control+z")
  await at(secondTab, "tea", "Control+Shift+Backspace")
  await at(secondTab, "trips", "'!'")
  await at(home, "jobs", "Control+Shift+Backspace")
  await home.reload()
  await boat.context.setOffline(false)

  const outline = "food{✓ eggs} / ✓ milk / trips!{sea / lake / hills and woods}"
  const shown = async () => {
    // Five texts are compared: the one the client reads and those of the four pages. Carets differ
    // from page to page and are taken out first.
    const outlines = await Promise.all([home.client.show(), ...all.map(device => device.show())])
    return outlines.map(text => text.replace("|", ""))
  }
  await expect.poll(shown).toEqual(Array(5).fill(outline))
  const fresh = await devices.add(email)
  expect(await fresh.show()).toBe(outline)
  for (const device of all) expect(await device.mistakes()).toEqual([])
  const [food, milk] = (await home.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  expect(Math.round((food.ch[0].cp - milk.cp) / day)).toBe(2)
  await Promise.all([...all, fresh].map(({ context }) => context.close()))
})

test("every tab asks before it closes with unsent edits; those of the first one come back all the same", async () => {
  const device = await devices.add("eva@example.org")
  await device.set("one")
  await device.served()
  const tab = new OutlinePage(device.context, await openPage(device.context, devices.service.address), device.client)
  let answer = () => {}
  const answered = new Promise<void>(resolve => {
    answer = resolve
  })
  // Pushes wait until answer() is called, so both tabs have unsent edits when they are closed. By
  // then the first page is gone, and the error from continuing its request is swallowed.
  await device.context.route(pushes, route => answered.then(() => route.continue()).catch(() => {}))
  const questions: string[] = []
  for (const { page } of [device, tab]) {
    page.on("dialog", dialog => {
      questions.push(dialog.type())
      // The second tab refuses to close and the first one agrees, so "two" is left behind unsent
      // in a closed page. The second tab has to bring it back after its reload.
      void (page === tab.page ? dialog.dismiss() : dialog.accept())
    })
  }
  await at(tab, "one", "' more'")
  await tab.page.close({ runBeforeUnload: true })
  await expect.poll(() => questions).toEqual(["beforeunload"])

  await at(device, "one", "Enter 'two'")
  // The wait begins before the call, because close() with runBeforeUnload doesn't wait for the
  // page to close.
  const closed = device.page.waitForEvent("close")
  await device.page.close({ runBeforeUnload: true })
  await closed
  expect(questions).toHaveLength(2)

  answer()
  expect(await tab.served()).toContain("one more")
  for (const event of ["blur", "focus"]) await tab.page.evaluate(name => dispatchEvent(new Event(name)), event)
  await tab.page.click("text=Reload the page")
  await tab.page.waitForSelector("text=two")
  expect(await tab.served()).toBe("one more / two")
  await device.context.close()
})
