/*
 * Drives browser pages against a service that is made to forget its accounts, and checks that a
 * sign-up with the same address brings the outline back from the device. The devices object is
 * opened once and shared, so each test takes mail addresses of its own. The two recovery tests run
 * alike: fill an outline, note its state, lose the data, wait for the prompt, sign up again and
 * compare. The last test checks the opposite case, in which a deleted account must not lead to
 * that prompt.
 */
import type { Page } from "playwright"
import { afterAll, beforeAll, expect, test } from "vitest"
import { generateGuid } from "../src/org/util/guid"
import { Devices } from "../src/testing/app/devices"
import { type OutlinePage, openPage } from "../src/testing/app/outline-page"
import { shareFirstItem } from "../src/testing/app/shared-list"

let devices: Devices
beforeAll(async () => {
  devices = await Devices.open()
})
// If opening failed, devices is still unset, and the optional call keeps the clean-up from adding
// a second error to the first.
afterAll(() => devices?.close())

const pushes = "**/push_and_poll"
const uploads = "**/get-presigned-post-url/"

/**
 * Rejects when the text doesn't appear in time, so awaiting it is an assertion as well as a pause.
 */
const asksToSignUp = (page: Page) => page.getByText("Sign up again with this address").waitFor()

/**
 * Expects the prompt on the screen with the caret already in the password field. The address is
 * never typed here, so it has to come from the page itself.
 */
async function signUpAgain({ page }: OutlinePage) {
  await page.locator("input[placeholder=Password]:focus").waitFor()
  await page.keyboard.type("correct horse")
  // The wait begins before Enter, because a quick load could be over before anybody listened for
  // it.
  const loaded = page.waitForEvent("load")
  await page.keyboard.press("Enter")
  await loaded
  // The load event comes before the outline is drawn, and callers go on to read or compare the
  // outline at once.
  await page.waitForFunction(() => "ioc" in globalThis && document.querySelector(".page .project"))
}

/** All that an account has of its outline, with times that don't depend on the day of the sign-up. */
async function contents({ client }: OutlinePage) {
  const { projectTreeData, rootProjectMetadata, settings } = await client.data()
  const { rootProjectChildren, dateJoinedTimestampInSeconds: joined } = projectTreeData.mainProjectTreeInfo
  // Picks the fields to compare and descends into the children. An item without ch gets an empty
  // list, so a leaf compares equal whether or not the field was sent.
  const record = ({ id, nm, no, cp, metadata, ch = [] }: any): object => {
    const { layoutMode, mirror } = metadata ?? {}
    // Completion is counted from the day of joining, so the sum is the real time: 50 after a
    // joining at 1000 gives 1050, and an account joined at 1030 must hold 20 for the same moment.
    // An open item keeps undefined instead of becoming NaN.
    return { id, nm, no, completed: cp === undefined ? cp : cp + joined, layoutMode, mirror, ch: ch.map(record) }
  }
  return { items: rootProjectChildren.map(record), color: rootProjectMetadata.color, stars: settings.saved_views_json }
}

