/*
 * Runs link pages in real browser contexts against the service and checks in whose trash the words
 * end up when their place is lost. In the first test an owner changes a share while its reader
 * writes offline; in the second, two pages receive an outline that lacks an item they still have.
 * Both wait for the page's message before they read the trash, since the words are on their way
 * until then.
 */
import { expect, onTestFinished, test } from "vitest"
import { type OutlinePage, openOutline, openPage } from "../../testing/app/outline-page"
import { shareFirstItem } from "../../testing/app/shared-list"

/**
 * The request carries the context's cookies, so it is the session of that context that decides
 * whose trash is read. Names are sorted, so expectations must be in alphabetical order.
 */
const trashOf = async ({ client, context }: OutlinePage): Promise<string[]> => {
  const address = `${client.address}/trash/contents/${Date.now() * 2}/0/`
  const reply = await context.request.get(address, { headers: { "X-Requested-With": "XMLHttpRequest" } })
  return (await reply.json()).deleted_nodes
    .map(({ name }: { name: string }) => name)
    .filter(Boolean)
    .sort()
}

test.each([
  {
    name: "ended the link",
    method: "RemoveSharedUrl",
    told: "The project was unshared. What you wrote is in the trash.",
    sessionEnds: false,
  },
  {
    name: "made it view-only, though the session ends",
    method: "AddSharedUrl",
    told: "You can only view Trip. Your last changes there were not saved. What you wrote is in the trash.",
    sessionEnds: true,
  },
])(
  "what was written on the page of a link whose owner has meanwhile $name is in the writer's trash",
  async ({ method, told, sessionEnds }) => {
    const ann = await openOutline("Trip{tent / map}")
    const bob = await openOutline("own")
    onTestFinished(async () => {
      await ann.close()
      await bob.close()
    })
    const { token } = await shareFirstItem(ann, bob)
    const page = await openPage(bob.context, `${bob.client.address}/s/trip/${token}`)
    await bob.page.close()
    // The words must still be unsent when the owner changes the share, so the connection comes
    // back only after that.
    await bob.context.setOffline(true)
    await page.locator(".page .content", { hasText: "map" }).last().click()
    await page.keyboard.press("End")
    await page.keyboard.type(" of the north")
    await page.keyboard.press("Enter")
    await page.keyboard.type("a paragraph")
    await ann.page.evaluate(method => {
      const { item } = document.querySelector<any>(".page .project .project .content").editor
      ;(globalThis as any).ioc("undo").batch.sync(() => item.projectTree[`applyLocal${method}`](item, 1))
    }, method)
    expect(await ann.served()).toBe("Trip{tent / map}")
    if (sessionEnds) {
      // Just when the words are on their way to the trash.
      await bob.context.route(/push_and_poll/, async route => {
        // Other exchanges pass untouched. The matching one is answered here and never reaches the
        // service, so its words are saved only if the page sends them again after the login.
        if (!route.request().postData()?.includes(String(Number.MAX_SAFE_INTEGER))) return route.continue()
        await bob.context.clearCookies()
        await route.fulfill({ json: { logged_out: true } })
        // Without this, the repeated push would be answered with a logout too.
        await bob.context.unroute(/push_and_poll/)
      })
    }
    await bob.context.setOffline(false)
    if (sessionEnds) {
      await page.fill("[name=password]", "correct horse")
      await page.keyboard.press("Enter")
    }
    await page.getByText(told).waitFor()
    // The edited item arrives with its whole text, not just the typed " of the north".
    expect(await trashOf(bob)).toEqual(["a paragraph", "map of the north"])
    expect(await trashOf(ann)).toEqual([])
  },
)

test("an older copy costs a visitor no words, though the owner's page has put the same ones into the trash", async () => {
  const ann = await openOutline("Trip{tent / map}")
  const bob = await openOutline()
  const { token } = await shareFirstItem(ann, bob)
  await bob.context.clearCookies()
  const visitors = await openPage(bob.context, `${ann.client.address}/s/trip/${token}`)
  onTestFinished(async () => {
    await ann.close()
    await bob.close()
  })
  for (const page of [ann.page, visitors]) {
    await page.route(/get_initialization_data/, async route => {
      const response = await route.fetch()
      // The reviver sees arrays at every depth: the children tent and map become tent alone.
      const json = JSON.parse(await response.text(), (_, value) =>
        Array.isArray(value) ? value.filter(item => item?.nm !== "map") : value,
      )
      json.projectTreeData.mainProjectTreeInfo.restorations = [[0, Number.MAX_SAFE_INTEGER]]
      await route.fulfill({ response, json })
    })
    await page.locator(".page .content", { hasText: "tent" }).last().click()
    await page.evaluate(() => {
      document.querySelector<any>(".page .content").editor.item.projectTree.needsFreshCopy = true
    })
    await page.keyboard.type("s")
    await page.getByText("What you wrote is in the trash").waitFor()
  }
  // One "map" comes from each page: equal words from the visitor are not dropped as duplicates.
  expect(await trashOf(ann)).toEqual(["map", "map"])
})
