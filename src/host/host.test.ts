/*
 * Runs the desktop host against a stub shell and checks what it asks of that shell, in order. A
 * typical test builds a stub with `stubShell`, starts the host on it, speaks as the page with
 * `say` or as the system with `openUrl` and `close`, then compares the lines in `log`. The stub
 * keeps the listeners that the host registers, so these calls reach the host only after `start`.
 * Settings files, page servers and claims are real, which is why data folders are fresh ones in
 * the temporary folder. A few tests call the helpers for bounds, links, menus and updates
 * directly.
 */
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test, vi } from "vitest"
import { menuTemplate } from "./app-menu"
import { setupAutoUpdater } from "./auto-updater"
import { linkIn } from "./deep-links"
import { type HostOptions, startHost } from "./main"
import type { PushEvents } from "./push-host"
import { SettingsFile } from "./settings-file"
import type { MenuEntry, Rect, Shell, UpdateEvents, WindowOptions } from "./shell"
import { constrainToScreen, restoreWindowBounds } from "./window-bounds"

// The host reports its start and its port on the error stream, which would clutter the test
// output.
vi.spyOn(console, "error").mockImplementation(() => {})

// Each host holds its claim until the process ends.
process.setMaxListeners(0)

const folders: string[] = []
/**
 * The folder is remembered as soon as it exists, so it is removed even when the test fails
 * halfway.
 */
const newFolder = () => {
  folders.push(mkdtempSync(join(tmpdir(), "plorin-host-")))
  return folders.at(-1)!
}
// Real timers come back here rather than at the end of a test, so a failed expectation can't leave
// fake ones to the next test. `splice(0)` empties the list while it hands the folders over, so
// none is removed twice.
afterEach(() => {
  vi.useRealTimers()
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true })
})

const display: Rect = { x: 0, y: 0, width: 1920, height: 1040 }

/** A shell that shows nothing and writes down, in order, what the host does with it. */
function stubShell(given: Partial<Shell> = {}, hasEdits?: boolean) {
  const log: string[] = []
  // Makes a recorder for one shell method. Strings are written as they are and other values as
  // JSON: `note("alwaysOnTop")(true)` adds "alwaysOnTop true", and `note("tell")("a b")` adds
  // "tell a b".
  const note =
    (name: string) =>
    (...data: unknown[]) =>
      void log.push([name, ...data.map(value => (typeof value === "string" ? value : JSON.stringify(value)))].join(" "))
  // These variables hold stand-by values until the host registers its own. The functions returned
  // below read them at the time of the call, so they must stay variables and not be copied into
  // the result.
  let onMessage = (_channel: string, _data: unknown[]) => {}
  let onClosed = (_last: Rect) => {}
  let takeUrl = (_url: string) => false
  let menu: MenuEntry[] = []
  let options: WindowOptions | undefined
  const shell: Shell = {
    platform: "linux",
    version: "1.2.3",
    dataFolder: newFolder(),
    args: [],
    // Keeps the host's link handler for `openUrl`. Its answer matters: true means that the host
    // took the link.
    claimScheme: (_scheme, onUrl) => void (takeUrl = onUrl),
    ready: async () => {},
    workAreaNear: async () => display,
    async open(opened) {
      // Kept so that `opened()` can show what the window was opened with; it stays undefined if
      // the host opens none.
      options = opened
      return {
        load: async () => {},
        reload: note("reload"),
        toggleDevTools: note("toggleDevTools"),
        focus: note("focus"),
        alwaysOnTop: note("alwaysOnTop"),
        openDevTools: note("openDevTools"),
        post: note("post"),
        // Answers by path, and undefined for a path not in the table. True for the link means that
        // the page followed it, so the host doesn't keep it pending. With `hasEdits` undefined or
        // false the host's saving ends after one question; with true it asks again until its two
        // seconds are over.
        async call(path, ...data) {
          note("call")(path, ...data)
          return { "apphooks.navigateToInternalLink": true, "apphooks.haveUnsavedChanges": hasEdits }[path]
        },
        onMessage: listener => void (onMessage = listener),
        onClosed: listener => void (onClosed = listener),
      }
    },
    setMenu: entries => void (menu = entries),
    saveAs: async (...data) => note("saveAs")(...data),
    openExternal: async url => note("openExternal")(url),
    tell: async text => note("tell")(text),
    // Plays a user who agrees to everything except an address that contains "unwanted".
    ask: async (question, detail) => {
      note("ask")(question, detail)
      return !detail.includes("unwanted")
    },
    onUpdate: () => {},
    checkForUpdates: async () => {},
    quitAndInstall: note("quitAndInstall"),
    relaunch: note("relaunch"),
    quit: note("quit"),
    ...given,
  }
  return {
    shell,
    log,
    // Port 0 lets the system pick a free port, so hosts still running from earlier tests don't get
    // in the way. A test that cares about ports passes its own in `more`.
    start: (more?: Partial<HostOptions>) =>
      startHost(shell, { folder: "", service: "http://localhost:1", publicAddress: "", ports: [0], ...more }),
    say: (channel: string, ...data: unknown[]) => onMessage(channel, data),
    close: (last: Rect) => onClosed(last),
    openUrl: (url: string) => takeUrl(url),
    // Clicks the first entry with this label in the submenus. An unknown label does nothing, so a
    // test notices it only through what fails to follow.
    choose: (label: string) =>
      menu
        .flatMap(entry => entry.submenu ?? [])
        .find(entry => entry.label === label)
        ?.click?.(),
    opened: () => options,
  }
}

