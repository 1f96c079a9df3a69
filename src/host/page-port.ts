import type { Server } from "node:net"
import { setTimeout as delay } from "node:timers/promises"
import { runOnFirstAvailablePort } from "./page-server"
import type { SettingsFile } from "./settings-file"
import type { WindowPage } from "./shell"

const TRIES = 10
const PAUSE_MS = 200
const NOTE_MS = 2_000

/**
 * Chooses the page's port. Its storage belongs to the port, so one that holds unsent edits comes first and is waited for,
 * then the one that served the page last.
 */
export class PagePort {
  /** The ports whose unsent edits the page can't show, since it is on another. */
  missed: number[] = []
  private port = 0

  constructor(
    private readonly settings: SettingsFile,
    private readonly logError: (error: unknown) => void,
  ) {}

  async serve(server: Server, ports: number[]): Promise<number> {
    const last = this.settings.get("port")
    const isUsable = (port: number | undefined): port is number => port !== undefined && ports.includes(port)
    // Older versions didn't note it.
    const withEdits = (this.settings.get("portsWithEdits") ?? [last]).filter(isUsable)
    const [first] = withEdits
    this.port =
      (first && (await waitFor(server, first))) ||
      (await runOnFirstAvailablePort(server, [...new Set([...withEdits, ...[last].filter(isUsable), ...ports])]))
    this.missed = withEdits.filter(port => port !== this.port)
    if (this.port !== last) this.store("port", this.port)
    return this.port
  }

  /** Asks the page again and again whether it has unsent edits: a window may be gone without a word. */
  async watch(page: () => WindowPage | undefined): Promise<void> {
    for (;;) {
      await delay(NOTE_MS, undefined, { ref: false })
      const shown = page()
      if (!shown) return
      this.note(await shown.call("apphooks.haveUnsavedChanges").catch(() => undefined))
    }
  }

  /** Anything but a truth value means that the page has given no answer. */
  note(hasEdits: unknown): void {
    // A development server serves its page itself.
    if (typeof hasEdits !== "boolean" || !this.port) return
    const noted = this.settings.get("portsWithEdits")
    if (hasEdits === noted?.includes(this.port)) return
    const others = (noted ?? this.missed).filter(port => port !== this.port)
    this.store("portsWithEdits", hasEdits ? [...others, this.port] : others)
  }

  private store(key: "port" | "portsWithEdits", value: any): void {
    try {
      this.settings.set(key, value)
    } catch (error) {
      // With a full disk the window opens and closes all the same.
      this.logError(error)
    }
  }
}

/** Most often a port is taken for a moment only, such as by some program's connection. */
async function waitFor(server: Server, port: number): Promise<number | undefined> {
  for (let tries = 0; tries < TRIES; tries++) {
    if (tries) await delay(PAUSE_MS)
    const taken = await runOnFirstAvailablePort(server, [port]).catch(() => undefined)
    if (taken) return taken
  }
  return undefined
}
