import { BUILD_COMMIT, BUILD_DATE } from "../util/build"
import type { Reporter } from "./console-reporter"
import type { Breadcrumb, ReportClient } from "./report-client"
import { ServiceReporter } from "./service-reporter"

const serviceReporter = new ServiceReporter()

/** Holds the reporter in use. A platform may set its own. */
export const errorReporting: { config: { reporter: Reporter } } = { config: { reporter: serviceReporter } }

/** Reports trouble that the page got over. Never throws. */
export function reportLog(value: unknown): void {
  errorReporting.config.reporter.log(value)
}

/** Reports what should not happen. Never throws. */
export function reportWarn(value: unknown): void {
  errorReporting.config.reporter.warn(value)
}

/** Sends a warning with context that no later report carries. */
export function reportWithExtras(message: string, extras: Record<string, unknown>): void {
  serviceReporter.client.send({ message, extras })
}

/** Leaves a text as context for the next report. */
export function leaveBreadcrumb(message: string, category: Breadcrumb["category"]): void {
  serviceReporter.client.addBreadcrumb({ message, level: "debug", category })
}

/** Runs the action and reports its failure under a name; the caller still gets the failure. */
export async function witness<T>(label: string, action: () => Promise<T>): Promise<T> {
  try {
    return await action()
  } catch (error) {
    reportLog(`Sentinel: witnessing '${label}'`)
    reportLog(error)
    throw error
  }
}

export function setErrorReportingUser(id: number, email: string): void {
  serviceReporter.client.setUser({ id: String(id), email })
}

export function setErrorReportingTag(name: string, value: string | boolean): void {
  serviceReporter.client.setTag(name, value)
}

export function setErrorReportingExtra(name: string, value: unknown): void {
  serviceReporter.client.setExtra(name, value)
}

/** Sends reports to an outside service from now on. */
export function startErrorReporting(client: ReportClient): void {
  if (!globalThis.document) return
  serviceReporter.client = client
  client.start({
    release: `desktop-${BUILD_COMMIT}`,
    allowedScripts: [`${location.origin}/`, "file:", "http://localhost"],
  })
  client.setTag("git_commit", BUILD_COMMIT)
  client.setTag("platform", "desktop")
  client.setTag("build_date", BUILD_DATE)
}
