import { pageGlobals } from "../platform/page-globals"
import { withoutTokens } from "../util/link-token"
import { ConsoleReporter, type Reporter } from "./console-reporter"
import { type ErrorReport, type ReportClient, silentClient } from "./report-client"

const LONGEST_BREADCRUMB = 1000

/** Writes to the console and tells the error-reporting service. Lost connections and plain texts are only context. */
export class ServiceReporter implements Reporter {
  private readonly console = new ConsoleReporter()
  private readonly limit = new ReportLimit()

  constructor(public client: ReportClient = silentClient) {}

  log<T>(value: T): T {
    if (!isError(value)) this.logLine(value)
    else {
      this.console.log(value)
      if (value.name === "NetworkError") this.addBreadcrumb(`Connection error: ${value.message}`, "network")
      else this.send({ exception: value })
    }
    return value
  }

  warn<T>(value: T): T {
    // Without a service, as in development and tests, the console is the only one to hear of it.
    if (pageGlobals.LOG_DEBUG_MESSAGES || this.client === silentClient) this.console.warn(value)
    this.send(isError(value) ? { exception: value } : { message: String(value) })
    return value
  }

  flush(): Promise<void> {
    return this.client.flush()
  }

  /** Every change of the outline writes some lines, and a line may name a whole outline: only a reader makes it a text. */
  private logLine(value: unknown) {
    if (pageGlobals.LOG_DEBUG_MESSAGES) this.console.log(value)
    if (this.client !== silentClient) this.addBreadcrumb(String(value), "debug")
  }

  private addBreadcrumb(message: string, category: "debug" | "network") {
    const level = category === "network" ? "info" : "debug"
    this.client.addBreadcrumb({ message: withoutTokens(message).slice(0, LONGEST_BREADCRUMB), level, category })
  }

  private send(report: ErrorReport) {
    if (!this.limit.take()) {
      globalThis.console?.warn("Error reporting rate limited", report.exception)
      return
    }
    const { exception } = report
    // Failures of one address and status belong together, whatever the reply's text said.
    if (isError(exception) && exception.name === "HTTPError") {
      const { url, status } = exception as Error & { url: string; status: number }
      report.fingerprint = ["{{ default }}", String(url), String(status)]
    }
    this.client.send(report)
  }
}

/** Not `instanceof`: an error may come from another realm, such as a worker's or a test's. */
function isError(value: unknown): value is Error {
  return value instanceof Error || Object.prototype.toString.call(value) === "[object Error]"
}

const MINUTE = 60_000
const BURST = 5

/** Lets five reports through at once and earns one more with every whole minute, so a failing loop floods nobody. */
class ReportLimit {
  private tokens = BURST
  private anchor = Date.now()

  take(): boolean {
    const now = Date.now()
    const minutes = Math.max(0, Math.floor((now - this.anchor) / MINUTE))
    this.tokens = Math.min(BURST, this.tokens + minutes)
    this.anchor = Math.min(now, this.anchor + minutes * MINUTE)
    if (this.tokens < 1) return false
    this.tokens -= 1
    return true
  }
}