// In the first row the right edge would be at 1800 + 800 = 2600, beyond 1920, so x becomes 1920 -
// 800 = 1120. In the last, x rises from 1900 to the area's left edge at 1920, and y falls to 24 +
// 1000 - 600 = 424.
test.each([
  { name: "moves it in from the right", stored: [1800, 100, 800, 600], area: display, fitted: [1120, 100, 800, 600] },
  { name: "shrinks a larger one", stored: [-100, -50, 4000, 3000], area: display, fitted: [0, 0, 1920, 1040] },
  {
    name: "keeps to a second display",
    stored: [1900, 900, 800, 600],
    area: { x: 1920, y: 24, width: 1280, height: 1000 },
    fitted: [1920, 424, 800, 600],
  },
])("a window's stored bounds: $name", ({ stored, area, fitted }) => {
  const [x = 0, y = 0, width = 0, height = 0] = stored
  // Compared as a list, so the result must also name its fields in the order x, y, width, height.
  expect(Object.values(constrainToScreen({ x, y, width, height }, area))).toEqual(fitted)
})

test("the display under the window's centre is asked for, and bad bounds give the first size", async () => {
  const settings = new SettingsFile(join(newFolder(), "settings.json"))
  const workAreaNear = vi.fn(async () => display)
  const logError = vi.fn()
  // The centre is at 5 + 100 / 2 = 55 and 0 + 51 / 2 = 25.5, so the odd height shows that a whole
  // number, 26, is passed on.
  settings.set("winBounds", { x: 5, y: 0, width: 100, height: 51 })
  await restoreWindowBounds({ workAreaNear }, settings, logError)
  expect(workAreaNear).toHaveBeenCalledWith(55, 26)
  expect(logError).not.toHaveBeenCalled()

  // The cast lets through a record without y, width and height, as a damaged settings file might
  // hold. It must be reported once and not reach the window.
  settings.set("winBounds", { x: 5 } as Rect)
  expect(await restoreWindowBounds({ workAreaNear }, settings, logError)).toEqual({ width: 740, height: 800 })
  expect(logError).toHaveBeenCalledOnce()
})

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>(resolve => server.listen(0, resolve))
  const { port } = server.address() as AddressInfo
  // The port can be used again only after the server has closed, so this has to be awaited before
  // the number is given out.
  await new Promise(resolve => server.close(resolve))
  return port
}

