import { appendFileSync, mkdirSync, statSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import type { ShellWindow } from "./shell"

export interface ErrorReporter {
  /** Something that happened before an error and may explain it. */
  breadcrumb(message: string): void
  capture(error: Error): void
}

/** Log lines go to the page's console; those from before there is a window wait for it. */
export class HostLog {
  window?: ShellWindow
  private cache: string[] = []

  constructor(private readonly reporter: ErrorReporter) {}

  log = (message: string) => {
    this.logWithCache(message)
    this.reporter.breadcrumb(message)
  }

  logError = (thrown: unknown) => {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown))
    this.logWithCache(error.message)
    this.reporter.capture(error)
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

/** Keeps errors in a file of the data folder, one JSON record a line, each with the lines logged before it. */
export function errorFile(path: string, tags: Record<string, string>): ErrorReporter {
  const breadcrumbs: string[] = []
  return {
    breadcrumb(message) {
      breadcrumbs.push(`${new Date().toISOString()} ${message}`)
      if (breadcrumbs.length > 50) breadcrumbs.shift()
    },
    capture(error) {
      const record = { time: new Date().toISOString(), tags, error: error.stack ?? String(error), breadcrumbs }
      try {
        mkdirSync(dirname(path), { recursive: true })
        if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > 1_000_000) writeFileSync(path, "")
        appendFileSync(path, `${JSON.stringify(record)}\n`)
      } catch {
        // A full or read-only disk: reporting an error must not raise the next one.
      }
    },
  }
}
