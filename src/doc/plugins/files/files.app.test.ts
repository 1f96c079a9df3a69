/*
 * Tests files in an outline from choosing, dropping or pasting them to their upload, display,
 * download and deletion, in a real browser against a running service. Most tests share one outline
 * and page, so each first sets the outline it needs, and routes are taken off after each test.
 * Uploads are held, refused or cut by intercepting requests. The state is mostly read from the
 * page's own item tree through `shown`, which writes "+" for a file that has arrived and "…" for
 * one that hasn't, and `becomes` polls until that text fits.
 */
import { randomBytes } from "node:crypto"
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page, Route } from "playwright"
import sharp from "sharp"
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest"
import { createPageServer, runOnFirstAvailablePort } from "../../../host/page-server"
import { LARGEST_FILE } from "../../../org/util/file-limits"
import { generateGuid } from "../../../org/util/guid"
import { built } from "../../../testing/app/build"
import { type OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"
import { openPhone } from "../../../testing/app/phone"

let outline: OutlinePage
let page: Page
/**
 * A new folder for each run; the sample files are written into it once and removed at the end.
 */
const folder = mkdtempSync(join(tmpdir(), "plorin-files-"))
const pathOf = (name: string) => join(folder, name)
/**
 * The ampersand and the space test escaping: a name is HTML, so it reads "a&amp;b c.pdf" in the
 * outline.
 */
const pdf = "a&b c.pdf"

beforeAll(async () => {
  const plain = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: "teal" } })
  // Stored on its side: upright it is 1200 × 900.
  await plain(900, 1200).withMetadata({ orientation: 6 }).toFile(pathOf("photo.jpg"))
  await plain(300, 200).toFile(pathOf("small.png"))
  // 121 million pixels. The tests expect it to be offered as a download and not drawn.
  await plain(11_000, 11_000).png({ compressionLevel: 1 }).toFile(pathOf("huge.png"))
  writeFileSync(pathOf(pdf), randomBytes(300_000))
  writeFileSync(pathOf("broken.png"), "no picture")
  writeFileSync(pathOf("plan.svg"), '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"></svg>')
  // One byte more than is allowed.
  writeFileSync(pathOf("large.bin"), Buffer.alloc(LARGEST_FILE + 1))
  outline = await openOutline("a")
  page = outline.page
})
// The page is shared, so a route left over would catch the next test's uploads.
afterEach(() => page.unrouteAll({ behavior: "ignoreErrors" }))
afterAll(async () => {
  await outline.close()
  rmSync(folder, { recursive: true })
})

/**
 * Chooses files by way of the slash menu, at the caret.
 */
async function pick(...names: string[]) {
  await outline.press("'/upload'")
  // Listening starts before Enter is pressed, or the chooser could open unnoticed.
  const chooser = page.waitForEvent("filechooser")
  await page.getByRole("menuitem", { name: "Upload file" }).waitFor()
  await outline.press("Enter")
  await (await chooser).setFiles(names.map(pathOf))
}

/** The outline, with "+" after the name of every item whose file has arrived and "…" while it hasn't. */
const shown = (): Promise<string> =>
  page.evaluate(() => {
    // A deleted file leaves its record on the item, so it counts as none. `objectFolder` is what
    // tells an arrived file from one under way.
    const mark = (file: any) => (!file || file.isDeleted ? "" : file.objectFolder ? "+" : "…")
    const list = (items: any[]): string =>
      items
        .map(({ name, metadata, ch }) => name + mark(metadata.s3File) + (ch.length ? `{${list(ch)}}` : ""))
        .join(" / ")
    // Reads the item tree behind the editor, not the drawn rows, so folded or undrawn items count
    // too.
    return list(document.querySelector<any>(".page .content").editor.item.projectTree.rootProject.ch)
  })
const becomes = (expected: string) => expect.poll(shown).toBe(expected)
const pictureBox = (index = 0) => page.locator(".page .image-viewer").nth(index)
const widthOf = async (index = 0) => (await pictureBox(index).boundingBox())?.width

/**
 * The options button shows on hovering. `index` counts the pictures on the page, from 0.
 */
async function choose(label: string, on = page, index = 0) {
  await on.locator(".image-viewer").nth(index).hover()
  await on.getByRole("button", { name: "Image options" }).nth(index).click()
  await on.getByRole("menuitem", { name: label }).click()
}

