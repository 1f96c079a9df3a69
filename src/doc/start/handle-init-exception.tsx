import { createRoot } from "react-dom/client"
import { explainWrongAddress, NetworkError } from "../../org/envoy"
import { reportLog, reportWarn, setErrorReportingExtra } from "../../org/errors/report"
import { platformFlags } from "../../org/platform/flags"
import { hideLoadingScreen } from "../../org/platform/loading-screen"
import { pageGlobals } from "../../org/platform/page-globals"
import { clearUserStorage } from "../commands/page/log-out"
import { reloadPageFromServer } from "../commands/page/reload"
import { findLastCopy } from "../sync/last-copy"
import { invalidateInitializationData } from "../sync/offline-snapshot"
import { claimAutomaticReset } from "./automatic-reset"
import { StartupErrorScreen } from "./startup-error-screen"
import { readUnsavedData } from "./unsaved-data"

const explain = (error: unknown) =>
  error instanceof NetworkError ? "Plorin's service can't be reached." : (explainWrongAddress(error) ?? String(error))

const SCREEN_ID = "startupError"

/** Ends a failed start: the app package resets itself once when nothing can be lost, all others show what happened. */
export async function handleInitException(error: unknown): Promise<void> {
  const unsavedData = readUnsavedData()
  const resets =
    platformFlags.packagedApp &&
    !unsavedData &&
    // A service that can't be asked may have lost its own.
    !(await findLastCopy().catch(() => true)) &&
    (await claimAutomaticReset())

  setErrorReportingExtra("Exception", String(error))
  if (unsavedData) setErrorReportingExtra("Push Poll Data", unsavedData)
  console.error(error)
  if (unsavedData) reportWarn("Error message shown on startup unsaved data!")
  else if (resets) reportWarn("Clearing user storage to recover from initialization error.")
  else reportWarn("Error message shown on startup.")

  hideLoadingScreen()
  const app = document.getElementById("app")
  if (app) app.style.display = "none"

  if (resets) {
    await clearUserStorage()
    await reloadPageFromServer()
    return
  }
  // What failed may be the outline as it was stored: the next start fetches it again, and adds what is unsent.
  if (pageGlobals.FULL_OFFLINE_ENABLED) await invalidateInitializationData(true).catch(reportLog)
  if (document.getElementById(SCREEN_ID)) return
  const container = document.createElement("div")
  container.id = SCREEN_ID
  document.body.append(container)
  const text = unsavedData && JSON.stringify(unsavedData, null, 2)
  createRoot(container).render(<StartupErrorScreen errorMessage={explain(error)} unsavedData={text} />)
}
