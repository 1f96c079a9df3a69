import { join } from "node:path"
import { claim } from "../../scripts/instance.mjs"
import { judgeLinkAddress } from "../org/util/link-address"
import { menuTemplate } from "./app-menu"
import { setupAutoUpdater } from "./auto-updater"
import { OPEN_EXTERNAL, type PageMessages } from "./channels"
import { isDeepLink, linkIn, pageForm } from "./deep-links"
import { HostLog } from "./host-log"
import { PagePort } from "./page-port"
import { createPageServer, PAGE_PORTS, type PageServerOptions } from "./page-server"
import { attachPushReceiver, type PushReceiver } from "./push-host"
import { SettingsFile } from "./settings-file"
import type { Shell, ShellWindow, WindowPage } from "./shell"
import { restoreWindowBounds } from "./window-bounds"

const UPDATER_DELAY_MS = 10_000
const SAVE_LIMIT_MS = 2_000

export interface HostOptions extends PageServerOptions {
  ports?: number[]
  /** The page of a development server, loaded in place of the built one. */
  developmentPage?: string
  /** Names this build in error reports. */
  platformTag?: string
  helpCentre?: string
  supportPage?: string
  /** Push messages are off unless both are there. */
  pushSenderId?: string
  pushReceiver?: PushReceiver
}

export interface Host {
  /** Another launch: brings the window to the front and follows the link among its arguments. */
  secondLaunch(args: string[]): void
  /** Lets the page save, then closes the window. */
  stop(): Promise<void>
  logError(error: unknown): void
}

/**
 * The desktop host: one window, its page server and all that the page asks of this machine. It holds no outline data.
 * Gives undefined when another instance took this launch over.
 */
export async function startHost(shell: Shell, options: HostOptions): Promise<Host | undefined> {
  const settings = new SettingsFile(join(shell.dataFolder, "settings.json"))
  const log = new HostLog(join(shell.dataFolder, "errors.log"), { platform: options.platformTag ?? "" })

  let mainWindow: ShellWindow | undefined
  let pageStarted = false
  /** A link that came before the page could follow it; a later one replaces it. */
  let pendingLink: string | undefined

  const navigate = async (link: string) => {
    const call = pageStarted && mainWindow?.call("apphooks.navigateToInternalLink", link).catch(log.logError)
    // A page that is just being loaded again has no such function yet, but will tell that it has started.
    if (!call || (await call) === undefined) pendingLink = link
  }

  const secondLaunch = (args: string[]) => {
    const link = linkIn(args, shell.platform)
    mainWindow?.focus()
    if (link) navigate(link)
  }

  let ending = false
  const { answer } = await claim(`window of ${shell.dataFolder}`, shell.args, args => {
    // Without an answer the other launch waits for this one to end, then opens a window of its own.
    if (ending) return undefined
    secondLaunch(args)
    return true
  })
  if (answer) {
    shell.quit()
    return undefined
  }
  const followDeepLink = (url: string) => {
    if (!isDeepLink(url)) return false
    navigate(pageForm(url))
    return true
  }
  shell.claimScheme("plorin", followDeepLink)
  // macOS hands links over by itself, unless a command starts the app.
  pendingLink ??= linkIn(shell.args, shell.platform)

  const pagePort = new PagePort(settings, log.logError)
  const address = options.developmentPage ?? (await servePage(options, pagePort, log))
  await shell.ready()
  console.error("[on app ready]")

  if (!options.developmentPage) {
    const announce = () => mainWindow?.post("show-new-version-message")
    setTimeout(() => setupAutoUpdater(shell, log, announce), UPDATER_DELAY_MS).unref()
  }

  const save = async (page: WindowPage | undefined) => pagePort.note(await savePage(page))
  const spellcheck = settings.get("spellcheck") !== false
  const { helpCentre, supportPage, pushSenderId, pushReceiver } = options
  const openLink = (link: string) => void openExternal(shell, log, link).catch(log.logError)
  shell.setMenu(
    menuTemplate({
      platform: shell.platform,
      spellcheck,
      async toggleSpellcheck() {
        settings.set("spellcheck", !spellcheck)
        await save(mainWindow)
        shell.relaunch()
      },
      async reload(page) {
        await save(page)
        page.reload()
      },
      openHelpCentre: helpCentre ? () => openLink(helpCentre) : undefined,
      askForHelp: supportPage ? () => openLink(supportPage) : undefined,
    }),
  )

  const window = await shell.open({
    bounds: await restoreWindowBounds(shell, settings, log.logError),
    spellcheck,
    pushSenderId: pushReceiver && pushSenderId,
    beforeClose: () => save(mainWindow),
  })
  mainWindow = window
  log.window = window
  window.onClosed(last => {
    ending = true
    mainWindow = undefined
    log.window = undefined
    try {
      settings.set("winBounds", last)
    } catch (error) {
      log.logError(error)
    }
    shell.quit()
  })

  const startPush = pushSenderId && pushReceiver ? attachPushReceiver(pushReceiver, window) : undefined
  const requests: { [Channel in keyof PageMessages]: (...data: PageMessages[Channel]) => void } = {
    "app-started"() {
      const isFirst = !pageStarted
      log.flush()
      window.post("app-version", shell.version)
      pageStarted = true
      const link = pendingLink
      pendingLink = undefined
      if (link) navigate(link)
      if (isFirst && !options.developmentPage) {
        const { missed } = pagePort
        if (missed.length) shell.tell(editsAreMissing(missed)).catch(log.logError)
        void pagePort.watch(() => mainWindow)
      }
    },
    // The page saves before it asks for this, and may just have emptied its storage: saving now would fill it again.
    "asynchronous-message"(action) {
      if (action?.type === "reload") window.reload()
    },
    async "quit-and-install"() {
      await save(mainWindow)
      shell.quitAndInstall()
    },
    "open-developer-tools": () => window.openDevTools(),
    "always-on-top--true": () => window.alwaysOnTop(true),
    "always-on-top--false": () => window.alwaysOnTop(false),
    "download-string-as-file": (text, name) => saveText(shell, log, String(text), String(name)).catch(log.logError),
    "push-start"(senderId) {
      if (senderId === pushSenderId) startPush?.(senderId)
    },
  }
  window.onMessage((channel, data) => {
    if (!mainWindow && channel !== "quit-and-install") return
    if (channel === OPEN_EXTERNAL) {
      // The system would only hand a link of our own back, if it knows the scheme at all.
      if (!followDeepLink(String(data[0]))) openLink(String(data[0]))
    } else if (Object.hasOwn(requests, channel)) {
      ;(requests as Record<string, (...data: unknown[]) => void>)[channel]!(...data)
    }
  })

  await window.load(address)

  return {
    secondLaunch,
    async stop() {
      ending = true
      await save(mainWindow)
      shell.quit()
    },
    logError: log.logError,
  }
}

