import { type ChildProcess, spawn } from "node:child_process"
import { join } from "node:path"
import type { Readable, Writable } from "node:stream"
import { isDeepStrictEqual } from "node:util"
import { RELAUNCH } from "../../scripts/instance.mjs"
import { ChromiumPage } from "./chromium-page"
import { FIRST_PAGE, lastBounds, prepareProfile } from "./chromium-profile"
import { DevTools } from "./devtools"
import type { Rect, Shell, ShellWindow, WindowOptions } from "./shell"

export interface ChromiumOptions {
  program: string
  /** Further flags, such as "--headless=new". */
  flags: string[]
  dataFolder: string
  args: string[]
  version: string
  exit(code: number): void
}

/**
 * The window as an app window of an installed Chromium, driven over its DevTools protocol. Menus, spellchecking and
 * updates are the browser's own. It can't stay on top, claim a scheme, or wait for the page before it closes.
 */
export function chromiumShell(options: ChromiumOptions): Shell {
  const profile = join(options.dataFolder, "profile")
  let browser: { child: ChildProcess; tools: DevTools; page: ChromiumPage } | undefined
  let exitCode = 0

  const running = () => {
    if (!browser) throw new Error("The browser isn't running")
    return browser
  }
  const quit = () => {
    if (browser) browser.tools.send("Browser.close").catch(() => {})
    else options.exit(exitCode)
  }

  return {
    platform: process.platform,
    version: options.version,
    dataFolder: options.dataFolder,
    args: options.args,
    claimScheme() {},
    async ready() {
      browser = await launch(options, profile)
    },
    async workAreaNear(x, y) {
      const { screenInfos } = await running().page.send("Emulation.getScreenInfos")
      const areas = (screenInfos as Record<"availLeft" | "availTop" | "availWidth" | "availHeight", number>[]).map(
        screen => ({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight }),
      )
      const distance = (area: Rect) =>
        Math.hypot(x - clamp(x, area.x, area.x + area.width), y - clamp(y, area.y, area.y + area.height))
      return areas.reduce((best, area) => (distance(area) < distance(best) ? area : best))
    },
    async open({ bounds, pushSenderId }: WindowOptions): Promise<ShellWindow> {
      const { child, tools, page } = running()
      const { windowId, bounds: placed } = await page.send("Browser.getWindowForTarget")
      const { x = placed.left, y = placed.top, width, height } = bounds
      // The browser opens where it was closed. Placing a window that has no frame yet shifts it by its title bar.
      if (!isDeepStrictEqual(lastBounds(profile), { x, y, width, height })) {
        await page.send("Browser.setWindowBounds", { windowId, bounds: { left: x, top: y, width, height } })
      }
      tools.onEvent((method, params) => {
        // The browser would live on without a screen, or for the windows that the page has opened.
        if (method === "Target.targetDestroyed" && params.targetId === page.frame) quit()
      })
      const focus = async () => {
        const { bounds } = await page.send("Browser.getWindowForTarget")
        if (bounds.windowState === "minimized") {
          await page.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } })
        }
        await page.send("Page.bringToFront")
      }
      const openDevTools = () => void tools.send("Target.openDevTools", { targetId: page.frame }).catch(() => {})

      return {
        load: url => page.load(url, pushSenderId),
        reload: () => void page.send("Page.reload").catch(() => {}),
        focus: () => void focus().catch(() => {}),
        alwaysOnTop() {},
        openDevTools,
        toggleDevTools: openDevTools,
        post: (channel, ...data) => void page.call("hostMessenger.receive", channel, ...data).catch(() => {}),
        call: (path, ...data) => page.call(path, ...data),
        onMessage(listener) {
          page.onMessage = listener
        },
        onClosed(listener) {
          child.once("exit", () => {
            browser = undefined
            listener(lastBounds(profile) ?? { x, y, width, height })
          })
        },
      }
    },
    setMenu() {},
    async saveAs(name, text) {
      const { tools, page } = running()
      await tools.send("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true })
      const url = await page.runForUser(text => URL.createObjectURL(new Blob([text])), text)
      const saved = downloadOf(tools, url)
      await page.runForUser(download, url, name)
      // The browser shows no failure in an app window, and reports it just like a cancelled dialog.
      if (!(await saved)) throw new Error("Saving was cancelled, or the chosen place can't be written to.")
    },
    openExternal,
    tell: async text => running().page.runForUser(text => alert(text), text),
    ask: async (question, detail) => running().page.runForUser(text => confirm(text), `${question}\n\n${detail}`),
    onUpdate() {},
    async checkForUpdates() {},
    quitAndInstall() {},
    relaunch() {
      exitCode = RELAUNCH
      quit()
    },
    quit,
  }
}

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)

