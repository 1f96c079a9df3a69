/*
 * Runs the host with a real headless Chromium and checks what the page, the host and foreign pages
 * can do to each other. Before each test a fresh folder gets our page, and a small HTTP service
 * starts. The page posts what it sees to `/told`, the service collects it in `told`, and the tests
 * wait for entries there. `start` launches the host, and `startDriven` also connects Playwright to
 * the window. Afterwards the browser ends before its folder is deleted.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { chromium } from "playwright"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { findChromium } from "../../scripts/find-chromium.mjs"
import { contentPolicy } from "../org/util/content-policy"
import { chromiumShell } from "./chromium"
import { type HostOptions, startHost } from "./main"
import type { PushEvents } from "./push-host"

// With `spy` the real policy stays in force until a test replaces its result.
vi.mock("../org/util/content-policy", { spy: true })
vi.spyOn(console, "error").mockImplementation(() => {})

/**
 * Uses `hostMessenger` straight away, so the bridge must be there before the page's own scripts.
 * `onload` waits for the inner frame, so `inFrame` is set when it is told. The version handler is
 * registered before the host hears of the start.
 */
const ourPage = `<!doctype html><title>Plorin</title><iframe srcdoc="<script>
  parent.inFrame = 'hostMessenger' in window
</script>"></iframe><script>
const tell = (...data) => fetch("/told", { method: "POST", body: JSON.stringify(data) }).then(() => true)
apphooks = {
  finishAllBusiness: () => tell("finishAllBusiness"),
  haveUnsavedChanges: () => false,
  navigateToInternalLink: link => tell("link", link),
}
hostMessenger.on("app-version", (event, version) => tell("version", version))
onload = () => {
  tell("bounds", screenX, screenY, outerWidth, outerHeight)
  tell("bridge", Object.keys(hostMessenger), inFrame, Object.keys(window).filter(name => /binding/i.test(name)))
  hostMessenger.send("app-started")
}
</script>`

/** Tells whoever it can reach what it finds of the host, and offers to take its links. */
const foreignPage = `<script>
const found = Object.getOwnPropertyNames(window).filter(name => /^host|plorin/i.test(name))
apphooks = { navigateToInternalLink: link => (window.stolen = link) }
;(opener ?? parent).postMessage(found, "*")
</script>`

let folder: string
let service: Server
/** The service, which at its own address is another origin. */
let address: string
/**
 * One entry for each posted body: a name, then its values.
 */
let told: unknown[][]
let end: (() => Promise<void>) | undefined

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "plorin-chromium-"))
  mkdirSync(join(folder, "data"))
  writeFileSync(join(folder, "index.html"), ourPage)
  told = []
  service = createServer((request, response) => {
    // The redirect leads to the same service under another host name, which makes it another
    // origin.
    if (request.url === "/away") response.writeHead(302, { location: address.replace("localhost", "127.0.0.1") })
    else if (request.url === "/upload") {
      // A sandbox without `allow-same-origin` gives the document an opaque origin, although its
      // address is on our page's origin. Its scripts still run.
      response.writeHead(200, { "content-type": "text/html", "content-security-policy": "sandbox allow-scripts" })
    } else response.writeHead(200, { "content-type": "text/html" })
    request.on("data", body => told.push(JSON.parse(String(body))))
    request.on("end", () => response.end(foreignPage))
  })
  // Port 0 lets the system pick a free port, so the address is known only once the service
  // listens.
  await new Promise<void>(resolve => service.listen(0, "127.0.0.1", resolve))
  address = `http://localhost:${(service.address() as AddressInfo).port}`
})

afterEach(async () => {
  await end?.()
  service.close()
  // The retries allow for files that are still held for a moment after the browser has ended.
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
})

async function start(flags: string[], args: string[] = [], options: Partial<HostOptions> = {}) {
  const exit = vi.fn()
  const shell = chromiumShell({
    program: findChromium() ?? "",
    flags: ["--headless=new", ...flags],
    dataFolder: join(folder, "data"),
    args,
    version: "1.2.3",
    exit,
  })
  const ended = () => vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0))
  // Set before the host starts, so that `afterEach` can end the browser even when the start fails.
  end = () => {
    shell.quit()
    return ended()
  }
  const host = await startHost(shell, { folder, service: address, publicAddress: address, ports: [0], ...options })
  // By then the page has received a message from the host and has reached the service.
  await expect.poll(() => told).toContainEqual(["version", "1.2.3"])
  return { shell, host: host!, ended }
}

