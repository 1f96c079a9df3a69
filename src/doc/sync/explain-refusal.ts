import { explainWrongAddress, HTTPError, NetworkError } from "../../org/envoy"
import { pageGlobals } from "../../org/platform/page-globals"

/** What a proxy answers in the place of a service that it can't reach. */
const unreached = [408, 502, 503, 504]

/** Whether the service answers, and would refuse the same request again. */
export function isRefused(error: unknown): boolean {
  const status = error instanceof HTTPError ? error.status : 0
  return status >= 400 && status < 500 && status !== 429 && !unreached.includes(status)
}

/** Why nothing is saved though the service answers, and what to do. Empty when it couldn't be reached. */
export function explainRefusal(error: unknown): string {
  const status = error instanceof HTTPError ? error.status : 0
  if (error instanceof NetworkError || unreached.includes(status)) return ""
  const reason =
    explainWrongAddress(error) ??
    (isRefused(error)
      ? `Plorin's service refuses them (${status}): please reload the page.`
      : "Plorin's service has a problem. It is asked again every few seconds.")
  const words = pageGlobals.FULL_OFFLINE_ENABLED
    ? "What isn't saved yet stays on this device."
    : "What isn't saved yet is only in this tab: copy it before you close it."
  return `${reason} ${words}`
}
