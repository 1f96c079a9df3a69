import { appendFileSync, mkdirSync, statSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import type { ShellWindow } from "./shell"

/**
 * Log lines go to the page's console; those from before there is a window wait for it. Errors are also kept in a file:
 * one JSON record a line, each with the lines logged before it.
 */
export class HostLog {
  window?: ShellWindow
  private cache: string[] = []
  private readonly breadcrumbs: string[] = []

  /** @param tags name this build in the file */
  constructor(
    private readonly errorFile: string,
    private readonly tags: Record<string, string>,
  ) {}

  log = (message: string) => {
    this.logWithCache(message)
    this.breadcrumbs.push(`${new Date().toISOString()} ${message}`)
    if (this.breadcrumbs.length > 50) this.breadcrumbs.shift()
  }

  logError = (thrown: unknown) => {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown))
    this.logWithCache(error.message)
    const { errorFile, tags, breadcrumbs } = this
    const record = { time: new Date().toISOString(), tags, error: error.stack ?? String(error), breadcrumbs }
    try {
      mkdirSync(dirname(errorFile), { recursive: true })
      if ((statSync(errorFile, { throwIfNoEntry: false })?.size ?? 0) > 1_000_000) writeFileSync(errorFile, "")
      appendFileSync(errorFile, `${JSON.stringify(record)}\n`)
    } catch {
      // A full or read-only disk: reporting an error must not raise the next one.
    }
  }

  /** Logs the waiting lines again, oldest first, now that the page listens. */
  flush() {
    for (const line of this.cache.splice(0)) this.log(line)
  }

  private logWithCache(message: string) {
    if (this.window) this.window.post("log", `[autoupdate] ${message}`)
    else this.cache.push(message)
  }
}