async function withPhoto() {
  await outline.set("a / |")
  await pick("photo.jpg")
  await becomes("a / +")
  // Waits for the picture from the store's address, so that the upload is over for the tests that
  // build on it.
  await page.locator(".page img[src^='/store/']").waitFor()
}

/**
 * Uses the devtools protocol because a page script can't make a drop that carries a real path. The
 * point lies a little left of the name's start and 9px below its top.
 */
async function dropBelow(name: string, path: string) {
  const { x, y } = (await page.getByText(name, { exact: true }).boundingBox())!
  const devtools = await outline.devtools()
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await devtools.send("Input.dispatchDragEvent", {
      type,
      x: x - 15,
      y: y + 9,
      data: { items: [], files: [path], dragOperationsMask: 1 },
    })
  }
}

/** Holds the next upload back until the test lets it go on or fail. */
const holdUpload = () => new Promise<Route>(resolve => page.route("**/store/upload", resolve, { times: 1 }))

/** A message that still fades would pass for the next one of the same words, before anything has failed. */
async function withoutMessage() {
  // Hiding only starts the fade, hence the wait for the text to be gone.
  await page.evaluate(`ioc("messages").hide()`)
  await page.getByText(/was (not uploaded|cancelled)/).waitFor({ state: "detached" })
}

/** Reads the dialog that names the lost files, and closes it as a user does. */
async function readLosses(): Promise<string> {
  const dialog = page.getByRole("dialog").filter({ hasText: "not uploaded" })
  const text = await dialog.innerText()
  await outline.press("Escape")
  await dialog.waitFor({ state: "detached" })
  return text
}

async function asksBeforeLeaving() {
  await outline.served()
  // dispatchEvent returns false once a listener has prevented the event, so true here means that
  // the page would ask.
  return page.evaluate(() => !dispatchEvent(new Event("beforeunload", { cancelable: true })))
}

// An empty item takes the file itself, also if it holds just a space. Several files become its
// children, or go ahead of the children it has. A picture leaves the name empty, while other files
// give theirs.
test.each([
  { before: "a / |", files: [pdf], after: "a / a&amp;b c.pdf+", pictures: 0 },
  { before: "a / |", files: ["small.png"], after: "a / +", pictures: 1 },
  { before: "a / |", blank: " ", files: ["small.png"], after: "a / +", pictures: 1 },
  { before: "a / |", files: ["broken.png", "huge.png"], after: "a / {broken.png+ / huge.png+}", pictures: 0 },
  { before: "|{b}", files: ["small.png", pdf, "photo.jpg"], after: "{+ / a&amp;b c.pdf+ / + / b}", pictures: 2 },
])("choosing $files in $before", async ({ before, blank = "", files, after, pictures }) => {
  await outline.set(before)
  await outline.press(`'${blank}'`)
  await pick(...files)
  await becomes(after)
  await expect.poll(() => page.locator(".page img").count()).toBe(pictures)
  // Whatever isn't drawn has a download button: in the last row 3 files less 2 pictures leave 1.
  // The broken and the huge picture have one too.
  expect(await page.getByRole("button", { name: /^Download/ }).count()).toBe(files.length - pictures)
  expect(await outline.mistakes()).toEqual([])
})

// The caret is on the picture's item both times. Only directly after choosing does Enter go below
// it.
test("Enter goes on below a picture that was just chosen, and above one that is come back to", async () => {
  await withPhoto()
  await outline.press("Enter 'below' ArrowUp Enter 'above'")
  await becomes("a / above / + / below")
})

test.each([
  ["a / |", "a / a&amp;b c.pdf+ / below"],
  ["a |", "a {a&amp;b c.pdf+ / below}"],
])("Enter goes on below a file that was just put into %s", async (before, after) => {
  await outline.set(before)
  await pick(pdf)
  // The button is enabled once the file has arrived, so Enter is pressed after the upload's end
  // and not during it.
  await page.getByRole("button", { name: /^Download/, disabled: false }).waitFor()
  await outline.press("Enter 'below'")
  await becomes(after)
})

