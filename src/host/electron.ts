import { writeFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import {
  app,
  autoUpdater,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  type MenuItemConstructorOptions,
  screen,
  shell as system,
  type WebContents,
} from "electron"
import { RELAUNCH } from "../../scripts/instance.mjs"
import { runHost } from "./launcher"
import type { MenuEntry, Shell, ShellWindow, UpdateEvents, WindowOptions, WindowPage } from "./shell"

if (process.env.PLORIN_DATA) app.setPath("userData", join(process.env.PLORIN_DATA, "window"))

// macOS hands over the link that started the app before anything else has run.
const earlyUrls: string[] = []
let takeUrl = (url: string) => earlyUrls.push(url) > 0
app.on("open-url", (event, url) => {
  if (takeUrl(url)) event.preventDefault()
})

const shell: Shell = {
  platform: process.platform,
  version: app.getVersion(),
  dataFolder: app.getPath("userData"),
  // In development the program's own arguments end with the folder of the app.
  args: process.argv.slice(app.isPackaged ? 1 : process.argv.findIndex(arg => resolve(arg) === app.getAppPath()) + 1),
  claimScheme(scheme, onUrl) {
    app.setAsDefaultProtocolClient(scheme)
    takeUrl = onUrl
    earlyUrls.forEach(onUrl)
  },
  async ready() {
    await app.whenReady()
  },
  workAreaNear: async (x, y) => screen.getDisplayNearestPoint({ x, y }).workArea,
  open: async options => openWindow(options),
  setMenu: menu => Menu.setApplicationMenu(Menu.buildFromTemplate(menu.map(menuItem))),
  async saveAs(name, text) {
    const { canceled, filePath } = await dialog.showSaveDialog({ defaultPath: name })
    if (!canceled && filePath) await writeFile(filePath, text, "utf8")
  },
  openExternal: url => void system.openExternal(url).catch(() => {}),
  async tell(message) {
    await dialog.showMessageBox({ type: "error", message })
  },
  async ask(message, yes) {
    return (
      (await dialog.showMessageBox({ message, buttons: [yes, "Cancel"], defaultId: 1, cancelId: 1 })).response === 0
    )
  },
  onUpdate({ downloaded, failed }: UpdateEvents) {
    autoUpdater.on("update-downloaded", (_event, _notes, name) => downloaded(name))
    autoUpdater.on("error", failed)
  },
  async checkForUpdates() {
    const feed = process.env.PLORIN_UPDATE_FEED
    if (!app.isPackaged || !feed) return
    autoUpdater.setFeedURL({ url: feed })
    autoUpdater.checkForUpdates()
  },
  quitAndInstall: () => autoUpdater.quitAndInstall(),
  relaunch() {
    // The command that started this window also keeps the service: it starts the next one.
    if (process.send) return app.exit(RELAUNCH)
    app.relaunch()
    app.exit()
  },
  quit: () => app.quit(),
}

function openWindow({ title, bounds, spellcheck, beforeClose }: WindowOptions): ShellWindow {
  const window = new BrowserWindow({
    ...bounds,
    title,
    webPreferences: {
      preload: join(import.meta.dirname, "preload.cjs"),
      spellcheck,
      sandbox: true,
      contextIsolation: true,
    },
  })
  const { webContents } = window
  let origin = ""
  let last = window.getNormalBounds()

  // Windows that the page opens are plain browser windows: without the bridge, and for web pages only.
  webContents.setWindowOpenHandler(({ url }) =>
    /^https?:/.test(url)
      ? { action: "allow", overrideBrowserWindowOptions: { webPreferences: { preload: undefined, sandbox: true } } }
      : { action: "deny" },
  )
  webContents.on("will-navigate", event => {
    if (new URL(event.url).origin !== origin) event.preventDefault()
  })
  webContents.on("context-menu", (_event, { misspelledWord, dictionarySuggestions, editFlags }) => {
    const words = misspelledWord ? dictionarySuggestions : []
    const menu = Menu.buildFromTemplate([
      ...words.map(word => ({ label: word, click: () => webContents.replaceMisspelling(word) })),
      ...(words.length ? [{ type: "separator" as const }] : []),
      { role: "cut", enabled: editFlags.canCut },
      { role: "copy", enabled: editFlags.canCopy },
      { role: "paste", enabled: editFlags.canPaste },
    ])
    menu.popup({ window })
  })
  window.once("ready-to-show", () => window.show())

  let mayClose = false
  window.on("close", async event => {
    last = window.getNormalBounds()
    if (mayClose) return
    event.preventDefault()
    mayClose = true
    await beforeClose()
    if (!window.isDestroyed()) window.close()
  })

  return {
    ...pageOf(webContents),
    async load(url) {
      origin = new URL(url).origin
      await window.loadURL(url)
    },
    focus() {
      if (window.isMinimized()) window.restore()
      window.focus()
    },
    alwaysOnTop: on => window.setAlwaysOnTop(on),
    openDevTools: () => webContents.openDevTools(),
    post(channel, ...data) {
      if (!webContents.isDestroyed()) webContents.send(`host:${channel}`, ...data)
    },
    onMessage(listener) {
      ipcMain.on("page", ({ senderFrame }, channel: string, data: unknown[]) => {
        if (senderFrame === webContents.mainFrame && senderFrame.origin === origin) listener(channel, data)
      })
    },
    onClosed: listener => window.once("closed", () => listener(last)),
  }
}

let calls = 0
const pageOf = (page: WebContents): WindowPage => ({
  reload: () => page.reload(),
  toggleDevTools: () => page.toggleDevTools(),
  call(path, ...data) {
    const id = ++calls
    return new Promise(resolve => {
      const onAnswer = (_event: unknown, answered: number, answer: unknown) => {
        if (answered !== id) return
        ipcMain.off("answer", onAnswer)
        resolve(answer)
      }
      ipcMain.on("answer", onAnswer)
      page.send("call", id, path, data)
    })
  },
})

function menuItem({ click, submenu, ...entry }: MenuEntry): MenuItemConstructorOptions {
  return {
    ...(entry as MenuItemConstructorOptions),
    ...(submenu && { submenu: submenu.map(menuItem) }),
    ...(click && {
      click: (_item, window) => click(window instanceof BrowserWindow ? pageOf(window.webContents) : undefined),
    }),
  }
}

runHost(shell, import.meta.dirname)