/**
 * Runs in the page, as text. A download, which asks for the place: `showSaveFilePicker` may answer "cancelled" without
 * having shown a dialog.
 */
function download(url: string, name: string) {
  Object.assign(document.createElement("a"), { href: url, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(url), 60_000)
}

/** Tells whether the download of an address ends in a file. */
function downloadOf(tools: DevTools, url: string): Promise<boolean> {
  return new Promise(resolve => {
    let guid: string | undefined
    const stop = tools.onEvent((method, params) => {
      if (method === "Browser.downloadWillBegin" && params.url === url) guid = params.guid
      if (method !== "Browser.downloadProgress" || params.guid !== guid || params.state === "inProgress") return
      stop()
      resolve(params.state === "completed")
    })
  })
}

function openExternal(url: string): Promise<void> {
  const [program = "", ...args] =
    process.platform === "win32"
      ? ["rundll32", "url.dll,FileProtocolHandler"]
      : [process.platform === "darwin" ? "open" : "xdg-open"]
  return new Promise((resolve, reject) => {
    spawn(program, [...args, url], { stdio: "ignore", detached: true })
      .on("error", reject)
      .on("exit", code => (code ? reject(new Error("No program takes such links.")) : resolve()))
      .unref()
    // It may live as long as the program that it has started, and then ends with that one's code.
    setTimeout(resolve, 3_000).unref()
  })
}

/** Starts the browser with a profile of its own and finds its one window. */
async function launch({ program, flags }: ChromiumOptions, profile: string) {
  prepareProfile(profile)
  // A browser whose host was killed ends too, but holds the profile until then: the new one gives up at once.
  const lastTry = Date.now() + 5_000
  for (;;) {
    const child = spawn(
      program,
      [
        `--app=${FIRST_PAGE}`,
        // Pipes, not a port: any program on this machine could drive the window through one.
        "--remote-debugging-pipe",
        `--user-data-dir=${profile}`,
        "--class=Plorin",
        "--no-first-run",
        "--no-default-browser-check",
        "--hide-crash-restore-bubble",
        "--disable-background-networking",
        "--disable-component-update",
        "--disable-sync",
        "--disable-features=Translate",
        // From an administrator's terminal on Windows it would else start itself anew, without the pipes.
        "--do-not-de-elevate",
        // Root can't have the sandbox. The second flag hides the warning about that.
        ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
        ...flags,
      ],
      { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] },
    )
    const failed = new Promise<never>((_, reject) => child.once("error", reject))
    const tools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
    try {
      const target = await Promise.race([findWindow(tools), failed])
      const { sessionId: session } = await tools.send("Target.attachToTarget", { targetId: target, flatten: true })
      const page = new ChromiumPage(tools, session, target)
      await page.send("Page.enable")
      await page.send("Runtime.enable")
      return { child, tools, page }
    } catch (error) {
      if (Date.now() > lastTry || child.pid === undefined) {
        throw new Error(`${program} can't open a window: ${error instanceof Error ? error.message : error}`)
      }
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  }
}

async function findWindow(tools: DevTools): Promise<string> {
  await tools.send("Target.setDiscoverTargets", { discover: true })
  for (;;) {
    const { targetInfos } = await tools.send("Target.getTargets")
    const page = targetInfos.find((target: { type: string }) => target.type === "page")
    if (page) return page.targetId
    await new Promise(resolve => setTimeout(resolve, 20))
  }
}
