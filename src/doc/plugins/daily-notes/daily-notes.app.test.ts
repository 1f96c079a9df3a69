import { afterEach, expect, test } from "vitest"
import { dateMarkup, daysFromNow } from "../../../testing/app/dates"
import { OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"

const today = dateMarkup(daysFromNow(0))
const yesterday = dateMarkup(daysFromNow(-1))

let outline: OutlinePage
afterEach(() => outline?.close())

async function giveRole(name: string) {
  await outline.client.push([
    [
      "edit",
      {
        projectid: "None",
        metadataPatches: [{ op: "add", path: ["dailyNotes"], value: { id: await outline.id(name) } }],
      },
    ],
  ])
  await outline.page.waitForFunction(() => (globalThis as any).PL.rootItem().data.metadata.dailyNotes)
}

const run = (member: string, name: string, on = outline) =>
  on.page.evaluate(
    ([member, name]) => {
      const { PL } = globalThis as any
      PL[member!](
        PL.rootItem()
          .getChildren()
          .find((item: any) => item.getName() === name),
      )
    },
    [member, name],
  )

test("the chosen item gets today's entry, which goes when the choice is undone, and comes back with it", async () => {
  outline = await openOutline(`@ log{${yesterday}}`)
  await outline.page.getByRole("button", { name: "Change layout" }).first().click()
  await outline.page.getByText("Daily Notes").click()
  const chosen = `log{${today}{ } / ${yesterday}}`
  await expect.poll(() => outline.show()).toBe(`@ log{${today}{| } / ${yesterday}}`)

  await outline.press("Control+z")
  expect((await outline.served()).replace("+ ", "")).toBe(`log{${yesterday}}`)
  await outline.press("Control+Shift+z")
  expect(await outline.served()).toBe(chosen)
})

test("opening the item writes on in today's line and hinders no redo", async () => {
  outline = await openOutline(`a| / + log{${yesterday}}`)
  await giveRole("log")
  await outline.press("'b'")
  await outline.show()
  await outline.press("Control+z")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`log{${today}{| }`)
  await outline.press("Control+Shift+z")
  expect(await outline.show()).toContain("ab")

  await run("zoomTo", "log")
  await outline.page.keyboard.type("first words")
  expect(await outline.show()).toContain(`log{${today}{first words| } / ${yesterday}}`)
})

test("a collapsed item gets none, an expanded one keeps the caret where it is, a moved entry counts", async () => {
  outline = await openOutline("a| / + log{x}")
  await giveRole("log")
  expect(await outline.served()).toBe("a / + log{x}")
  await run("expandItem", "log")
  await expect.poll(() => outline.show()).toBe(`a| / log{${today}{ } / x}`)

  await outline.place([])
  await outline.page.evaluate(() => {
    const { PL } = globalThis as any
    const log = PL.rootItem().getChildren()[1]
    PL.moveItems([log.getChildren()[0]], log, 2)
  })
  await outline.served()
  await outline.reload()
  await outline.page.waitForFunction(
    () => (globalThis as any).ioc("date:date-search-query").getDateTokens("now").length,
  )
  expect(await outline.served()).toBe(`a / log{x / ${today}{ }}`)
})

test("an entry that another device made while this one was closed is today's, also if it comes with a fresh copy", async () => {
  outline = await openOutline("+ log{x}")
  await giveRole("log")
  await outline.served()
  const parentid = await outline.id("log")
  const entry = { id: crypto.randomUUID(), nm: today, ch: [{ id: crypto.randomUUID(), nm: "early", ch: [] }] }
  await outline.reopen(async () => {
    await outline.client.push([
      ["bulk_create", { parentid, starting_priority: 0, project_trees: JSON.stringify([entry]) }],
    ])
    await outline.context.route("**/push_and_poll", async route => {
      await new Promise(resolve => setTimeout(resolve, 1000))
      const response = await route.fetch()
      const reply = await response.json()
      reply.results[0].need_refreshed_project_tree = true
      await route.fulfill({ response, json: reply })
    })
  })
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain("early")
  expect(await outline.served()).toBe(`+ log{+ ${today}{early} / x}`)
  await outline.context.unrouteAll({ behavior: "ignoreErrors" })
})

test("two devices that each made today's entry offline keep both", async () => {
  outline = await openOutline("+ log{x}")
  await giveRole("log")
  const context = await outline.context
    .browser()!
    .newContext({ storageState: { cookies: await outline.context.cookies(), origins: [] } })
  const other = new OutlinePage(context, await openPage(context, outline.client.address), outline.client)

  for (const [device, text] of [
    [outline, "one"],
    [other, "two"],
  ] as const) {
    await device.page.route("**/push_and_poll", route => route.abort())
    await run("zoomTo", "log", device)
    await expect.poll(() => device.show()).toContain("| ")
    await device.press(`'${text}' Control+s`)
  }
  for (const device of [outline, other]) {
    await device.page.unroute("**/push_and_poll")
    await device.press("Control+s")
    await device.served()
  }
  expect(await outline.served()).toContain(`log{${today}{two } / ${today}{one } / x}`)
  await context.close()
})
