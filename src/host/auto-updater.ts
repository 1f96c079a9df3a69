/*
 * Starts the update checks and turns the shell's update events into log lines and an announcement.
 * The handlers are registered before the first check, so that none of its events is missed.
 */
import type { HostLog } from "./host-log"
import type { Shell } from "./shell"

const CHECK_INTERVAL_MS = 1_800_000

const networkErrors = new Set([
  "net::ERR_INTERNET_DISCONNECTED",
  "net::ERR_PROXY_CONNECTION_FAILED",
  "net::ERR_CONNECTION_RESET",
  "net::ERR_CONNECTION_CLOSE",
  "net::ERR_NAME_NOT_RESOLVED",
  "net::ERR_CONNECTION_TIMED_OUT",
])

/** Looks for a new version now and every half hour. Downloads start by themselves; the page offers the restart. */
export function setupAutoUpdater(
  shell: Pick<Shell, "onUpdate" | "checkForUpdates">,
  { log, logError }: Pick<HostLog, "log" | "logError">,
  announce: () => void,
) {
  shell.onUpdate({
    progress: percent => log(`Downloading update: ${Math.round(percent)}%`),
    downloaded(version) {
      log(`Version ${version} downloaded, showing message`)
      announce()
    },
    failed(error) {
      // Only a message that equals an entry exactly is passed over; one with more text around it
      // is logged.
      if (!networkErrors.has(error.message)) log(`Update error: ${error}`)
    },
  })
  const checkForUpdates = () => {
    log("Checking for update...")
    // A failed check is logged and doesn't end the interval.
    shell.checkForUpdates().catch(logError)
  }
  checkForUpdates()
  // The caller gets the timer, with which it can stop the checks.
  return setInterval(checkForUpdates, CHECK_INTERVAL_MS)
}