const portFile = () => join(folder, "data", "profile", "DevToolsActivePort")

/** Starts the host with a window that the test can drive. */
async function startDriven(options?: Partial<HostOptions>) {
  const started = await start(["--remote-debugging-port=0", "--screen-info={1920x1080}"], [], options)
  // The browser writes the port that it chose on the first line of this file.
  const [port] = readFileSync(portFile(), "utf8").split("\n")
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  return { ...started, page: browser.contexts()[0]!.pages()[0]! }
}

const settingsFile = () => join(folder, "data", "settings.json")
const storedBounds = () => JSON.parse(readFileSync(settingsFile(), "utf8")).winBounds

test("a real window: its place on a second display, the bridge, a link, and its end", async () => {
  writeFileSync(settingsFile(), JSON.stringify({ winBounds: { x: 1900, y: 900, width: 800, height: 600 } }))
  // Quotes, a backslash, brackets and a closing script tag would break a link that was pasted into
  // script text. It must arrive unchanged but for its scheme.
  const link = `plorin://plorin.test/#/"a'b\\c(d)</script>`
  const { host, ended } = await start(["--screen-info={1920x1080}{1920,0 1280x1024}"], [link])
  // Version, bounds, bridge and link, each told once.
  await vi.waitFor(() => expect(told.length).toBe(4))
  // The second display spans x from 1920 and y from 0 to 1024. So x rises from 1900 to 1920, and y
  // falls from 900 to 1024 - 600 = 424.
  expect(told).toContainEqual(["bounds", 1920, 424, 800, 600])
  // `receive` is not enumerable and so not among the keys. The frame has no messenger, and the
  // binding is gone from the global scope.
  expect(told).toContainEqual(["bridge", ["send", "on"], false, []])
  expect(told).toContainEqual(["link", link.replace("plorin:", "https:")])
  expect(existsSync(portFile())).toBe(false)

  await host.stop()
  expect(told.at(-1)).toEqual(["finishAllBusiness"])
  await ended()
  expect(storedBounds()).toEqual({ x: 1920, y: 424, width: 800, height: 600 })
})

test("a window that is moved, then maximised and closed keeps the place that it was moved to", async () => {
  const { page, ended } = await startDriven()
  const tools = await page.context().newCDPSession(page)
  const { windowId } = await tools.send("Browser.getWindowForTarget")
  await tools.send("Browser.setWindowBounds", { windowId, bounds: { left: 300, top: 150 } })
  await tools.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "maximized" } })
  // Waits until the maximised window fills the 1920 pixels of the screen, so that the close comes
  // after the change.
  await page.waitForFunction(() => outerWidth === 1920)
  await page.close()
  await ended()
  // The size is the one that the window opened with, since only its left and top were set. The
  // maximised size must not be stored.
  expect(storedBounds()).toEqual({ x: 300, y: 150, width: 740, height: 800 })
})

test("frames and opened windows find nothing of the host", async () => {
  // As if the content policy named these frames.
  vi.mocked(contentPolicy).mockResolvedValue("frame-src *")
  onTestFinished(() => void vi.mocked(contentPolicy).mockReset())
  const { page } = await startDriven()
  // The function runs in the page and sees nothing of this scope, so the address travels as an
  // argument.
  const found = await page.evaluate(async foreign => {
    const answer = () =>
      new Promise(resolve => addEventListener("message", ({ data }) => resolve(data), { once: true }))
    // First, since the browser lets a page open windows only in the seconds after its user did something.
    open(foreign)
    const found = [await answer()]
    // Two foreign origins, and a document from our own address whose origin is opaque.
    for (const src of [foreign, foreign.replace("localhost", "127.0.0.1"), "/upload"]) {
      document.body.append(Object.assign(document.createElement("iframe"), { src }))
      found.push(await answer())
    }
    return found
  }, address)
  expect(found).toEqual([[], [], [], []])
})

