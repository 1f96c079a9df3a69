import { spawn } from "node:child_process"
import { existsSync, mkdirSync } from "node:fs"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import {
  app,
  BrowserWindow,
  dialog,
  Menu,
  type MenuItemConstructorOptions,
  type MessageBoxOptions,
  screen,
  shell as system,
  autoUpdater as systemUpdater,
} from "electron"
import { RELAUNCH } from "../../scripts/instance.mjs"
import { isDeepLink } from "./deep-links"
import { openWindow } from "./electron-window"
import { runHost } from "./launcher"
import type { MenuEntry, Shell } from "./shell"

if (process.env.PLORIN_DATA) {
  const folder = join(process.env.PLORIN_DATA, "window")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  app.setPath("userData", folder)
}

// macOS hands over the link that started the app before anything else has run.
const earlyUrls: string[] = []
let takeUrl = (url: string) => earlyUrls.push(url) > 0
app.on("open-url", (event, url) => {
  if (takeUrl(url)) event.preventDefault()
})

// The host ends the app, but not during an update: that does so itself, and starts the new version afterwards.
let installing = false
app.on("window-all-closed", () => {})
systemUpdater.on("before-quit-for-update", () => {
  installing = true
})

// The package is CommonJS and makes its updater in a getter, which a named import doesn't find.
const updater = async () => (await import("electron-updater")).default.autoUpdater

let main: ReturnType<typeof openWindow> | undefined
const mainWindow = () => (main?.window.isDestroyed() ? undefined : main?.window)

// In development the program's own arguments end with the folder of the app.
const given = process.argv.slice(1)
const args = app.isPackaged ? given : given.slice(given.findIndex(arg => !arg.startsWith("-")) + 1)

const shell: Shell = {
  platform: process.platform,
  version: app.getVersion(),
  dataFolder: app.getPath("userData"),
  args,
  claimScheme(scheme, onUrl) {
    // In development the system would start the bare Electron program, without the app and its service.
    if (app.isPackaged) app.setAsDefaultProtocolClient(scheme)
    takeUrl = onUrl
    earlyUrls.forEach(onUrl)
  },
  ready: () => app.whenReady(),
  workAreaNear: async (x, y) => screen.getDisplayNearestPoint({ x, y }).workArea,
  async open(options) {
    main = openWindow({
      ...options,
      preload: join(import.meta.dirname, "preload.cjs"),
      icon: join(import.meta.dirname, "../page/media/i/logo.png"),
      hasSaved: () => installing,
    })
    return main.page
  },
  setMenu: menu => Menu.setApplicationMenu(Menu.buildFromTemplate(menu.map(menuItem))),
  async saveAs(name, text) {
    const window = mainWindow()
    if (!window) return
    const { canceled, filePath } = await dialog.showSaveDialog(window, { defaultPath: name })
    if (!canceled && filePath) await writeFile(filePath, text, "utf8")
  },
  openExternal: url => system.openExternal(url),
  async tell(message) {
    await messageBox({ type: "error", message })
  },
  async ask(message, detail, yes) {
    const buttons = [yes, "Cancel"]
    return (await messageBox({ type: "question", message, detail, buttons, defaultId: 1, cancelId: 1 })) === 0
  },
  async onUpdate({ progress, downloaded, failed }) {
    if (!app.isPackaged) return
    const updates = await updater()
    updates.on("download-progress", ({ percent }) => progress(percent))
    updates.on("update-downloaded", ({ version }) => downloaded(version))
    updates.on("error", error => failed(error))
  },
  async checkForUpdates() {
    if (!app.isPackaged) return
    const updates = await updater()
    const url = process.env.PLORIN_UPDATE_FEED
    if (existsSync(join(process.resourcesPath, "app-update.yml"))) {
      if (url) updates.setFeedURL({ provider: "generic", url })
    } else {
      if (!url) return
      // The download reads such a file, whatever feed is set. JSON is YAML too.
      const file = join(shell.dataFolder, "app-update.yml")
      await writeFile(file, JSON.stringify({ provider: "generic", url, updaterCacheDirName: "plorin-updater" }))
      updates.updateConfigPath = file
    }
    // A download that fails is also reported as an error event.
    ;(await updates.checkForUpdates())?.downloadPromise?.catch(() => {})
  },
  quitAndInstall: async () => (await updater()).quitAndInstall(),
  relaunch() {
    // The command that started this window also keeps the service: it starts the next one.
    if (process.send) return app.exit(RELAUNCH)
    const args = given.filter(arg => !isDeepLink(arg))
    const { APPIMAGE } = process.env
    // Electron leaves this to a helper, and the files of an AppImage, its own too, are gone once the app has ended.
    // Started at once, the new instance waits for the end of this one.
    if (APPIMAGE) spawn(APPIMAGE, args, { detached: true, stdio: "ignore" }).unref()
    else app.relaunch({ args })
    app.exit()
  },
  quit() {
    if (!installing) app.quit()
  },
}

/** A box without its window would lie behind one that stays on top. */
async function messageBox(options: MessageBoxOptions): Promise<number> {
  await app.whenReady()
  const window = mainWindow()
  return (await (window ? dialog.showMessageBox(window, options) : dialog.showMessageBox(options))).response
}

function menuItem({ click, submenu, ...entry }: MenuEntry): MenuItemConstructorOptions {
  return {
    ...(entry as MenuItemConstructorOptions),
    ...(submenu && { submenu: submenu.map(menuItem) }),
    ...(click && { click: (_item, window) => click(window instanceof BrowserWindow ? pageIn(window) : undefined) }),
  }
}

function pageIn(window: BrowserWindow) {
  if (window === main?.window) return main.page
  const { webContents } = window
  return { reload: () => webContents.reload(), toggleDevTools: () => webContents.toggleDevTools(), async call() {} }
}

// Not awaited: Electron gets ready only once this module has run to its end.
runHost(shell, import.meta.dirname)
