import { afterEach, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"
import { shareFirstItem } from "../../../testing/app/shared-list"

let ann: OutlinePage
let bob: OutlinePage
afterEach(() => Promise.all([ann.close(), bob.close()]))

/** Ann shares her first item, and Bob adds it to his outline. */
async function share(outline: string) {
  ann = await openOutline(outline)
  bob = await openOutline("own|")
  await shareFirstItem(ann, bob)
  await name(bob, "list").waitFor()
}

const name = ({ page }: OutlinePage, text: string) => page.locator(".page .name > .content", { hasText: text })
const button = ({ page }: OutlinePage, label: string) => page.getByRole("button", { name: label, exact: true })
const { poll } = expect

/** Unread updates and mentions in the whole outline. */
const counts = ({ page }: OutlinePage) =>
  page.evaluate(() => {
    const updates = document.querySelector<any>(".page .content").editor.item.featured("updates")
    return [updates.updatesCountToShow(), updates.mentionsCountToShow()]
  })

/** The names on the page, each after the line that stands above it. Names of users and times are left out. */
const results = async ({ page }: OutlinePage) =>
  (await page.locator(".page .annotations, .page .chunkBar > span, .page .children .name > .content").allInnerTexts())
    .map(text => text.replace(/^user\d+\s(.*)\s•\s\w+ ago$/, "[$1]").trim())
    .join(" ")

/** A change in the second of a mark counts as read. */
async function nextSecond() {
  const second = Math.floor(Date.now() / 1000)
  await poll(async () => Math.floor(Date.now() / 1000)).toBeGreaterThan(second)
}

async function readAll(reader: OutlinePage) {
  await button(reader, "Updates").click()
  await button(reader, "Mark as read").click()
  await reader.page.locator(".caughtUp button").click()
  await nextSecond()
}

test("a follower sees what was done, reads it piece by piece, and finds the rest after a restart", async () => {
  await share("list{milk / eggs| / tea / rice / jam}")
  await poll(() => counts(bob)).toEqual([6, 0])
  await readAll(bob)
  expect(await button(bob, "Updates").count()).toBe(0)

  await ann.press("' x2' ArrowDown Control+Enter")
  await name(ann, "jam").click()
  await ann.press("Tab End Enter 'salt'")
  await name(ann, "milk").click()
  await ann.press("Alt+Shift+ArrowDown")
  await poll(() => counts(bob)).toEqual([4, 0])
  expect(await counts(ann)).toEqual([0, 0])

  const place = await button(bob, "Updates").boundingBox()
  await button(bob, "Updates").click()
  expect(await button(bob, "Updates").boundingBox(), "where a second click leaves the view").toEqual(place)
  const all = "list [edited] eggs x2 [moved] milk [completed] tea rice [added] salt"
  await poll(() => results(bob)).toBe(all)

  await bob.page.setViewportSize({ width: 620, height: 800 })
  await name(bob, "salt").hover()
  const { x, width } = (await button(bob, "Mark read").boundingBox())!
  expect(x + width, "stays in a narrow window").toBeLessThanOrEqual(620)
  await button(bob, "Mark read").click()
  await poll(() => results(bob)).toBe("list [edited] eggs x2 [moved] milk [completed] tea")
  await bob.press("Control+z")
  await poll(() => results(bob)).toBe(all)

  await name(bob, "eggs").click()
  await bob.press("Control+Shift+Enter '!'")
  await poll(() => results(bob)).toBe("list [moved] milk! [completed] tea rice [added] salt")
  await poll(() => counts(ann)).toEqual([1, 0])

  await bob.served()
  await bob.reload()
  await poll(() => results(bob)).toBe("list [moved] milk! [completed] tea rice [added] salt")
  expect(await counts(bob)).toEqual([3, 0])

  await bob.page.evaluate(() => void (location.hash = "#?q=is%3Aunread%20zebra"))
  await bob.page.getByText("0 matching nodes.").waitFor()
  expect(await bob.page.locator(".caughtUp").count()).toBe(0)
})

test("an item that is edited in the view stays until it is hidden", async () => {
  await share("list{milk| / eggs}")
  await readAll(bob)
  await ann.press("'s'")
  await button(bob, "Updates").click()
  await name(bob, "milks").click()
  await bob.press("End 'hake'")
  await poll(() => counts(bob)).toEqual([0, 0])
  expect(await results(bob)).toBe("list milkshake")

  await name(bob, "milkshake").hover()
  await button(bob, "Hide").click()
  await bob.page.locator(".caughtUp").waitFor()
  expect(await bob.page.getByText("matching node").count()).toBe(0)
  await bob.press("Control+z")
  await poll(() => results(bob)).toBe("list milkshake")
})

/** Puts a mirror of the list's second item below its first. On that one's page only the mirror shows it. */
async function mirrorSecondItem() {
  await ann.page.evaluate(() => {
    const { item } = document.querySelector<any>(".page .project .project .content").editor
    const [first, second] = (item.name === "list" ? item : item.parent).children
    ;(globalThis as any).ioc("undo").batch.sync(() => first.mirrorUnder([second], 0))
  })
  await ann.served()
  await bob.reload()
  await readAll(bob)
  // The view only looks for mirrors where something else is unread, too.
  await name(ann, "cream").click()
  await ann.press("End '!'")
}

async function viewUpdatesOfFirstItem() {
  await poll(() => counts(bob)).toEqual([2, 0])
  await bob.page.evaluate(() => {
    const home = document.querySelector<any>(".page .content").editor.item
    home.children.find((item: any) => item.name === "list").children[0].projectReference.navigateTo()
    ;(globalThis as any).ioc("search").search("is:unread")
  })
}

test("an item that was found in a mirror shows once, also after a change and after undo", async () => {
  await share("list{milk{cream|} / eggs}")
  await mirrorSecondItem()
  await name(ann, "eggs").last().click()
  await ann.press("End '1'")
  await viewUpdatesOfFirstItem()
  await poll(() => results(bob)).toBe("[edited] eggs1 cream!")

  await nextSecond()
  await ann.press("'2'")
  await name(bob, "eggs12").first().waitFor()
  expect(await results(bob)).toBe("[edited] eggs12 cream!")
  await name(bob, "eggs").hover()
  await button(bob, "Mark read").click()
  await poll(() => results(bob)).toBe("[edited] cream!")
  await bob.press("Control+z")
  await poll(() => results(bob)).toBe("[edited] eggs12 cream!")
})

test.each([
  { how: "at once", steps: ["Enter 'white' Enter Tab 'soft'"] },
  { how: "and indented later", steps: ["Enter 'white' Enter", "Tab 'soft'"] },
])("what is added $how below a mirrored item while the view shows the mirror is told there", async ({ steps }) => {
  await share("list{milk{cream|} / eggs{big}}")
  await mirrorSecondItem()
  await name(ann, "big").last().click()
  await ann.press("End Enter 'brown'")
  await viewUpdatesOfFirstItem()
  await poll(() => results(bob)).toBe("eggs [added] brown [edited] cream!")
  await nextSecond()
  for (const step of steps) {
    await ann.press(step)
    await ann.served()
    if (step !== steps.at(-1)) await poll(() => results(bob)).toBe("eggs [added] brown white  [edited] cream!")
  }
  await poll(() => results(bob)).toBe("eggs [added] brown white soft [edited] cream!")
  await name(bob, "soft").hover()
  await button(bob, "Mark read").click()
  await poll(() => results(bob)).toBe("eggs [added] brown white [edited] cream!")
})

test("many unread items stand behind a bar, and don't count again for the item above", async () => {
  const many = Array.from({ length: 20 }, (_, place) => `n${place}`).join(" / ")
  await share(`list{few{a} / many{${many}}}`)
  await button(bob, "Updates").click()
  await poll(() => results(bob)).toBe("[added] list few a 21 unread many")
  await button(bob, "View").click()
  await name(bob, "n19").waitFor()
  await button(bob, "Hide").click()
  await name(bob, "n19").waitFor({ state: "detached" })
  await button(bob, "Ignore").click()
  await poll(() => results(bob)).toBe("[added] list few a")
  expect(await counts(bob)).toEqual([3, 0])
})

test("the navigator steps to mentions that have no row yet, and its keys move no item", async () => {
  await share("list{a}")
  await readAll(bob)
  const bobsId = (await bob.client.data()).user.id
  await ann.page.evaluate(id => {
    const { item } = document.querySelector<any>(".page .project .project .content").editor
    const mention = `<mention class="mention" id="${id}" by="${item.ownerId}" ts="1"> </mention>`
    const made = Array.from({ length: 300 }, () => ({ nm: "" }))
    ;(globalThis as any).ioc("undo").batch.sync(() => {
      for (const [place, each] of item.createUnder(made, 0).entries()) each.applyLocalEdit(`m${place}. ${mention}`)
    })
  }, bobsId)
  await poll(() => counts(bob)).toEqual([0, 300])
  await button(bob, "Mentions").click()
  const counter = bob.page.getByRole("toolbar").getByRole("status")
  const shown = async () => (await counter.innerText()).replaceAll("\u00a0", " ")
  await poll(shown).toBe("1 / 300")
  await poll(() => results(bob)).toMatch(/^list \[mentioned you\] m0\./)
  expect(await name(bob, "m250.").count()).toBe(0)

  await name(bob, "m1.").click({ position: { x: 5, y: 10 } })
  await poll(shown).toBe("2 / 300")
  await bob.press(`${"Control+Shift+ArrowDown ".repeat(250)} Control+Shift+ArrowUp`)
  await poll(shown).toBe("251 / 300")
  await poll(async () => (await name(bob, "m250.").boundingBox())?.y).toBeLessThan(800)
  expect(await bob.page.evaluate(() => getSelection()!.toString())).toBe("")

  await bob.page.getByRole("toolbar").getByRole("button", { name: "Mark read", exact: true }).click()
  await poll(shown).toBe("251 / 299")
  expect(await name(bob, "m250.").count()).toBe(0)

  await bob.page.setViewportSize({ width: 740, height: 800 })
  const { x: panelStart } = (await bob.page.getByRole("toolbar").boundingBox())!
  const rowEnd = async () => name(bob, "m251.").evaluate(({ parentElement: row }) => row!.getBoundingClientRect().right)
  await poll(rowEnd).toBeLessThan(panelStart)

  const box = bob.page.locator("#srch-input")
  await box.click()
  await bob.press("End ' m12'")
  await poll(shown).toMatch(/^11 /)
  await name(bob, "m251.").waitFor({ state: "detached" })
  await bob.press("'5'")
  expect(await box.inputValue(), "keeps the focus while results change").toMatch(/ m125$/)
})
