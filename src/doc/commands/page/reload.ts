import { reportLog } from "../../../org/errors/report"
import { hostMessenger } from "../../../org/host/host-bridge"
import { platformFlags } from "../../../org/platform/flags"
import { invalidateInitializationData } from "../../sync/offline-snapshot"

/** Loads the page again with fresh data from the service. */
export async function reloadPageFromServer(): Promise<void> {
  if (platformFlags.packagedApp) await reloadPackagedApp()
  else window.location.reload()
}

/** The next start prefers the service's outline to the stored one. That stays: the service may have lost its own. */
export async function reloadPackagedApp(): Promise<void> {
  try {
    await invalidateInitializationData()
  } catch (error) {
    // Also a page whose storage can't be opened must be able to try again.
    reportLog(error)
  }
  const host = hostMessenger()
  if (host) host.send("asynchronous-message", { type: "reload" })
  else window.location.reload()
}
