import { reportLog } from "../../../org/errors/report"
import { hostMessenger } from "../../../org/host/host-bridge"
import { platformFlags } from "../../../org/platform/flags"
import { initializationDataStore } from "../../../org/storage/persistent-stores"

/** Loads the page again with fresh data from the service. */
export async function reloadPageFromServer(): Promise<void> {
  if (platformFlags.packagedApp) await reloadPackagedApp()
  else window.location.reload()
}

/** Forgets the stored outline, not what is still unsent, and lets the host reload its window. */
export async function reloadPackagedApp(): Promise<void> {
  try {
    await initializationDataStore.clear()
  } catch (error) {
    // Also a page whose storage can't be opened must be able to try again.
    reportLog(error)
  }
  const host = hostMessenger()
  if (host) host.send("asynchronous-message", { type: "reload" })
  else window.location.reload()
}