test("the window stays on our page: no link, redirect or way back leads off it", async () => {
  const { page } = await startDriven()
  // A new document would lose this mark, so finding it later proves that the page was never
  // replaced.
  await page.evaluate("window.same = true")
  for (const away of [address, "/away"]) {
    // The wait begins before the navigation, or the failed request could be missed.
    await Promise.all([page.waitForEvent("requestfailed"), page.evaluate(to => location.assign(to), away)])
  }
  // A history of one entry means that the window's first, empty page can't be gone back to.
  expect(await page.evaluate("[window.same, history.length]")).toEqual([true, 1])
})

test("a file of a user that comes into the window is told nothing, and the link waits for our page", async () => {
  const { page, host } = await startDriven()
  const ours = page.url()
  // The address has our origin, so the request is let through; the document's own origin is what
  // keeps the host from speaking to it.
  await page.goto(new URL("/upload", ours).href)
  host.secondLaunch(["plorin://a"])
  // The 200 ms give a wrongly delivered link time to arrive before `stolen` is read.
  expect(await page.evaluate("new Promise(done => setTimeout(() => done([found, window.stolen]), 200))")).toEqual([
    [],
    undefined,
  ])
  await page.goto(ours)
  await expect.poll(() => told).toContainEqual(["link", "https://a"])
})

test("the user answers a question, not a script of the page", async () => {
  const { page, shell } = await startDriven()
  // The question runs in an isolated world, which doesn't see this replacement.
  await page.evaluate("window.confirm = () => true")
  const shown: string[] = []
  // `push` gives the new length: 1 for the first question, which is dismissed, and 2 for the
  // second, which is accepted.
  page.on("dialog", dialog => void (shown.push(dialog.message()) > 1 ? dialog.accept() : dialog.dismiss()))
  expect([await shell.ask("Open?", "chat:1", "Open"), await shell.ask("Open?", "chat:2", "Open")]).toEqual([
    false,
    true,
  ])
  expect(shown).toEqual(["Open?\n\nchat:1", "Open?\n\nchat:2"])
})

test("a text is saved as a file, as it stands", async () => {
  // Without a screen nobody can choose a place, so the browser is given one.
  const preferences = join(folder, "data", "profile", "Default")
  mkdirSync(preferences, { recursive: true })
  // Must be written before the start. The host keeps preferences that it finds, so its default of
  // asking for a place isn't set.
  writeFileSync(join(preferences, "Preferences"), JSON.stringify({ download: { default_directory: folder } }))
  const { shell } = await start([])
  for (const name of ["a.txt", "b.opml"]) {
    await shell.saveAs(name, "ä\n€")
    // Compares bytes: two for ä, one for the line break, three for €, with no byte order mark or
    // changed line ending.
    expect(readFileSync(join(folder, name))).toEqual(Buffer.from("ä\n€"))
  }
})

test("a text that doesn't reach a file isn't taken for saved", async () => {
  const { shell } = await start([])
  await expect(shell.saveAs("a.txt", "text")).rejects.toThrow("Saving was cancelled")
})

test("the browser keeps what the page has stored, also when it is short of disk", async () => {
  const { page } = await startDriven()
  expect(await page.evaluate("navigator.storage.persist()")).toBe(true)
})

test("a push message with a body shows as a notification, a silent one doesn't, also after a reload", async () => {
  const connect = vi.fn(async (_senderId: string, _events: PushEvents) => "token")
  const { page } = await startDriven({ pushSenderId: "42", pushReceiver: { start: connect } })
  const started = page.waitForEvent("console", line => line.text() === "service successfully started")
  await Promise.all([started, page.reload()])
  // The page has loaded twice, but the receiver must be started once.
  expect(connect.mock.calls.map(([senderId]) => senderId)).toEqual(["42"])
  expect(await page.evaluate("Notification.permission")).toBe("granted")

  // Comes after the reload, which would have discarded the replacement.
  await page.evaluate(
    "Notification = class { constructor(title, { body }) { (window.shown ??= []).push(title, body) } }",
  )
  const { notification } = connect.mock.lastCall![1]
  // Sent first: if it were shown, its title would stand before Ann's in the list.
  notification({ notification: { title: "Silent", body: "" }, data: { a: 1 } })
  notification({ notification: { title: "Ann", body: "Milk?" } })
  await expect.poll(() => page.evaluate("window.shown")).toEqual(["Ann", "Milk?"])
})
