import { app, BrowserWindow, type IpcMainEvent, Menu, type WebContents } from "electron"
import { isWebAddress } from "../org/util/link-address"
import { PUSH_SENDER_ARGUMENT } from "./channels"
import type { ShellWindow, WindowOptions } from "./shell"

interface Options extends WindowOptions {
  /** The file of the bridge script. */
  preload: string
  /** A picture file. Without it, Linux and Windows show Electron's own. */
  icon: string
  /** True when the page has saved already, as before an update: that would be called off if the window had to wait. */
  hasSaved(): boolean
}

type Answer = { result?: unknown; error?: string }

/** The one window of the app. Only our own page, in its top frame, is heard, spoken to, or let into it. */
export function openWindow(options: Options): { window: BrowserWindow; page: ShellWindow } {
  const { icon, bounds, spellcheck, preload, pushSenderId } = options
  const additionalArguments = pushSenderId ? [PUSH_SENDER_ARGUMENT + pushSenderId] : []
  const window = new BrowserWindow({
    ...bounds,
    title: "Plorin",
    icon,
    webPreferences: { preload, additionalArguments, spellcheck, sandbox: true, contextIsolation: true },
  })
  const { webContents } = window
  let origin: string | undefined
  const isOurs = (url = "") => URL.canParse(url) && new URL(url).origin === origin
  const showsOurPage = () =>
    !webContents.isDestroyed() && !webContents.isCrashed() && webContents.mainFrame.origin === origin
  const isFromOurPage = ({ senderFrame }: IpcMainEvent) => showsOurPage() && senderFrame === webContents.mainFrame

  confine(webContents, isOurs)
  // Without handlers Electron allows everything to everybody. "openExternal" would start programs unjudged, and an
  // embedded video may fill the screen.
  const allows = (asker: WebContents | null, permission: string, url?: string) =>
    asker === webContents && (isOurs(url) ? permission !== "openExternal" : permission === "fullscreen")
  webContents.session.setPermissionRequestHandler((asker, permission, answer, { requestingUrl }) =>
    answer(allows(asker, permission, requestingUrl)),
  )
  // Notifications are checked without a window.
  webContents.session.setPermissionCheckHandler((asker, permission, url) =>
    allows(asker ?? webContents, permission, url),
  )

  webContents.on("context-menu", (_event, { misspelledWord, dictionarySuggestions, editFlags, isEditable }) => {
    if (!isEditable && !editFlags.canCopy) return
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

  let last = window.getNormalBounds()
  let saving: Promise<void> | undefined
  let saved = false
  // Refusing also calls off a quit of the app. The host asks for it again once the window has closed.
  window.on("close", event => {
    last = window.getNormalBounds()
    if (saved || options.hasSaved()) return
    event.preventDefault()
    saving ??= options.beforeClose().finally(() => {
      saved = true
      if (!window.isDestroyed()) window.close()
    })
  })

  let calls = 0
  const waiting = new Map<number, (answer: Answer) => void>()
  webContents.ipc.on("answer", (event, id: number, answer: Answer) => {
    if (isFromOurPage(event)) waiting.get(id)?.(answer)
  })
  const pageGone = () => {
    for (const settle of waiting.values()) settle({})
  }
  webContents.on("did-navigate", pageGone).on("render-process-gone", pageGone).on("destroyed", pageGone)

  const page: ShellWindow = {
    async load(url) {
      origin = new URL(url).origin
      await window.loadURL(url).catch(error => {
        // Closing or reloading the window while it loads is no failure.
        if (!window.isDestroyed() && !saving && error.code !== "ERR_ABORTED") throw error
      })
    },
    reload() {
      if (!window.isDestroyed()) webContents.reload()
    },
    focus() {
      if (window.isMinimized()) window.restore()
      window.show()
      // On macOS showing a window leaves another app in front.
      if (process.platform === "darwin") app.focus({ steal: true })
    },
    alwaysOnTop: on => window.setAlwaysOnTop(on),
    openDevTools: () => webContents.openDevTools(),
    toggleDevTools: () => webContents.toggleDevTools(),
    post(channel, ...data) {
      if (showsOurPage()) webContents.send(`host:${channel}`, ...data)
    },
    async call(path, ...data) {
      if (!showsOurPage()) return undefined
      const id = ++calls
      const { result, error } = await new Promise<Answer>(resolve => {
        waiting.set(id, resolve)
        webContents.send("call", id, path, data)
      }).finally(() => waiting.delete(id))
      if (error) throw new Error(error)
      return result
    },
    onMessage(listener) {
      webContents.ipc.on("page", (event, channel: string, data: unknown[]) => {
        if (isFromOurPage(event)) listener(channel, data)
      })
    },
    onClosed: listener => window.once("closed", () => listener(last)),
  }
  return { window, page }
}

/** Keeps a window to the addresses that it may show. The windows that it opens have no bridge and show web pages only. */
function confine(contents: WebContents, mayShow: (url: string) => boolean) {
  const stay = (event: { url: string; isMainFrame: boolean; preventDefault(): void }) => {
    if (event.isMainFrame && !mayShow(event.url)) event.preventDefault()
  }
  contents.on("will-navigate", stay).on("will-redirect", stay)
  contents.setWindowOpenHandler(({ url }) =>
    isWebAddress(url)
      ? { action: "allow", overrideBrowserWindowOptions: { webPreferences: { preload: undefined, sandbox: true } } }
      : { action: "deny" },
  )
  contents.on("did-create-window", opened => confine(opened.webContents, isWebAddress))
}