// The upload is held while "d" is typed elsewhere, so the file arrives after a later edit.
test("a dropped file is undone in one step, and what was typed meanwhile in its own", async () => {
  await outline.set("a{b} / c")
  const held = holdUpload()
  await dropBelow("b", pathOf("small.png"))
  const upload = await held
  expect(await asksBeforeLeaving()).toBe(true)
  await page.getByText("c", { exact: true }).click()
  await outline.press("End 'd'")
  await upload.continue()
  await becomes("a{b / +} / cd")
  expect(await asksBeforeLeaving()).toBe(false)
  // The typing is undone first, then the file together with its item, although the file arrived
  // last.
  for (const earlier of ["a{b / +} / c", "a{b} / c"]) {
    await outline.press("Control+z")
    await becomes(earlier)
  }
  await outline.press("Control+y Control+y")
  await becomes("a{b / +} / cd")
  await page.locator(".page img").waitFor()
})

// The text "image.png" gives way to the picture, but real words win over it. An item that has a
// name gets the picture as its child.
test.each([
  { before: "|", text: "", after: "+ / next" },
  { before: "|", text: "image.png", after: "+ / next" },
  { before: "a|", text: "", after: "a{+ / next}" },
  { before: "|", text: "words", after: "words / next" },
])("pasting a picture with the text '$text' into $before", async ({ before, text, after }) => {
  await outline.set(before)
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  // The bytes travel as a plain array, since arguments to the page are serialised. An empty text
  // is left out of the clipboard altogether.
  await page.evaluate(
    async ({ bytes, text }) => {
      const picture = new Blob([new Uint8Array(bytes)], { type: "image/png" })
      await navigator.clipboard.write([
        new ClipboardItem({ "image/png": picture, ...(text && { "text/plain": text }) }),
      ])
    },
    { bytes: [...readFileSync(pathOf("small.png"))], text },
  )
  await outline.press("Control+v")
  // The table holds the final outline, so the item that Enter adds later is cut off here.
  await becomes(after.replace(" / next", ""))
  await outline.press("Enter 'next'")
  await becomes(after)
})

/**
 * Gives a route handler that answers with this status and error code.
 */
const refuse =
  (status: number, error = "") =>
  (route: Route) =>
    route.fulfill({ status, json: { error } })

// biome-ignore format: a table
test.each([
  { how: "is refused",            before: "|{b}", end: refuse(500),                                    after: "{b}", says: "has a problem" },
  { how: "finds no room",         before: "|",    end: refuse(413, "no_room"),                         after: "",    says: "then empty the trash" },
  { how: "no proxy lets through", before: "|",  end: (route: Route) => route.fulfill({ status: 413, body: "<h1>" }), after: "", says: "A proxy before Plorin’s service" },
  { how: "finds the disk full",   before: "|",    end: refuse(507, "disk_full"),                       after: "",    says: "The disk of Plorin’s service is full" },
  { how: "is cancelled",          before: "|{b}", end: () => page.getByLabel("Cancel upload").click(), after: "{b}", says: "was cancelled" },
  { how: "fails in a used child", before: "|{b}", end: (route: Route) => outline.press("End '!'").then(() => refuse(500)(route)), after: "{a&amp;b c.pdf! / b}", says: pdf },
])("an upload that $how says so and takes back only its own", async ({ before, end, after, says }) => {
  // The former test's message must be gone before this upload fails, or its words could pass for
  // the new ones.
  await outline.set(before)
  await withoutMessage()
  const held = holdUpload()
  await pick(pdf)
  const route = await held
  // While the upload is held, the item already has its button, but there is nothing to download
  // yet.
  expect(await page.getByRole("button", { name: /^Download/ }).isDisabled()).toBe(true)
  await end(route)
  // A cancelled upload is told in a passing message, the other failures in a dialog.
  if (says === "was cancelled") await page.getByText(says).waitFor()
  else expect(await readLosses()).toContain(says)
  // An item made for the file goes with it, unless the user has typed into it: with "!" added, it
  // stays and loses only the file.
  await becomes(after)
  // The caret must still be somewhere in the outline.
  expect(await outline.show()).toContain("|")
})

test.each([{ files: [pdf] }, { files: [pdf, "small.png"] }])(
  "$files that are refused are named once, and leave no step of undo",
  async ({ files }) => {
    await outline.set("a|")
    await outline.press("Enter")
    // This refuses the address for the upload, so no file is sent at all.
    await page.route("**/files/get-presigned-post-url/", refuse(403))
    await pick(...files)
    const told = await readLosses()
    for (const text of ["You may not add files here.", ...files]) expect(told).toContain(text)
    await becomes("a / ")
    // One undo takes away the item that Enter made, which shows that the refused files left no
    // step before it.
    await outline.press("Control+z")
    await becomes("a")
  },
)

