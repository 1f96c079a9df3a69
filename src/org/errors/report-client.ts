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

/** Stands for an outside service that collects error reports, until a deployment names one. Nothing leaves the page. */
export const silentClient = {
  /** Errors of scripts from other addresses, such as browser extensions, are none of ours. */
  start(_settings: { release: string; allowedScripts: string[] }): void {},
  setTag(_name: string, _value: string | boolean): void {},
  setUser(_user: { id: string; email: string }): void {},
  /** Travels with every later report. */
  setExtra(_name: string, _value: unknown): void {},
  addBreadcrumb(_breadcrumb: Breadcrumb): void {},
  send(_report: ErrorReport): void {},
  async flush(): Promise<void> {},
}

export type ReportClient = typeof silentClient