const editsAreMissing = (ports: number[]) =>
  `Changes that you made offline may be missing here. They are kept, and come back when you start Plorin again while no other program uses port ${ports.join(" or ")}.`

async function servePage(options: HostOptions, pagePort: PagePort, log: HostLog): Promise<string> {
  const ports = options.ports ?? PAGE_PORTS
  const port = await pagePort.serve(createPageServer(options), ports).catch(error => {
    log.logError(error)
    throw new Error(`Plorin can't serve its page on port ${ports.join(", ")}. ${error.message}.`)
  })
  console.error(`Listening on port ${port}`)
  return `http://localhost:${port}/index.html`
}

/**
 * Takes over the text being typed and gives the page a moment to send what is unsent. The answer tells whether some of it
 * still is, if the page has said so.
 */
async function savePage(page: WindowPage | undefined): Promise<unknown> {
  if (!page) return undefined
  let late = false
  let hasEdits: unknown
  const save = async () => {
    await page.call("apphooks.finishAllBusiness")
    while (!late && (hasEdits = await page.call("apphooks.haveUnsavedChanges"))) await delay(50)
  }
  // A page that hangs or is gone must not keep the window open.
  await Promise.race([save().catch(() => {}), delay(SAVE_LIMIT_MS)])
  late = true
  return hasEdits
}

const delay = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

async function saveText(shell: Shell, log: HostLog, text: string, name: string) {
  try {
    // Names come from the outline. The dialog would take one with a slash for a path.
    await shell.saveAs(name.replace(/[/\\]/g, "-"), text)
  } catch (error) {
    log.logError(error)
    // Recovery codes and exports go this way: the user must not believe that they are saved.
    await shell.tell(`"${name}" was not saved. ${reasonOf(error)}`)
  }
}

async function openExternal(shell: Shell, log: HostLog, link: string) {
  if (!URL.canParse(link)) return
  // One spelling is judged, shown and opened: the system might read blanks and control characters in another way.
  const address = new URL(link).href
  const verdict = judgeLinkAddress(address)
  if (verdict === "refuse") return
  if (verdict === "ask" && !(await shell.ask("Open this link?", address, "Open"))) return
  try {
    await shell.openExternal(address)
  } catch (error) {
    log.logError(error)
    await shell.tell(`"${address}" could not be opened. ${reasonOf(error)}`)
  }
}

const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
