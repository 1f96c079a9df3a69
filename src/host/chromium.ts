import { type ChildProcess, spawn } from "node:child_process"
import { existsSync, mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { Readable, Writable } from "node:stream"
import { RELAUNCH } from "../../scripts/instance.mjs"
import { installBridge } from "./bridge"
import { callByPath } from "./call-by-path"
import { OPEN_EXTERNAL } from "./channels"
import { DevTools } from "./devtools"
import type { Rect, Shell, ShellWindow, WindowOptions } from "./shell"

const BINDING = "plorinHostBinding"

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
 * The window as an app window of an installed Chromium, driven over its DevTools protocol. Menus, developer tools and
 * updates are the browser's own; it has no window that stays on top.
 */
export function chromiumShell(options: ChromiumOptions): Shell {
  let browser: { child: ChildProcess; tools: DevTools; target: string; session: string } | undefined
  let exitCode = 0

  const running = () => {
    if (!browser) throw new Error("The browser isn't running")
    return browser
  }
  const inPage = (method: string, params?: object) => running().tools.send(method, params, running().session)
  /** Runs a function in the page. It may use nothing from outside; its arguments travel as data. */
  const run = async (work: (...data: any[]) => unknown, ...data: unknown[]): Promise<any> => {
    const { result: scope } = await inPage("Runtime.evaluate", { expression: "globalThis" })
    const { result, exceptionDetails } = await inPage("Runtime.callFunctionOn", {
      objectId: scope.objectId,
      functionDeclaration: work.toString(),
      arguments: data.map(value => ({ value })),
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }
  const call = async (path: string, ...data: unknown[]) => {
    await run(pageLoaded)
    return run(callByPath, path, data)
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
      browser = await launch(options)
    },
    async workAreaNear(x, y) {
      const { screenInfos } = await inPage("Emulation.getScreenInfos")
      const areas = (screenInfos as Record<"availLeft" | "availTop" | "availWidth" | "availHeight", number>[]).map(
        screen => ({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight }),
      )
      const distance = (area: Rect) =>
        Math.hypot(x - clamp(x, area.x, area.x + area.width), y - clamp(y, area.y, area.y + area.height))
      return areas.reduce((best, area) => (distance(area) < distance(best) ? area : best))
    },
    async open({ bounds }: WindowOptions): Promise<ShellWindow> {
      const { child, tools, target } = running()
      const { windowId, bounds: placed } = await inPage("Browser.getWindowForTarget")
      const { x, y, width, height } = bounds
      await inPage("Browser.setWindowBounds", { windowId, bounds: { left: x, top: y, width, height } })
      let last: Rect = { x: x ?? placed.left, y: y ?? placed.top, width, height }
      let state = "normal"
      let script: string | undefined
      let onMessage: Parameters<ShellWindow["onMessage"]>[0] = () => {}

      const noteBounds = async (event: unknown, rect: Rect) => {
        if (event === "resize") state = (await inPage("Browser.getWindowForTarget")).bounds.windowState
        // A maximised window reports the whole display.
        if (state === "normal") last = rect
      }
      tools.onEvent((method, params) => {
        if (method === "Runtime.bindingCalled" && params.name === BINDING) {
          const [channel, ...data] = JSON.parse(params.payload)
          if (channel === "window-bounds") noteBounds(data[0], data[1]).catch(() => {})
          else onMessage(channel, data)
        }
        // Without a screen the browser would live on after its last window.
        if (method === "Target.targetDestroyed" && params.targetId === target) quit()
      })
      await inPage("Runtime.addBinding", { name: BINDING })

      return {
        async load(url) {
          if (script) await inPage("Page.removeScriptToEvaluateOnNewDocument", { identifier: script })
          const values = [BINDING, new URL(url).origin, OPEN_EXTERNAL].map(value => JSON.stringify(value))
          const source = `(${installBridge})(${values})`
          script = (await inPage("Page.addScriptToEvaluateOnNewDocument", { source })).identifier
          const { errorText } = await inPage("Page.navigate", { url })
          if (errorText) throw new Error(`The page can't be loaded: ${errorText}`)
        },
        reload: () => void inPage("Page.reload").catch(() => {}),
        async focus() {
          const { bounds } = await inPage("Browser.getWindowForTarget")
          if (bounds.windowState === "minimized") {
            await inPage("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } })
          }
          await inPage("Page.bringToFront")
        },
        alwaysOnTop() {},
        openDevTools() {},
        toggleDevTools() {},
        post: (channel, ...data) => void call("hostMessenger.receive", channel, ...data).catch(() => {}),
        call,
        onMessage(listener) {
          onMessage = listener
        },
        onClosed(listener) {
          child.once("exit", () => {
            browser = undefined
            listener(last)
          })
        },
      }
    },
    setMenu() {},
    // The browser's own download, which asks for the place.
    saveAs: (name, text) => run(download, name, text),
    openExternal(url) {
      const [program = "", ...args] =
        process.platform === "win32"
          ? ["rundll32", "url.dll,FileProtocolHandler"]
          : [process.platform === "darwin" ? "open" : "xdg-open"]
      spawn(program, [...args, url], { stdio: "ignore", detached: true })
        .on("error", () => {})
        .unref()
    },
    tell: text => call("alert", text),
    ask: question => call("confirm", question),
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

async function pageLoaded() {
  if (document.readyState !== "complete") await new Promise(done => addEventListener("load", done, { once: true }))
}

function download(name: string, text: string) {
  const link = document.createElement("a")
  link.href = URL.createObjectURL(new Blob([text], { type: "text/plain" }))
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** Starts the browser with a profile of its own and finds its one window. */
async function launch({ program, flags, dataFolder }: ChromiumOptions) {
  const profile = join(dataFolder, "profile")
  firstPreferences(profile)
  // A browser whose host was killed ends too, but holds the profile until then: the new one gives up at once.
  for (let tries = 50; ; tries--) {
    const child = spawn(
      program,
      [
        // Only an address of this kind opens without the browser's bars.
        "--app=data:text/html,<title>Plorin</title>",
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
      await tools.send("Page.enable", {}, session)
      await tools.send("Runtime.enable", {}, session)
      return { child, tools, target, session }
    } catch (error) {
      if (!tries || child.pid === undefined) {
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

function firstPreferences(profile: string) {
  const file = join(profile, "Default", "Preferences")
  if (existsSync(file)) return
  mkdirSync(join(profile, "Default"), { recursive: true })
  writeFileSync(file, JSON.stringify({ download: { prompt_for_download: true }, credentials_enable_service: false }))
}