// The file's item is undone or deleted while its upload is held, so the file arrives when the item
// isn't there.
test.each([
  { files: ["small.png"], away: "Control+z", back: "Control+y", gone: "", after: "+" },
  { files: [pdf, "small.png"], away: "Control+z", back: "Control+y", gone: "", after: "{a&amp;b c.pdf+ / +}" },
  { files: [pdf], away: "Control+Shift+Backspace", back: "Control+z", gone: "a", after: "a / a&amp;b c.pdf+" },
])("$files that arrive between $away and $back are there", async ({ files, away, back, gone, after }) => {
  await outline.set(gone ? "a / |" : "|")
  const held: Route[] = []
  // Keeps the routes unanswered; each upload waits until its route is continued.
  await page.route("**/store/upload", route => void held.push(route))
  await pick(...files)
  await expect.poll(() => held.length).toBe(files.length)
  await outline.press(away)
  await becomes(gone)
  for (const route of held) await route.continue()
  // Once the page no longer asks before leaving, the uploads are done, though no item shows it.
  await expect.poll(asksBeforeLeaving).toBe(false)
  // Two rounds, because the file must also survive being taken away and brought back again.
  for (let time = 0; time < 2; time++) {
    await outline.press(back)
    await becomes(after)
    await outline.press(back === "Control+y" ? "Control+z" : "Control+y")
    await becomes(gone)
  }
})

test.each([
  { how: "the line drops", path: "**/store/upload", answer: (route: Route) => route.abort() },
  {
    how: "a network asks for a log-in",
    path: "**/store/upload",
    // The status is 200, so success can't be judged by status alone.
    answer: (route: Route) => route.fulfill({ body: "<p>Welcome" }),
  },
  { how: "the service is away", path: "**/get-presigned-post-url/", answer: refuse(502) },
  { how: "the service was started anew", path: "**/store/upload", answer: refuse(403), times: 2 },
])("files wait and arrive by themselves when $how", async ({ path, answer, times }) => {
  await outline.set("|")
  let attempts = 0
  const answerAndCount = (route: Route) => {
    attempts += 1
    return answer(route)
  }
  await page.route(path, answerAndCount, { times })
  await pick(pdf, "small.png")
  // At least two requests have met the failure before it is lifted. After that nobody acts, so the
  // files must be sent again by themselves.
  await expect.poll(() => attempts).toBeGreaterThan(1)
  await page.unroute(path)
  await becomes("{a&amp;b c.pdf+ / +}")
})

test("a file outlasts restarts of the service and cuts by a proxy, but not a service that refuses each address", async () => {
  // Runs timers of exactly 3000 ms at once and leaves other delays alone, so that many attempts
  // take little time. It returns the function that puts the real timer back.
  const quicken = () => {
    const { setTimeout } = window
    window.setTimeout = ((run: () => void, delay: number) => setTimeout(run, delay === 3000 ? 0 : delay)) as any
    return () => (window.setTimeout = setTimeout)
  }
  const slowDown = await page.evaluateHandle(quicken)
  // The page is shared with later tests, so the timer has to be restored even if this one fails.
  // `void` keeps the result from being sent back.
  onTestFinished(() => slowDown.evaluate(slowDown => void slowDown()))
  await outline.set("|")
  let attempts = 0
  // The count starts at 0, so the first request is cut, the second refused, and so on: six of each
  // in twelve.
  const cutOffThenRefuse = (route: Route) => (attempts++ % 2 ? refuse(403)(route) : route.abort())
  await page.route("**/store/upload", cutOffThenRefuse, { times: 12 })
  await pick(pdf)
  await becomes("a&amp;b c.pdf+")
  // Twelve failures in alternation don't make the page give up; the next request goes through.
  expect(attempts).toBe(12)

  await outline.set("|")
  // Five cuts in a row bring up the hint about a proxy, yet the file is kept and arrives
  // afterwards.
  await page.route("**/store/upload", route => route.abort(), { times: 5 })
  await pick(pdf)
  expect(await readLosses()).toContain("A proxy before Plorin’s service may allow too little")
  await becomes("a&amp;b c.pdf+")

  await outline.set("|")
  // Without a limit on the times, every new address is refused, and the file is given up as lost.
  await page.route("**/store/upload", refuse(403))
  await pick(pdf)
  expect(await readLosses()).toContain(pdf)
})

