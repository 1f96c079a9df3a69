/*
 * Drives the trash in a real page together with the service: items are deleted by keyboard or sent
 * as operations, then restored or removed in the dialog. The checks look at the rows, at the
 * outline in the page and at what the service holds, since a change may show in one and be absent
 * from another. In the outline strings, braces hold children and slashes part siblings.
 */
import { expect, test } from "vitest"
import { generateGuid } from "../../../org/util/guid"
import { openOutline } from "../../../testing/app/outline-page"

test("deleted items are restored to their place, deleted for good, and emptied", async () => {
  const outline = await openOutline("keep{<b>one</b>{x / y} / two / three|}")
  const { page } = outline
  // A locator searches anew at each use, so this one stays valid when the dialog is closed and
  // opened or the page reloads.
  const rows = page.locator(".trashRow")
  const openTrash = async () => {
    await page.getByRole("button", { name: "More", exact: true }).click()
    await page.getByRole("menuitem", { name: "Trash" }).click()
  }
  // Deletes three, two and then one, which takes x and y along. That makes three rows, not five.
  await outline.press("Control+Shift+Backspace Control+Shift+Backspace ArrowUp ArrowUp Control+Shift+Backspace")
  expect(await outline.served()).toBe("keep")

  await openTrash()
  const one = rows.filter({ hasText: "one" })
  await expect.poll(() => rows.count()).toBe(3)
  // The parts are the ancestor, the name without its bold markup, and the children joined by
  // bullets.
  expect((await one.innerText()).replace(/\s+/g, " ").trim()).toBe("keep one x • y")

  await rows.filter({ hasText: "two" }).getByRole("button", { name: "Delete permanently" }).press("Enter")
  // The spoken copy of the question needn't be visible, so being attached is enough.
  await page
    .getByRole("status")
    .getByText("Are you sure you want to delete this forever?")
    .waitFor({ state: "attached" })
  await page.getByRole("button", { name: "Delete forever" }).waitFor()
  // Works only if the focus stayed at the button that asks, from where Tab leads to the answer.
  await outline.press("Tab Enter")
  await expect.poll(() => rows.count()).toBe(2)
  const focused = () => page.evaluate(() => document.activeElement!.textContent)
  // The row of "two" had the focus when it left, so a neighbour must have it now. Either one will
  // do.
  expect(await focused()).toMatch(/^keep +(one|three)/)

  await one.getByRole("button", { name: "Restore" }).press("Enter")
  await one.getByRole("link", { name: "Restored" }).waitFor()
  expect(await focused()).toContain("one")
  await outline.press("Tab Enter")
  await expect.poll(() => outline.show()).toMatch(/^keep\{@ .*one.*\{\|?x \/ y\}\}$/)

  await openTrash()
  await page.getByRole("button", { name: "Empty Trash" }).first().click()
  await page.getByRole("button", { name: "Yes, delete everything" }).click()
  await page.getByText("Your trash is empty").waitFor()
  // The new page starts with an empty store, so the empty list after this comes from the service
  // and not from memory.
  await outline.reload()
  await openTrash()
  await page.getByText("Your trash is empty").waitFor()
  // The restored item was no longer in the trash, so emptying must have spared it.
  expect(await outline.served()).toContain("x / y")
  await outline.close()
})

test("of thousands of deletions the newest thousand are shown first", async () => {
  const outline = await openOutline("keep")
  const { page, client } = outline
  // Three more than the dialog draws at once. They are deleted in this order, which makes "gone
  // 1002" the newest and the top row.
  const records = Array.from({ length: 1003 }, (_, place) => ({ id: generateGuid(), nm: `gone ${place}` }))
  await client.push([
    ["bulk_create", { parentid: "None", starting_priority: 0, project_trees: JSON.stringify(records) }],
    ...records.map(({ id }): [string, object] => ["delete", { projectid: id }]),
  ])
  await page.getByRole("button", { name: "More", exact: true }).click()
  await page.getByRole("menuitem", { name: "Trash" }).click()
  const rows = page.locator(".trashRow")
  await expect.poll(() => rows.count()).toBe(1000)
  expect(await rows.first().innerText()).toContain("gone 1002")
  // The label counts all loaded items, not the three still hidden.
  await page.getByRole("button", { name: "Show more of 1003 items" }).click()
  await expect.poll(() => rows.count()).toBe(1003)
  await outline.close()
})

test("a mirror and a link that come back are known again to the items that they show", async () => {
  const outline = await openOutline("goal / gone{x|}")
  const { page } = outline
  // Gives the number of mirrors of goal and the names of its children, among them the line that
  // counts backlinks.
  const ties = () =>
    page.evaluate(() => {
      // The function runs in the browser and can't see the test's variables, so it has to fetch
      // what it needs there.
      const { ioc } = globalThis as any
      const [goal] = document.querySelector<any>(".page .project .project .content").editor.item.projectTree.rootProject
        .ch
      return [ioc("mirrors-of")(goal).length, goal.children.map((child: any) => child.name)]
    })
  await page.evaluate(() => {
    const { ioc } = globalThis as any
    const [goal, gone] = document.querySelector<any>(".page .project .project .content").editor.item.projectTree
      .rootProject.ch
    // Afterwards gone holds a mirror of goal and its own text links to goal, so deleting it cuts
    // both ties at once.
    ioc("undo").batch.sync(() => {
      gone.mirrorUnder([goal], 0)
      gone.applyLocalEdit(null, `<a href="${goal.fullUrl}">goal</a>`)
    })
  })
  expect(await ties()).toEqual([1, ["1 Backlink"]])
  await outline.press("ArrowUp ArrowUp Control+Shift+Backspace")
  expect(await ties()).toEqual([0, ["0 Backlink"]])

  await outline.served()
  await page.getByRole("button", { name: "More", exact: true }).click()
  await page.getByRole("menuitem", { name: "Trash" }).click()
  await page.locator(".trashRow", { hasText: "gone" }).getByRole("button", { name: "Restore" }).click()
  await page.getByRole("link", { name: "Restored" }).waitFor()
  // The second half of a double click leaves the trash open.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  // Following the link in the first test puts an @ into the shown outline. Its absence here means
  // that the second click didn't follow it.
  expect(await outline.show()).not.toContain("@")
  // The ties are made again on the client, when the arrival of the restored item is noticed.
  expect(await ties()).toEqual([1, ["1 Backlink"]])

  // Undo has nothing left to bring back, nor redo to take away.
  await outline.press("Escape Control+z")
  expect(await ties()).toEqual([1, ["1 Backlink"]])
  await outline.press("Control+y")
  expect(await ties()).toEqual([1, ["1 Backlink"]])
  await outline.close()
})