test("the window comes back where it was closed", async () => {
  const first = stubShell()
  await first.start()
  expect(first.opened()?.bounds).toEqual({ width: 740, height: 800 })
  first.close({ x: 10, y: 20, width: 900, height: 700 })
  expect(first.log).toContain("quit")

  const second = stubShell()
  // The first host keeps its claim on its data folder even after closing. A second one in the same
  // folder would count as another launch and quit, so only the settings move to a new folder.
  copyFileSync(join(first.shell.dataFolder, "settings.json"), join(second.shell.dataFolder, "settings.json"))
  await second.start()
  expect(second.opened()?.bounds).toEqual({ x: 10, y: 20, width: 900, height: 700 })
})

test("the page is served where its storage is, on the port that served it last", async () => {
  const { shell } = stubShell()
  const ports = [await freePort(), await freePort()]
  const settings = join(shell.dataFolder, "settings.json")
  // The stored port is the second in the list while the first is free too, so only the memory of
  // the last port can lead to this result.
  writeFileSync(settings, JSON.stringify({ port: ports[1] }))
  await startHost(shell, { folder: "", service: "http://localhost:1", publicAddress: "", ports })
  expect(JSON.parse(readFileSync(settings, "utf8")).port).toBe(ports[1])
})

test("a port that is taken once keeps its unsent edits: the window says so, and comes back to it", async () => {
  const ports = [await freePort(), await freePort()]
  const [usual, other] = ports
  let settings: object = { port: usual }
  // One run of the program: it starts with the settings left by the run before, in a folder of its
  // own because of the claim, and hands its settings on through the outer variable. The result is
  // what the user was told.
  const start = async (hasEdits: boolean) => {
    const { shell, log, ...host } = stubShell({}, hasEdits)
    const file = join(shell.dataFolder, "settings.json")
    writeFileSync(file, JSON.stringify(settings))
    await host.start({ ports })
    host.say("app-started")
    const read = () => JSON.parse(readFileSync(file, "utf8"))
    // The host notes in the background whether the page has unsent edits. Until `portsWithEdits`
    // is stored, reading it throws, which `waitFor` takes as a reason to try again.
    await vi.waitFor(() => expect(read().portsWithEdits.includes(read().port)).toBe(hasEdits), 5000)
    host.close(display)
    settings = read()
    return log.filter(line => line.startsWith("tell")).join()
  }
  const program = createServer().listen(usual, "127.0.0.1")
  // The usual port is taken, so the page moves to the other one and its edits there are noted as
  // well: both ports now hold some.
  expect(await start(true)).toContain(`no other program uses port ${usual}`)
  expect(settings).toMatchObject({ port: other, portsWithEdits: [usual, other] })
  await new Promise(resolve => program.close(resolve))
  // With the usual port free again the host returns to it, although the other one served last. The
  // page there reports nothing unsent, so that port leaves the list and only the other one is
  // still announced.
  expect(await start(false)).toContain(`no other program uses port ${other}`)
  expect(settings).toMatchObject({ port: usual, portsWithEdits: [other] })
})

test("the window also opens when nothing can be stored", async () => {
  const { shell, start, opened } = stubShell()
  // A folder under this name makes writing a file there fail, whatever rights the tests run with.
  mkdirSync(join(shell.dataFolder, "settings.json.new"))
  await start()
  expect(opened()).toBeDefined()
})

test("a second launch hands its link to the running window and opens none", async () => {
  const first = stubShell()
  await first.start()
  // Without this the link would only be kept as pending, and no call would show up in the log.
  first.say("app-started")
  const link = `plorin://plorin.test/#/a"b\\c(d)`
  // The shared data folder makes this a second launch, since the claim is named after it. The
  // quote, backslash and brackets in the link must arrive unchanged; only the scheme becomes
  // https.
  const second = stubShell({ dataFolder: first.shell.dataFolder, args: ["--flag", link] })
  expect(await second.start()).toBeUndefined()
  expect(second.log).toEqual(["quit"])
  expect(second.opened()).toBeUndefined()
  expect(first.log).toContain("focus")
  expect(first.log.at(-1)).toBe(`call apphooks.navigateToInternalLink https://plorin.test/#/a"b\\c(d)`)
})