test("the next page goes on with files that the last one couldn't send, and tells which are lost", async () => {
  await outline.set("|")
  // No upload address can be had, so the three files stay on the device.
  await page.route("**/get-presigned-post-url/", route => route.abort())
  await pick(pdf, "small.png", "photo.jpg")
  await becomes("{a&amp;b c.pdf… / … / …}")
  // Counts the files kept in the browser's database. The call that finds three also removes the
  // photo, so it must not be asked again before the reload.
  const keptFiles = () =>
    page.evaluate(async () => {
      const finished = (request: IDBRequest) =>
        new Promise<any>(resolve => (request.onsuccess = () => resolve(request.result)))
      const database: IDBDatabase = await finished(indexedDB.open("plorin-uploads"))
      const store = database.transaction("uploads", "readwrite").objectStore("uploads")
      const files: File[] = await finished(store.getAll())
      const keys = await finished(store.getAllKeys())
      // As when the page ends before it has come so far.
      if (files.length === 3) store.delete(keys[files.findIndex(file => file.name === "photo.jpg")])
      database.close()
      return files.length
    })
  await expect.poll(keptFiles).toBe(3)
  // The page asks before it is left with files waiting; unanswered, that dialog would block the
  // reload.
  page.once("dialog", dialog => dialog.accept())
  await outline.reload()
  expect(await readLosses()).toMatch(/A file was not uploaded[\s\S]*upload again[\s\S]*photo\.jpg/)
  // The lost photo's item is gone, and the other two still wait for their files.
  await becomes("{a&amp;b c.pdf… / …}")
  await page.unrouteAll({ behavior: "ignoreErrors" })
  await becomes("{a&amp;b c.pdf+ / +}")
  // Files that have arrived are no longer kept on the device.
  await expect.poll(keptFiles).toBe(0)
})

