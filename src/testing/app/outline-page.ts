import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import {
  type APIResponse,
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  type CDPSession,
  chromium,
  type LaunchOptions,
  type Page,
} from "playwright"
import { findChromium } from "../../../scripts/find-chromium.mjs"
import type { ItemRecord } from "../../doc/model/item-record"
import { generateGuid } from "../../org/util/guid"
import { type Service, startService } from "../../service"
import { built } from "./build"
import { readOutline, type WrittenItem, writeOutline } from "./outline-text"
import { installPageTools, type PageTools } from "./page-tools"

const flags = [
  "--disable-quic",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  // Several pages at once: the ones behind must draw and keep time too.
  "--disable-renderer-backgrounding",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  // Playwright asks for the place of each error. Without this, the page's first one has all of its program parsed again.
  "--js-flags=--no-enable-lazy-source-positions",
]

/** In milliseconds, as for `expect.poll`: on a busy machine everything comes late. */
export const PATIENCE = 60_000

/** In milliseconds: what is typed with such a pause in it may be two steps of undo. */
export const SHORTEST_PAUSE = 450

/** Starts a browser that ends with this process. */
export async function launchBrowser(moreFlags: string[] = [], options: LaunchOptions = {}): Promise<Browser> {
  const browser = await chromium.launch({
    executablePath: findChromium({ mayBeShell: true }),
    args: [...flags, ...moreFlags],
    // Playwright would answer Ctrl+C by an exit of its own, which Vitest prevents: the process would stay for ever.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    ...options,
  })
  browser.on("context", context => context.setDefaultTimeout(PATIENCE))
  return browser
}

const headers = { "X-Requested-With": "XMLHttpRequest" }

interface Stage {
  browser: Browser
  service: Service
  data: string
}

let stage: Promise<Stage> | undefined

/** One browser and one service serve all outlines of a test file. */
function openStage(): Promise<Stage> {
  stage ??= (async () => {
    const data = mkdtempSync(join(tmpdir(), "plorin-outline-"))
    const pageFolder = built("page")
    const [service, browser] = await Promise.all([
      startService({ port: 0, dataFolder: data, pageFolder, passwordCost: 4 }),
      launchBrowser(),
    ])
    return { browser, service, data }
  })()
  return stage
}

/** Runs after the file's last test. */
export async function closeStage(): Promise<void> {
  if (!stage) return
  const { browser, service, data } = await stage
  await inTime(browser.close())
  await service.close()
  rmSync(data, { recursive: true, force: true, maxRetries: 20 })
}

/** A browser that doesn't answer when it is to close has passed its tests all the same, and ends with this process. */
async function inTime(closed: Promise<void>) {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<void>(resolve => {
    timer = setTimeout(() => {
      console.warn("The browser doesn't close.")
      resolve()
    }, 20_000)
  })
  await Promise.race([closed, late])
  clearTimeout(timer)
}

let accounts = 0

interface OpenOptions {
  url?: string
  userAgent?: string
  fullName?: string
  isNewUser?: boolean
  /** What the browser emulates in place of a desktop's window. */
  device?: BrowserContextOptions
  /** Runs in every page before it starts. */
  prepare?(): void
}

/**
 * Makes an account with the outline, written as `readOutline` reads it, and opens it in a browser.
 *
 * ```ts
 * const outline = await openOutline("a{b|}")
 * await outline.press("Enter 'c' Shift+Tab")
 * expect(await outline.show()).toBe("a{b} / c|")
 * await outline.close()
 * ```
 */
export async function openOutline(outline = "", options: OpenOptions = {}): Promise<OutlinePage> {
  const current = await openStage()
  const context = await current.browser.newContext({
    viewport: { width: 1000, height: 800 },
    userAgent: options.userAgent,
    ...options.device,
  })
  if (options.prepare) await context.addInitScript(options.prepare)
  const client = new OutlineClient(context, current.service.address)
  await client.signUp(`user${++accounts}@example.org`, { staysNew: options.isNewUser })
  if (options.fullName) await client.post("/change_name", { name: options.fullName })
  const items = readOutline(outline)
  if (items.length) await client.pushOutline(items)
  const page = await openPage(context, current.service.address + (options.url ?? ""))
  const opened = new OutlinePage(context, page, client)
  if (!options.isNewUser) await opened.place(items)
  return opened
}

/** Opens the outline in a tab of the browser. */
export async function openPage(context: BrowserContext, address: string) {
  const page = await context.newPage()
  await page.addInitScript(installPageTools)
  const errors: string[] = []
  page.on("console", message => message.type() === "error" && errors.push(message.text()))
  page.on("console", message => message.type() === "warning" && console.warn("The page warns:", message.text()))
  await page.goto(address)
  await page
    .waitForFunction(() => "ioc" in globalThis && document.querySelector(".page .project"))
    .catch(async error => {
      throw new Error([error.message, "The page shows:", await page.innerText("body"), ...errors].join("\n"))
    })
  return page
}

