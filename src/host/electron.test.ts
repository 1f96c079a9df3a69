import { EventEmitter } from "node:events"
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { openWindow } from "./electron-window"
import type { Shell } from "./shell"

/**
 * Hoisted because vi.mock moves above the imports, and its factory needs this object by then. The
 * permission test puts its own BrowserWindow into it before a window is made.
 */
const electron = vi.hoisted(() => {
  const nothing = () => {}
  return {
    app: { on: nothing, getVersion: nothing, getPath: nothing, relaunch: nothing, exit: nothing },
    autoUpdater: { on: nothing },
    contextBridge: { exposeInMainWorld: nothing },
    ipcRenderer: { on: nothing },
    BrowserWindow: Object,
  }
})
vi.mock("electron", () => electron)

test.each([
  { events: "Alt↓ Alt↑", opensMenu: true },
  { events: "Alt↓ Alt↓ Alt↑", opensMenu: true },
  { events: "Alt↓ Right↓ Alt↑", opensMenu: false },
  { events: "Alt↓ click Alt↓ Alt↑", opensMenu: false },
  { events: "Alt↓ click Alt↑ Alt↓ Alt↑", opensMenu: true },
  { events: "Shift↓ Alt↓ Alt↑", opensMenu: false },
])("$events opens the menu bar: $opensMenu", async ({ events, opensMenu }) => {
  // Receives the listeners that the preload script adds globally, so that the test can dispatch to
  // them.
  const page = new EventTarget()
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page))
  onTestFinished(() => void vi.unstubAllGlobals())
  // Each row needs a freshly run script: a cached one would add no listeners to this row's target.
  vi.resetModules()
  await import("./preload")

  const held = new Set<string>()
  const codes: Record<string, number> = { Alt: 18, Shift: 16, Right: 39 }
  // The held keys change before the event is made, so the keyup of Alt carries altKey false.
  // dispatchEvent returns false once a listener has cancelled the event; only the last result is
  // compared.
  const isLeftToElectron = events.split(" ").map(name => {
    const key = name.slice(0, -1)
    if (name.endsWith("↓")) held.add(key)
    if (name.endsWith("↑")) held.delete(key)
    const type = name === "click" ? "pointerdown" : name.endsWith("↓") ? "keydown" : "keyup"
    const modifiers = { altKey: held.has("Alt"), shiftKey: held.has("Shift") }
    const event = new Event(type, { cancelable: true })
    return page.dispatchEvent(Object.assign(event, modifiers, type !== "pointerdown" && { keyCode: codes[key] }))
  })
  expect(isLeftToElectron.at(-1)).toBe(opensMenu)
})

test("an embedded page may fill the screen, and nothing else", async () => {
  let allows = (_asker: unknown, _permission: string, _answer: (yes: boolean) => void, _details: object) => {}
  const webContents = Object.assign(new EventEmitter(), {
    session: {
      setPermissionRequestHandler: (handler: typeof allows) => void (allows = handler),
      setPermissionCheckHandler() {},
    },
    setWindowOpenHandler() {},
    ipc: new EventEmitter(),
  })
  electron.BrowserWindow = class extends EventEmitter {
    webContents = webContents
    getNormalBounds() {}
    async loadURL() {}
  } as any
  const { page } = openWindow({} as any)
  // Loading sets the origin that counts as the app's own. Before that, neither address below would
  // match.
  await page.load("http://localhost:7420/")

  const allowed = ["http://localhost:7420/", "https://video.test/embed/1"].map(requestingUrl =>
    ["fullscreen", "notifications", "media", "openExternal"].filter(permission => {
      const answer = vi.fn()
      allows(webContents, permission, answer, { requestingUrl })
      return answer.mock.lastCall?.[0]
    }),
  )
  expect(allowed).toEqual([["fullscreen", "notifications", "media"], ["fullscreen"]])
})

test("an AppImage is started again itself, not by a helper among its files", async () => {
  const folder = mkdtempSync(join(tmpdir(), "plorin-appimage-"))
  const program = join(folder, "Plorin.AppImage")
  writeFileSync(program, `#!/bin/sh\necho again > "${folder}/log"\n`)
  chmodSync(program, 0o755)
  const { send } = process
  onTestFinished(() => {
    process.send = send
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true, force: true })
  })
  vi.stubEnv("APPIMAGE", program)
  vi.resetModules()
  const { setLauncher } = await import("./launcher")
  // Importing the host runs it at once, so the launcher that catches its shell must be set first,
  // in the same fresh set of modules.
  const shell = new Promise<Shell>(resolve => setLauncher(async given => resolve(given)))
  await import("./electron")
  // With a send function, relaunch would just exit with a code and start nothing.
  process.send = undefined
  ;(await shell).relaunch()
  // The script runs detached, so its log may not exist yet; poll also tries again when reading
  // throws.
  await expect.poll(() => readFileSync(join(folder, "log"), "utf8")).toBe("again\n")
})