// On Windows the first argument that is no flag counts as the link even without the scheme, hence
// "other" in the second row. On Linux the same argument is ignored.
test.each([
  { platform: "win32", args: ["--x", "plorin://a"], link: "https://a" },
  { platform: "win32", args: ["other", "more"], link: "other" },
  { platform: "linux", args: ["other"], link: undefined },
  { platform: "linux", args: ["plorin://a"], link: "https://a" },
] as const)("the link among $args on $platform", ({ platform, args, link }) => {
  expect(linkIn([...args], platform)).toBe(link)
})

test("of the links that come before the page has started it follows the last", async () => {
  const { openUrl, start, say, log } = stubShell({ platform: "darwin" })
  await start()
  expect(openUrl("plorin://a")).toBe(true)
  expect(openUrl("plorin://b")).toBe(true)
  expect(openUrl("https://c")).toBe(false)
  expect(log.filter(line => line.startsWith("call"))).toEqual([])
  say("app-started")
  // The second start, as after a reload, must not follow the link again: the host clears it before
  // it navigates.
  say("app-started")
  expect(log.filter(line => line.startsWith("call"))).toEqual(["call apphooks.navigateToInternalLink https://b"])
})

test("a link that comes while the page is loaded again waits for it", async () => {
  const { start, say, shell, openUrl } = stubShell({ platform: "darwin" })
  const followed: unknown[] = []
  let isLoading = false
  const open = shell.open
  shell.open = async options => ({
    ...(await open(options)),
    // Undefined is what a page gives that has no such function yet. Otherwise `push` returns the
    // new length, so the answer is true.
    call: async (_path, link) => (isLoading ? undefined : followed.push(link) > 0),
  })
  await start()
  say("app-started")
  isLoading = true
  openUrl("plorin://a")
  // Lets the host receive the undefined answer and put the link back as pending; a start reported
  // before that would find none.
  await new Promise(resolve => setTimeout(resolve))
  expect(followed).toEqual([])
  isLoading = false
  say("app-started")
  expect(followed).toEqual(["https://a"])
})

test("once started the page gets the lines logged before it, then the version", async () => {
  const { start, say, log } = stubShell()
  await start()
  say("app-started")
  // The line about the bounds was logged before the window existed. Its place ahead of the version
  // shows that the waiting lines are flushed first.
  expect(log).toEqual(["post log [autoupdate] No window bounds are stored yet", "post app-version 1.2.3"])
})

// The logs are compared whole, so an empty `does` means that the shell was not touched.
// "constructor" stands for names that every object inherits, which must not count as requests. In
// the row with "chat:1", parsing drops the blank and the tab and encodes the direction mark, and
// that one spelling is both shown and opened.
test.each([
  { says: ["asynchronous-message", { type: "reload" }], does: ["reload"] },
  { says: ["asynchronous-message", { type: "other" }], does: [] },
  { says: ["always-on-top--true"], does: ["alwaysOnTop true"] },
  { says: ["download-string-as-file", "text", "a.txt"], does: ["saveAs a.txt text"] },
  { says: ["constructor"], does: [] },
  { says: ["open-external", "https://a.test/"], does: ["openExternal https://a.test/"] },
  { says: ["open-external", "file:///etc/passwd"], does: [] },
  { says: ["open-external", "javascript:alert(1)"], does: [] },
  { says: ["open-external", "\\\\server\\share"], does: [] },
  {
    says: ["open-external", " ch\tat:1\u202e2"],
    does: ["ask Open this link? chat:1%E2%80%AE2", "openExternal chat:1%E2%80%AE2"],
  },
  { says: ["open-external", "chat:unwanted"], does: ["ask Open this link? chat:unwanted"] },
  { says: ["download-string-as-file", "text", "../a\\b.txt"], does: ["saveAs ..-a-b.txt text"] },
  {
    says: ["quit-and-install"],
    does: ["call apphooks.finishAllBusiness", "call apphooks.haveUnsavedChanges", "quitAndInstall"],
  },
])("the page says $says", async ({ says: [channel, ...data], does }) => {
  const { start, say, log } = stubShell()
  await start()
  say(String(channel), ...data)
  // Saving before an install takes several awaited calls, so the log is read a little later.
  await new Promise(resolve => setTimeout(resolve, 5))
  expect(log).toEqual(does)
})

