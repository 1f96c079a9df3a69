import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Browser } from "playwright"
import { built } from "./build"
import { launchBrowser, OutlineClient, OutlinePage, openPage } from "./outline-page"

/** A service with a process and a port of its own, which can be killed and started again on the same data. */
class KillableService {
  address = ""
  private readonly data = mkdtempSync(join(tmpdir(), "plorin-devices-"))
  private child: ChildProcess | undefined

  async start(): Promise<void> {
    const port = this.address ? new URL(this.address).port : "0"
    const endWithParent = new URL("../../../scripts/end-with-parent.mjs", import.meta.url).href
    this.child = spawn(process.execPath, ["--import", endWithParent, built("node/service.js")], {
      env: {
        ...process.env,
        PLORIN_PORT: port,
        PLORIN_DATA: this.data,
      },
      stdio: ["ignore", "pipe", "inherit", "ipc"],
    })
    const [line] = await once(this.child.stdout!, "data")
    this.address = String(line).trim().split(" ").at(-1)!
  }

  /** The link that the newest mail holds. */
  mailedLink(): string {
    const outbox = join(this.data, "outbox")
    const mail = readFileSync(join(outbox, readdirSync(outbox).sort().at(-1)!), "utf8")
    return /https?:\/\/\S+/.exec(mail)![0]
  }

  async kill(): Promise<void> {
    const ended = once(this.child!, "exit")
    this.child!.kill("SIGKILL")
    await ended
  }

  /** As after the disk has died: everybody's accounts are gone. */
  async loseData(): Promise<void> {
    await this.kill()
    for (const name of readdirSync(this.data)) rmSync(join(this.data, name), { recursive: true })
    await this.start()
  }

  async end(): Promise<void> {
    if (this.child?.exitCode === null && !this.child.signalCode) await this.kill()
    rmSync(this.data, { recursive: true, force: true, maxRetries: 20 })
  }
}

/** A service of the test's own, and as many browsers of as many users as it needs. */
export class Devices {
  private constructor(
    readonly service: KillableService,
    readonly browser: Browser,
  ) {}

  static async open(): Promise<Devices> {
    const service = new KillableService()
    const [browser] = await Promise.all([launchBrowser(), service.start()])
    return new Devices(service, browser)
  }

  /** Opens the user's outline in a browser that has never been used. */
  async add(email: string): Promise<OutlinePage> {
    const context = await this.browser.newContext({ viewport: { width: 1000, height: 800 } })
    const client = new OutlineClient(context, this.service.address)
    await client.signUp(email)
    return new OutlinePage(context, await openPage(context, this.service.address), client)
  }

  async close(): Promise<void> {
    await this.browser.close()
    await this.service.end()
  }
}

/** Ends the page's process, as when the machine loses power: nothing in it runs any more. */
export async function crash(device: OutlinePage): Promise<void> {
  const crashed = device.page.waitForEvent("crash")
  const session = await device.context.newCDPSession(device.page)
  session.send("Page.crash").catch(() => {})
  await crashed
  await device.page.close()
}