test("when the service has lost everything, each device gives what it has to the user's new account", async () => {
  const [phone, laptop] = [await devices.add("ann@example.org"), await devices.add("ann@example.org")]
  // Both ids are needed beforehand, since each of the two items names the other in its metadata.
  const [plan, mirror] = [generateGuid(), generateGuid()]
  const items = [
    { id: plan, nm: "<b>plan</b>", no: "its\nnote", metadata: { mirror: { mirrorRootIds: { [mirror]: true } } } },
    { id: mirror, nm: "", metadata: { mirror: { originalId: plan, isMirrorRoot: true } } },
    { id: generateGuid(), nm: "board", metadata: { layoutMode: "board" }, ch: [{ id: generateGuid(), nm: "done" }] },
  ]
  const color = { op: "add", path: ["color"], value: { tags: { "#a": 1 } } }
  // The order matters: the second operation completes a child that the first one creates.
  await phone.client.push([
    ["bulk_create", { parentid: "None", starting_priority: 0, project_trees: JSON.stringify(items) }],
    ["complete", { projectid: items[2]!.ch![0]!.id }],
    ["edit", { projectid: "None", metadataPatches: [color] }],
  ])
  // The laptop must have received the outline too, or it would have no copy of its own when the
  // service forgets.
  for (const device of [phone, laptop]) await device.page.getByText("board", { exact: true }).waitFor()
  await phone.page.evaluate(() => (globalThis as any).ioc("starred:toggle-current")())
  await expect.poll(async () => (await contents(phone)).stars).toContain("None")
  // Taken after the star has reached the service, since a reference without it would differ from
  // the restored account.
  const before = await contents(phone)
  // From here on the laptop's changes and its file can't reach the service, so they exist on that
  // device alone.
  for (const path of [pushes, uploads]) await laptop.context.route(path, route => route.abort())
  await laptop.page.getByText("board", { exact: true }).click()
  await laptop.press("End ' games' Enter 'on the laptop'")
  await laptop.press("Enter '/upload'")
  const chooser = laptop.page.waitForEvent("filechooser")
  await laptop.page.getByRole("menuitem", { name: "Upload file" }).waitFor()
  await laptop.press("Enter")
  await (await chooser).setFiles({ name: "a.pdf", mimeType: "application/pdf", buffer: Buffer.from("a") })
  // The upload was aborted and the page is reloaded later, so the file has to be stored on the
  // laptop first.
  await laptop.hasStored("a.pdf")

  await devices.service.loseData()
  const bob = await devices.add("bob@example.org")
  await bob.set("his")
  // Numbering begins again after the loss. This secures the premise of the next step: a page that
  // went by the number alone would take Bob's account for Ann's.
  expect((await bob.client.data()).user.id).toBe(1)

  // Somebody else's log-in in the same browser, with the number that was Ann's.
  const cookies = await bob.context.cookies()
  await phone.context.addCookies(cookies)
  await phone.page.reload()
  await asksToSignUp(phone.page)
  // Nothing of Ann's outline may have been pushed into Bob's account through his cookies.
  expect(await bob.served()).toBe("his")
  await phone.context.clearCookies()

  await phone.page.getByRole("button", { name: "Log out" }).click()
  await phone.page.getByText("this device holds the last copy").waitFor()
  await phone.page.getByRole("button", { name: "Cancel" }).click()
  await asksToSignUp(phone.page)

  // The window is closed while the outline is on its way.
  let sent = 0
  // The first push goes through and the second is neither continued nor aborted, so it hangs. The
  // new account then holds a part of the outline when the window closes.
  await phone.context.route(pushes, route => (++sent === 2 ? undefined : route.continue()))
  await phone.page.locator("input[placeholder=Password]:focus").waitFor()
  await phone.press("'correct horse' Enter")
  await expect.poll(() => sent).toBe(2)
  await phone.page.close()
  // The route belongs to the context and would otherwise count the pushes of the next page too.
  await phone.context.unroute(pushes)
  phone.page = await openPage(phone.context, devices.service.address)
  await asksToSignUp(phone.page)
  await signUpAgain(phone)
  // Equality shows that the interrupted attempt left neither gaps nor doubled items.
  expect(await contents(phone)).toEqual(before)

  for (const path of [pushes, uploads]) await laptop.context.unroute(path)
  await laptop.page.reload()
  await asksToSignUp(laptop.page)
  await signUpAgain(laptop)
  // The phone has restored the name board while the laptop says board games. Both are kept, and
  // the row that only the laptop had must appear once.
  const shown = await laptop.served()
  expect(shown).toContain("Written otherwise on another device{board games}")
  expect(shown).toContain("board{✓ done}")
  expect(shown.match(/on the laptop/g)).toHaveLength(1)
  await expect.poll(async () => JSON.stringify(await laptop.client.data())).toContain("objectFolder")
})

test("a list of somebody else becomes the user's own, and stays apart from it when it is shared again", async () => {
  const [ann, bob] = [await devices.add("ann@example.net"), await devices.add("bob@example.net")]
  await bob.set("list{milk{oats}}")
  await shareFirstItem(bob, ann)
  await bob.page.evaluate(`ioc("settings:dialog")()`)
  await bob.page.getByRole("button", { name: "Theme" }).click()
  await bob.page.getByRole("menuitem", { name: "Dark", exact: true }).click()
  await bob.page.getByRole("switch", { name: "Full-width page", exact: true }).click()
  const looks = async () => {
    const { theme, features } = (await bob.client.data()).settings
    return { theme, isWide: features.full_width_page }
  }
  await expect.poll(looks).toMatchObject({ isWide: true })
  const before = await looks()
  await devices.service.loseData()
  // Ann, who was given the list, signs up before Bob, who shared it, so her copy can't depend on
  // his return.
  for (const device of [ann, bob]) {
    await device.page.reload()
    await asksToSignUp(device.page)
    await signUpAgain(device)
  }
  expect(await looks()).toEqual(before)
  expect(await bob.served()).toMatch(/No longer shared\{<a href="[^"]+">list<\/a>: everybody with its link\}$/)
  expect(await ann.served()).toContain("list{+ milk{oats}}")
  await shareFirstItem(bob, ann)
  expect(await ann.show()).toMatch(/list\{.*list\{/)
  // Searching the serialized tree finds the ids at every depth without walking it.
  const idsOf = (tree: any) => JSON.stringify(tree.rootProjectChildren).match(/"id":"[^"]+"/g)
  const { mainProjectTreeInfo: own, auxiliaryProjectTreeInfos: others } = (await ann.client.data()).projectTreeData
  // Fails if all ids of the shared list also occur in Ann's own tree, as they would had her copy
  // kept them.
  expect(idsOf(own)).not.toEqual(expect.arrayContaining(idsOf(others[0])!))
})

test("who has deleted his account isn't asked to sign up again by the pages that he left open", async () => {
  const eve = await devices.add("eve@example.org")
  await eve.set("a")
  // This page shares the log-in and isn't touched during the deletion, so it has to learn of it by
  // itself.
  const other = await openPage(eve.context, devices.service.address)
  await eve.client.post("/api/delete_account", {})
  await eve.page.goto(devices.service.mailedLink())
  await eve.page.getByRole("button", { name: "Delete everything" }).click()
  await eve.page.getByText("Your account is deleted").waitFor()
  await other.getByText("Your account is deleted").waitFor()
  await other.getByRole("button", { name: "Log out" }).click()
  await other.getByText("Log in", { exact: true }).waitFor()
})