test("a link of our own scheme is followed without the system", async () => {
  const { start, say, log } = stubShell()
  await start()
  say("app-started")
  say("open-external", "plorin://plorin.test/#/a")
  expect(log.at(-1)).toBe("call apphooks.navigateToInternalLink https://plorin.test/#/a")
})

test("once the window has closed only the request to install counts", async () => {
  const { start, say, close, log } = stubShell()
  await start()
  close(display)
  // Saving is skipped because the window is gone, so the install follows without any call to the
  // page.
  for (const channel of ["always-on-top--true", "download-string-as-file", "quit-and-install"]) say(channel)
  await vi.waitFor(() => expect(log).toEqual(["quit", "quitAndInstall"]))
})

test("push messages: one connection however often the page asks, and another try after a failure", async () => {
  const { start, say, log, opened } = stubShell()
  const connect = vi.fn(async (_senderId: string, _events: PushEvents) => "first")
  connect.mockRejectedValueOnce(new Error("no network"))
  await start({ pushSenderId: "42", pushReceiver: { start: connect } })
  expect(opened()?.pushSenderId).toBe("42")
  const ask = async (senderId: string) => {
    say("push-start", senderId)
    await new Promise(resolve => setTimeout(resolve))
  }
  // The first sender isn't the configured one and is ignored, the second request meets the
  // failure, and the third connects.
  for (const senderId of ["somebody else", "42", "42"]) await ask(senderId)
  // The last call is the one that succeeded, and its second argument holds the host's listeners.
  // The request after it is answered with the new token and without a third connection.
  connect.mock.lastCall?.[1].tokenUpdated("second")
  await ask("42")
  expect(connect).toHaveBeenCalledTimes(2)
  expect(log).toEqual([
    "post push-error Error: no network",
    "post push-started first",
    "post push-token-updated second",
    "post push-started second",
  ])
})

test.each([
  { lacks: "a receiver", given: { pushSenderId: "42" } },
  { lacks: "a sender", given: { pushReceiver: { start: async () => "token" } } },
])("push messages stay off without $lacks", async ({ given }) => {
  const { start, say, log, opened } = stubShell()
  await start(given)
  // Without a sender this sends undefined, which equals the missing setting and passes the host's
  // comparison; it is the missing receiver connection that keeps things quiet.
  say("push-start", given.pushSenderId)
  await new Promise(resolve => setTimeout(resolve))
  expect([opened()?.pushSenderId, log]).toEqual([undefined, []])
})

test.each([
  { name: "ten seconds after the start", developmentPage: undefined, checks: 1 },
  { name: "never for a development page", developmentPage: "http://localhost:5173/", checks: 0 },
])("updates are looked for $name", async ({ developmentPage, checks }) => {
  // Only these two are replaced, so that the rest of what starting a real server needs runs as
  // usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "setInterval"] })
  const checkForUpdates = vi.fn(async () => {})
  // Reports a finished download as soon as the updater registers, so the message also shows
  // whether the updater was set up at all.
  const { start, log } = stubShell({ checkForUpdates, onUpdate: events => events.downloaded("2.0") })
  await start({ developmentPage })
  vi.advanceTimersByTime(9_999)
  expect(checkForUpdates).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(checkForUpdates).toHaveBeenCalledTimes(checks)
  expect(log.filter(line => line === "post show-new-version-message")).toHaveLength(checks)
})

test("the user hears of a link that no program takes", async () => {
  const { start, say, log } = stubShell({ openExternal: () => Promise.reject(new Error("No program.")) })
  await start()
  say("open-external", "tel:1")
  await vi.waitFor(() => expect(log.at(-1)).toBe(`tell "tel:1" could not be opened. No program.`))
})

