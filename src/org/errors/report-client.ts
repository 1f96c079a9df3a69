/** Context that travels with the next report. */
export interface Breadcrumb {
  message: string
  level: "info" | "debug"
  category: "network" | "debug" | "message"
}

export interface ErrorReport {
  exception?: unknown
  message?: string
  /** Reports with equal texts are grouped. */
  fingerprint?: string[]
  /** Context for this report alone. */
  extras?: Record<string, unknown>
}

/** An outside service that collects error reports. */
export interface ReportClient {
  /** Errors of scripts from other addresses, such as browser extensions, are none of ours. */
  start(settings: { release: string; allowedScripts: string[] }): void
  setTag(name: string, value: string | boolean): void
  setUser(user: { id: string; email: string }): void
  /** Travels with every later report. */
  setExtra(name: string, value: unknown): void
  addBreadcrumb(breadcrumb: Breadcrumb): void
  send(report: ErrorReport): void
  flush(): Promise<void>
}

/** Nothing leaves the page until a deployment names a service. */
export const silentClient: ReportClient = {
  start: () => {},
  setTag: () => {},
  setUser: () => {},
  setExtra: () => {},
  addBreadcrumb: () => {},
  send: () => {},
  flush: async () => {},
}