/** Presses keys by their names and types what stands in quotes: "Enter 'new item' Shift+Tab". */
export async function press(page: Page, keys: string): Promise<void> {
  for (const [key, text] of keys.matchAll(/'([^']*)'|\S+/g)) {
    if (text === undefined) await page.keyboard.press(key)
    else await page.keyboard.type(text)
  }
}

/** The account's outline as the service gives it, and changes that come from another device. */
export class OutlineClient {
  constructor(
    readonly context: BrowserContext,
    readonly address: string,
  ) {}

  /** Unless it is to stay new, the account has been used once: else its first page would run the first guide. */
  async signUp(email: string, { staysNew = false } = {}): Promise<void> {
    await this.post("/api/auth", { email, allowSignup: "true" })
    await this.post("/api/auth", { email, password: "correct horse" })
    if (!staysNew) await this.push([])
  }

  /** Puts the items in the place of all that there is. */
  async pushOutline(items: WrittenItem[]): Promise<void> {
    const expansions: Record<string, boolean> = {}
    const toRecord = ({ name, note, completed, collapsed, children }: WrittenItem): ItemRecord => {
      const id = generateGuid()
      if (children.length && !collapsed) expansions[id.slice(0, 8)] = true
      return { id, nm: name, ...(note && { no: note }), ...(completed && { cp: 1 }), ch: children.map(toRecord) }
    }
    const { rootProjectChildren } = (await this.data()).projectTreeData.mainProjectTreeInfo
    const deletions = rootProjectChildren.map(({ id }: ItemRecord) => ["delete", { projectid: id }])
    const project_trees = JSON.stringify(items.map(toRecord))
    const creation: [string, object] = ["bulk_create", { parentid: "None", starting_priority: 0, project_trees }]
    await this.push([...deletions, creation], expansions)
  }

  /** Sends operations as another device would. */
  async push(operations: [type: string, data: object][], expansions: Record<string, boolean> = {}): Promise<void> {
    const { projectTreeData } = await this.data()
    const tree = projectTreeData.mainProjectTreeInfo
    const reply = await this.post("/push_and_poll", {
      client_id: "other-device",
      push_poll_id: generateGuid(),
      push_poll_data: JSON.stringify([
        {
          most_recent_operation_transaction_id: tree.initialMostRecentOperationTransactionId,
          operations: operations.map(([type, data]) => ({ type, data, client_timestamp: 1 })),
          project_expansions_delta: expansions,
        },
      ]),
    })
    if (reply.results?.[0]?.error || !reply.results) throw new Error(`The service refuses: ${JSON.stringify(reply)}`)
  }

  /** What the service holds, without places that only a page has. */
  async show(): Promise<string> {
    const { projectTreeData } = await this.data()
    const { rootProjectChildren, serverExpandedProjectsList } = projectTreeData.mainProjectTreeInfo
    const expanded = new Set<string>(serverExpandedProjectsList)
    const toItem = ({ id, nm = "", no = "", cp, ch = [] }: ItemRecord): WrittenItem => ({
      name: nm,
      note: no,
      completed: cp !== undefined,
      collapsed: ch.length > 0 && !expanded.has(id.slice(0, 8)),
      zoomed: false,
      selected: false,
      children: ch.map(toItem),
    })
    return writeOutline(rootProjectChildren.map(toItem))
  }

  data(): Promise<any> {
    return answer(this.context.request.get(`${this.address}/get_initialization_data`, { headers }))
  }

  post(path: string, form: Record<string, string>): Promise<any> {
    return answer(this.context.request.post(this.address + path, { form, headers }))
  }
}

async function answer(reply: Promise<APIResponse>): Promise<any> {
  const response = await reply
  if (!response.ok()) throw new Error(`${response.url()}: ${response.status()} ${await response.text()}`)
  const data = await response.json()
  if (data.errors) throw new Error(`${response.url()}: ${JSON.stringify(data.errors)}`)
  return data
}

let failures = 0

/** What a failed test has left open or held would make the next ones fail, too: they begin in a fresh page. */
export function noteFailure(): void {
  failures += 1
}

/** An outline in a real browser, driven by real keys. */
export class OutlinePage {
  private session: Promise<CDPSession> | undefined
  private survived = failures
  private readonly size

  constructor(
    readonly context: BrowserContext,
    /** Playwright's page, for all that keys can't do. */
    public page: Page,
    readonly client: OutlineClient,
  ) {
    this.size = page.viewportSize()
  }