test("the user hears of a file that isn't saved", async () => {
  const { start, say, log } = stubShell({ saveAs: () => Promise.reject(new Error("The disk is full.")) })
  await start()
  say("download-string-as-file", "codes", "codes.txt")
  await vi.waitFor(() => expect(log.at(-1)).toBe(`tell "codes.txt" was not saved. The disk is full.`))
})

test("stopping waits for unsaved changes, but not for a page that hangs", async () => {
  const { start, shell, log } = stubShell()
  const open = shell.open
  // A page that never answers, not even to the first call of the saving.
  shell.open = async options => ({ ...(await open(options)), call: () => new Promise(() => {}) })
  const host = await start()
  // Fake timers begin after the start, so that only the limit of 2,000 ms is simulated: at 1,900
  // the host still waits, at 2,100 it has quit.
  vi.useFakeTimers()
  const stopped = host?.stop()
  await vi.advanceTimersByTimeAsync(1_900)
  expect(log).not.toContain("quit")
  await vi.advanceTimersByTimeAsync(200)
  await stopped
  expect(log).toContain("quit")
})

test("the spellcheck entry turns it off for the next start", async () => {
  const { start, choose, shell, log, opened } = stubShell()
  await start()
  expect(opened()?.spellcheck).toBe(true)
  choose("Turn spellcheck off")
  // The relaunch must come last, after the setting is stored and the page has saved.
  await vi.waitFor(() => expect(log.at(-1)).toBe("relaunch"))
  expect(log).toContain("call apphooks.finishAllBusiness")
  expect(JSON.parse(readFileSync(join(shell.dataFolder, "settings.json"), "utf8")).spellcheck).toBe(false)
})

test.each([
  { platform: "darwin", menus: ["Plorin", "Edit", "View", "window", "help"] },
  { platform: "linux", menus: ["Edit", "View", "window", "help"] },
] as const)("the menus on $platform", ({ platform, menus }) => {
  const nothing = () => {}
  const actions = { toggleSpellcheck: nothing, reload: nothing, openHelpCentre: nothing }
  const menu = menuTemplate({ platform, spellcheck: false, ...actions })
  // Entries without a label are known by their role, which is why "window" and "help" are in lower
  // case.
  expect(menu.map(entry => entry.label ?? entry.role)).toEqual(menus)
  expect(menu.find(entry => entry.label === "Edit")?.submenu?.some(entry => entry.label === "Speech")).toBe(
    platform === "darwin",
  )
})

test("the updater checks every half hour and keeps quiet about a missing network", async () => {
  vi.useFakeTimers()
  const lines: string[] = []
  let events: UpdateEvents | undefined
  const checkForUpdates = vi.fn(async () => {})
  checkForUpdates.mockRejectedValueOnce(new Error("net::ERR_CONNECTION_RESET"))
  const timer = setupAutoUpdater(
    { checkForUpdates, onUpdate: given => void (events = given) },
    { log: line => void lines.push(line), logError: error => void lines.push(`reported ${error}`) },
    () => void lines.push("announced"),
  )
  // The first check runs at once and the second after 1,800,000 ms, exactly at the end of this
  // step.
  await vi.advanceTimersByTimeAsync(1_800_000)
  clearInterval(timer)
  expect(checkForUpdates).toHaveBeenCalledTimes(2)
  events?.progress(41.5)
  // A lost connection reported as an event leaves no line, whereas the rejected check above went
  // to `logError`. The bad signature is logged, and 41.5 is rounded to 42%.
  events?.failed(new Error("net::ERR_CONNECTION_RESET"))
  events?.failed(new Error("bad signature"))
  events?.downloaded("2.0")
  expect(lines).toEqual([
    "Checking for update...",
    "reported Error: net::ERR_CONNECTION_RESET",
    "Checking for update...",
    "Downloading update: 42%",
    "Update error: Error: bad signature",
    "Version 2.0 downloaded, showing message",
    "announced",
  ])
})