test("a picture whose item somebody else deletes while it travels is in the trash with its file", async () => {
  await outline.set("a / |")
  const held = holdUpload()
  await pick("small.png")
  const upload = await held
  await outline.served()
  const items = (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  // Deletes the second item through the client, as another user would, while the upload is still
  // held.
  await outline.client.push([["delete", { projectid: items[1].id }]])
  await becomes("a")
  await upload.continue()
  const trash = async () => {
    const { deleted_nodes } = await (
      await outline.context.request.get(`${outline.client.address}/trash/contents/${Date.now() + 1e6}/0/`, {
        headers: { "X-Requested-With": "XMLHttpRequest" },
      })
    ).json()
    return deleted_nodes[0].metadata.s3File
  }
  // `objectFolder` shows that the file reached the item in the trash, though it was deleted before
  // the upload went on.
  await expect.poll(trash).toMatchObject({ fileName: "small.png", objectFolder: expect.any(String) })
  expect(await shown()).toBe("a")
})

test("a file that is too large is refused before anything changes", async () => {
  await outline.set("|")
  await pick("large.bin")
  expect(await readLosses()).toMatch(/A file may have up to 100 MB\.\s+large\.bin/)
  // No item was made for the refused file.
  expect(await shown()).toBe("")
})

test("a dropped folder is refused before anything changes", async () => {
  await outline.set("a")
  // The path is that of the samples' own folder, as a drop may carry folders too.
  await dropBelow("a", folder)
  expect(await readLosses()).toContain("Only files can be uploaded, no folders.")
  expect(await shown()).toBe("a")
})

test("a photo and a PDF come back byte for byte, from the service and through the host's page server", async () => {
  await outline.set("|")
  await pick("photo.jpg", pdf)
  await becomes("{+ / a&amp;b c.pdf+}")
  await outline.served()
  const { address } = outline.client
  // The page server takes the built page from a folder and has the service behind it.
  const host = createPageServer({ folder: built("page"), service: address, publicAddress: address })
  onTestFinished(() => void host.close())
  // Port 0 lets the system choose a free one.
  for (const origin of [address, `http://localhost:${await runOnFirstAvailablePort(host, [0])}`]) {
    // A new browser context shares only the cookies, so the files can't come from what the first
    // page holds.
    const device = await outline.context.browser()!.newContext()
    await device.addCookies(await outline.context.cookies())
    const other = await openPage(device, origin)
    // The upright photo is 900 high, so the page draws a smaller version of it. The download below
    // must still be the original.
    await expect.poll(() => other.locator(".page img").evaluate((img: HTMLImageElement) => img.naturalHeight)).toBe(600)
    const downloads = {
      "photo.jpg": () => choose("Download", other),
      [pdf]: () => other.getByRole("button", { name: `Download ${pdf}` }).click(),
    }
    for (const [name, click] of Object.entries(downloads)) {
      // The wait starts together with the click, or a quick download could be missed.
      const [download] = await Promise.all([other.waitForEvent("download"), click()])
      expect(download.suggestedFilename()).toBe(name)
      expect(readFileSync(await download.path()).equals(readFileSync(pathOf(name)))).toBe(true)
    }
    await device.close()
  }
})

test("a picture is resized within its limits, and a click on the handle stores nothing", async () => {
  await withPhoto()
  // A distance of 0 presses and releases without moving, which is the mere click.
  const dragBy = async (distance: number) => {
    await page.locator(".resizeHandle").hover()
    const { x, y, height } = (await page.locator(".resizeHandle").boundingBox())!
    await page.mouse.down()
    if (distance) await page.mouse.move(x + 7.5 + distance, y + height / 2, { steps: 3 })
    await page.mouse.up()
    return Math.round((await widthOf())!)
  }
  expect(await pictureBox().boundingBox()).toMatchObject({ width: 600, height: 450 })
  const room = (await page.locator(".file-preview").boundingBox())!.width
  // 600 − 600 is held at the least width of 128, and 128 + 900 at the room there is. The click
  // then changes nothing.
  expect([await dragBy(-600), await dragBy(900), await dragBy(0)]).toEqual([128, room, room])
  // One undo leads back to 128, so the click has added no step of its own.
  await outline.press("Control+z")
  await expect.poll(widthOf).toBe(128)
})

test("the viewer opens at the second press, and leaves neither the item nor an entry in the history", async () => {
  await withPhoto()
  const viewer = page.locator(".overlay img")
  // Three ways out: the key, the browser's back button and a click beside the picture.
  const leaves = [() => outline.press("Escape"), () => page.goBack(), () => page.mouse.click(20, 20)]
  for (const leave of leaves) {
    await page.getByText("a", { exact: true }).click()
    await pictureBox().click()
    // The first press only brings the caret into the picture's item.
    expect([await outline.show(), await viewer.count()]).toEqual(["a / |", 0])
    await pictureBox().click()
    await viewer.waitFor()
    await leave()
    await viewer.waitFor({ state: "detached" })
    // The state is back to null whichever way the viewer was left, so a later "back" doesn't meet
    // it.
    await expect.poll(() => page.evaluate("history.state")).toBe(null)
    await expect.poll(() => outline.show()).toBe("a / |")
  }
})

// The caret starts after "a", and a letter is typed after each use of the menu: "b" after a
// download, "c" after the viewer, "d" after a deletion that was called off.
test("typing goes on after the picture's menu, and after what it opens", async () => {
  await withPhoto()
  const viewer = page.locator(".overlay img")
  // At the window's edge the pointer holds the left bar open.
  await page.mouse.move(500, 700)
  await page.getByRole("main").getByText("a", { exact: true }).click()
  await choose("Download")
  await outline.press("'b'")
  await choose("Show full-screen")
  await viewer.waitFor()
  // Above the picture, which fills the rest once it is loaded.
  await page.mouse.click(500, 20)
  await viewer.waitFor({ state: "detached" })
  await outline.press("'c'")
  await choose("Delete")
  await page.getByRole("button", { name: "Cancel" }).click()
  await page.getByRole("dialog").waitFor({ state: "detached" })
  await outline.press("'d'")
  expect(await outline.show()).toBe("abcd| / ")
})

test("a copy gets the file even while it travels, and deleting it there leaves the original's", async () => {
  await outline.set("|")
  const held = holdUpload()
  await pick("small.png")
  const upload = await held
  await outline.press("Alt+Shift+d")
  // The copy waits for the same file; there is only one held upload, and its end serves both
  // items.
  await becomes("… /  #copy…")
  await upload.continue()
  await becomes("+ /  #copy+")
  // Index 1 is the copy's picture.
  await choose("Delete", page, 1)
  await page.getByRole("button", { name: "Delete Image" }).click()
  await becomes("+ /  #copy")
  // The original's bytes can still be fetched after the copy's file was deleted.
  const [download] = await Promise.all([page.waitForEvent("download"), choose("Download")])
  expect(readFileSync(await download.path())).toEqual(readFileSync(pathOf("small.png")))

  await page.route("**/delete-image/**", route => route.abort())
  await choose("Delete")
  await page.getByRole("button", { name: "Delete Image" }).click()
  await page.getByText("The image could not be deleted.").waitFor()
  // It hands the focus back when it goes, and would take it from the next test.
  await page.locator("[role=dialog]").waitFor({ state: "detached" })
  // The deletion failed, so the original keeps its file.
  expect(await shown()).toBe("+ /  #copy")
})

test("redo doesn't bring back the frame of a picture that was deleted", async () => {
  await withPhoto()
  await outline.press("'words'")
  await choose("Delete")
  await page.getByRole("button", { name: "Delete Image" }).click()
  await becomes("a / words")
  await page.locator("[role=dialog]").waitFor({ state: "detached" })
  // Steps back over the deletion, the words and the upload. The file is gone for good, so no mark
  // returns with them.
  await outline.press("Control+z Control+z Control+z")
  await becomes("a / ")
  await outline.press("Control+y Control+y Control+y")
  // A frame that came back would show as a mark after "words".
  await becomes("a / words")
})

/** As from another device, into the second item. */
async function putTheirPhoto() {
  await outline.served()
  // Takes the id of the second item at the top level.
  const [, { id }] = (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  // There is no `objectFolder`, so their photo shows as "…" and can't be mistaken for this page's
  // own.
  const value = { fileName: "photo.jpg", fileType: "image/jpeg", isFile: true, uploadId: "theirs" }
  const metadataPatches = [{ op: "add", path: ["s3File"], value }]
  // The new name comes in the same edit, which gives the tests something to wait for.
  await outline.client.push([["edit", { projectid: id, name: "theirs", metadataPatches }]])
}

test.each(["uploaded", "deleted"])(
  "another device's new photo stays where this page has %s the former one",
  async how => {
    await withPhoto()
    // The photo is either still there or already deleted when the other device's one comes in.
    if (how === "deleted") {
      await choose("Delete")
      await page.getByRole("button", { name: "Delete Image" }).click()
      await becomes("a / ")
      await page.locator("[role=dialog]").waitFor({ state: "detached" })
    }
    await putTheirPhoto()
    await expect.poll(shown).toContain("theirs")
    expect(await shown()).toBe("a / theirs…")
  },
)

test("another device's new photo stays where the user was asked whether to delete the former one", async () => {
  await withPhoto()
  await choose("Delete")
  // Their photo arrives while the dialog is open. The user agreed to delete the former one, so the
  // deletion must fail and not hit the new one.
  await putTheirPhoto()
  await page.getByRole("button", { name: "Delete Image" }).click()
  await page.getByText("The image could not be deleted.").waitFor()
  await page.locator("[role=dialog]").waitFor({ state: "detached" })
  await becomes("a / theirs…")
})

test("an item with a file is found, and isn't empty", async () => {
  await outline.set("|")
  await pick("small.png", pdf)
  await becomes("{+ / a&amp;b c.pdf+}")
  // Backspace at the start of the file's item and in the nameless picture's item must remove
  // neither, as it might with an empty item.
  await outline.press("Home Backspace ArrowUp Backspace")
  expect(await shown()).toBe("{+ / a&amp;b c.pdf+}")
  // The picture is found by its empty name, and "has:file" finds the PDF alone.
  for (const [query, names] of Object.entries({ "has:image": [""], "has:file": [pdf] })) {
    await page.evaluate(`ioc("search").search("${query}")`)
    await expect.poll(() => page.locator(".project.metaMatches > .name > .content").allTextContents()).toEqual(names)
  }
})

/** Adds items from another device, one for each `s3File`. */
async function receive(files: unknown[]) {
  const records = files.map(s3File => ({ id: generateGuid(), nm: "theirs", metadata: { s3File } }))
  const project_trees = JSON.stringify(records)
  await outline.client.push([["bulk_create", { parentid: "None", starting_priority: 9, project_trees }]])
  await page.getByText("theirs").first().waitFor()
}

test("odd values from a collaborator show as a plain item or an ordinary file", async () => {
  await outline.set("a")
  await outline.served()
  const image = { isFile: true, objectFolder: "abc", fileType: "image/png" }
  // None of these has a usable `objectFolder`, or the file is marked as deleted, so nothing is
  // shown beside the name.
  const plain = [
    "text",
    7,
    null,
    {},
    { isFile: true },
    { isFile: true, objectFolder: {} },
    { ...image, isDeleted: true },
  ]
  // These have a file, but a type, name or size of the wrong kind or out of range, so they are
  // offered as downloads and not drawn.
  const ordinary = [
    { ...image, fileType: {}, fileName: {} },
    { ...image, imageOriginalWidth: "9", imageOriginalHeight: -1 },
    { ...image, imageOriginalWidth: 1, imageOriginalHeight: 1e7 },
  ]
  await receive([...plain, ...ordinary])
  expect(await page.getByText("theirs").count()).toBe(plain.length + ordinary.length)
  // As many previews as ordinary files, which also shows that the plain ones have none.
  expect(await page.locator(".file-preview").allInnerTexts()).toEqual(ordinary.map(() => "Download"))
})

test("only a frame without rights draws an uploaded SVG, also one that passes for a photo", async () => {
  await outline.set("|")
  await pick("plan.svg")
  // An empty sandbox attribute grants nothing, so scripts inside the drawing don't run.
  const drawing = page.locator(".page .image-viewer iframe[sandbox=''].done")
  await drawing.waitFor()
  await outline.served()
  const [item] = (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  // The same stored file under another type, as a collaborator could claim. It must not end up in
  // an img element.
  await receive([{ ...item.metadata.s3File, fileType: "image/png" }])
  await expect.poll(() => drawing.count()).toBe(2)
  expect(await page.locator(".page img").count()).toBe(0)
})

test("on a phone, a tap on a picture brings the caret into its name", async () => {
  const phone = await openPhone("a", "iphone")
  // The record is written by hand and no such file is stored: the tap needs only the picture's
  // box.
  const s3File = { isFile: true, objectFolder: "abc", fileType: "image/png" }
  const size = { imageOriginalWidth: 300, imageOriginalHeight: 200 }
  const project_trees = JSON.stringify([{ id: generateGuid(), nm: "", metadata: { s3File: { ...s3File, ...size } } }])
  await phone.outline.client.push([["bulk_create", { parentid: "None", starting_priority: 9, project_trees }]])
  await phone.page.locator(".image-viewer").tap()
  await phone.outline.press("'caption'")
  // The caret must be in the picture's item, which has no name until the caption is typed.
  await expect.poll(() => phone.outline.show()).toBe("a / caption|")
  await phone.outline.close()
})

test("on an iPhone, Enter goes on below a photo that was just taken", async () => {
  const phone = await openPhone("a|", "iphone")
  const chooser = phone.page.waitForEvent("filechooser")
  await phone.tap("Take Photo")
  await (await chooser).setFiles(pathOf("small.png"))
  await phone.page.locator(".page .image-viewer").waitFor()
  await phone.outline.press("Enter 'below'")
  // The photo's item has no name, so it shows as nothing before the slash, with the new item below
  // it.
  await expect.poll(() => phone.outline.show()).toBe("a{ / below|}")
  await phone.outline.close()
})

test("far pictures have their box but aren't fetched, until the page is printed", async () => {
  await withPhoto()
  await outline.served()
  const { rootProjectChildren } = (await outline.client.data()).projectTreeData.mainProjectTreeInfo
  // Twelve more items with the same file make thirteen pictures in all.
  await receive(Array(12).fill(rootProjectChildren[1].metadata.s3File))
  await expect.poll(() => page.locator(".page img").count()).toBeGreaterThan(1)
  // Index 12 is the last picture. Its box has the full size before anything is fetched, so the
  // rows don't jump on scrolling.
  expect(await pictureBox(12).boundingBox()).toMatchObject({ width: 600, height: 450 })
  expect(await page.locator(".page img").count()).toBeLessThan(6)

  // Replaces the print dialog with a count of the pictures that have loaded by the time it would
  // open.
  await page.evaluate(
    `void (print = () => (window.printed = [...document.images].filter(img => img.naturalWidth).length))`,
  )
  await outline.press("Control+p")
  // Thirteen means that the far pictures were fetched too, and before printing began.
  await expect.poll(() => page.evaluate("window.printed")).toBe(13)
})