  /** Replaces the whole outline. Much quicker than a new page: a case takes some hundredths of a second. */
  async set(outline: string): Promise<void> {
    if (this.survived < failures) await this.startAnew()
    const items = readOutline(outline)
    await this.tool("replace", items)
    await this.place(items)
  }

  /** Puts zoom, selection and caret where the items say. */
  async place(items: WrittenItem[]): Promise<void> {
    await this.tool("place", items)
  }

  /** The outline of the page's model with the caret, after what was typed has been saved. */
  async show(): Promise<string> {
    return writeOutline(await this.tool("read"))
  }

  /** What the rows, once drawn, show otherwise than their items' text says; empty when all is well. */
  async mistakes(): Promise<string[]> {
    const deadline = Date.now() + PATIENCE
    for (;;) {
      const found = await this.tool("findMistakes")
      if (!found.length || Date.now() > deadline) return found
      await this.page.waitForTimeout(20)
    }
  }

  /** As the function `press`. */
  press(keys: string): Promise<void> {
    return press(this.page, keys)
  }

  /** Types as people do, and answers whether no pause came in between: on a busy machine letters may come late. */
  async typeInOneGo(text: string): Promise<boolean> {
    let [last, longest] = [performance.now(), 0]
    for (const letter of text) {
      await this.page.keyboard.type(letter, { delay: 60 })
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest < SHORTEST_PAUSE
  }

  /** Lets time pass by the page's own clock: on a busy machine it runs its timers late. */
  pause(time: number): Promise<void> {
    return this.page.evaluate(time => new Promise<void>(resolve => setTimeout(resolve, time)), time)
  }

  /** Types through an input method: candidates appear one after another, then the choice is taken. */
  async compose(candidates: string[], choice?: string): Promise<void> {
    const session = await this.devtools()
    for (const text of candidates) {
      await session.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length })
    }
    if (choice !== undefined) await session.send("Input.insertText", { text: choice })
  }

  /** Chromium's own tools, for this page. */
  devtools(): Promise<CDPSession> {
    this.session ??= this.context.newCDPSession(this.page)
    return this.session
  }

  /** The id of the item with this name. */
  id(name: string): Promise<string> {
    return this.tool("idOf", name)
  }

  /** Waits until the service has everything, and gives its outline. */
  async served(): Promise<string> {
    await this.tool("sent")
    return this.client.show()
  }

  /** Waits until the browser's storage has taken an unsent text, which happens after a pause in the typing. */
  async hasStored(text: string): Promise<void> {
    const isStored = async (text: string) => {
      const finished = <T>(request: IDBRequest<T>) =>
        new Promise<T>((resolve, reject) => {
          request.onsuccess = () => resolve(request.result)
          request.onerror = () => reject(request.error)
        })
      const database = await finished(indexedDB.open("plorin"))
      const values = await finished(database.transaction("localStorage").objectStore("localStorage").getAll())
      database.close()
      return JSON.stringify(values).includes(text)
    }
    // `waitForFunction` would take the promise itself for a yes.
    while (!(await this.page.evaluate(isStored, text))) await this.page.waitForTimeout(20)
  }

  async reload(): Promise<void> {
    await this.page.reload()
    await this.page.waitForFunction(() => "ioc" in globalThis && document.querySelector(".page .project"))
  }

  /** Closes the window as a user does, and opens another once `meanwhile` is done. */
  async reopen(meanwhile?: () => Promise<unknown>): Promise<void> {
    const closed = this.page.waitForEvent("close")
    await this.page.close({ runBeforeUnload: true })
    await closed
    this.session = undefined
    await meanwhile?.()
    this.page = await openPage(this.context, this.client.address)
  }

  private async startAnew(): Promise<void> {
    this.survived = failures
    const { context, page } = this
    // A page that hangs would hold up each of the next tests for minutes. They fail at once when it is closed.
    await page.waitForFunction(() => true).catch(() => inTime(context.close()))
    await page.mouse.up()
    for (const key of ["Alt", "Control", "Shift"]) await page.keyboard.up(key)
    await page.unrouteAll({ behavior: "ignoreErrors" })
    await context.setOffline(false)
    if (this.size) await page.setViewportSize(this.size)
    await page.goto(this.client.address)
    await this.reload()
  }

  close(): Promise<void> {
    return inTime(this.context.close())
  }

  private tool<Name extends keyof PageTools>(
    name: Name,
    ...values: Parameters<PageTools[Name]>
  ): Promise<Awaited<ReturnType<PageTools[Name]>>> {
    return this.page.evaluate(([name, values]) => (globalThis as any).pageTools[name](...values), [
      name,
      values,
    ] as const)
  }
}
