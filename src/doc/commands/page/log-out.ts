import { when } from "mobx"
import { saveEditingContent } from "../../../editor/content"
import { hooks, ioc } from "../../../metal/registries"
import { ajax, explainWrongAddress } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { clearCaches } from "../../../org/host/clear-caches"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { localStore } from "../../../org/storage/local-store"
import { initializationDataStore, otherDataStore } from "../../../org/storage/persistent-stores"
import { anyProjectTreeHasUnsavedData } from "../../lookups/find-items"
import { dropForgottenBytes } from "../../storage/kept-uploads"
import { removeUserstorageKeys, userstorageIsEnabled } from "../../storage/userstorage"
import { holdPushAndPoll, pushNow } from "../../sync/driver"
import { explainLastCopy, findLastCopy } from "../../sync/last-copy"
import { showConfirmDialog } from "../items"
import { reloadPackagedApp } from "./reload"

/** Under this key "otherData" remembers whether a packaged app has logged in or out on this machine. */
export const PACKAGED_APP_LOGGED_IN_KEY = "logged_in"

/** In milliseconds. Whoever sees nothing for longer goes on writing, and a question would come in mid-sentence. */
const LONGEST_PUSH = 1_000

/** Logs the user out and removes what this machine holds of the outline. */
export async function logoutUser(): Promise<void> {
  saveEditingContent()
  if (!platformFlags.packagedApp && !navigator.onLine) {
    shell.showOfflineLogoutDialog()
    return
  }
  if (navigator.onLine && anyProjectTreeHasUnsavedData()) await pushNow(LONGEST_PUSH)
  const resume = holdPushAndPoll()
  const isWarned = hasUnsentData()
  if ((isWarned && !(await confirmLoss(losesEdits))) || !(await mayLoseOutline(isWarned))) {
    resume()
    return
  }

  if (navigator.onLine) {
    try {
      await ajax("/ajax_logout", { method: "POST" })
    } catch (error) {
      reportLog(error)
      // The session goes on: a browser's next page would be logged in. The desktop app notes the log-out itself.
      if (!platformFlags.packagedApp) {
        resume()
        const wrongAddress = explainWrongAddress(error)
        if (wrongAddress) ioc("dialogs").showAlert(wrongAddress)
        else shell.showOfflineLogoutDialog()
        return
      }
    }
    await clearCaches().catch(reportLog)
  }
  // Without a network all this took its time, and the user may have written on.
  saveEditingContent()
  if (!isWarned && hasUnsentData() && !(await confirmLoss(losesEdits))) {
    resume()
    return
  }
  try {
    localStore.write("user_sid", "")
  } catch (error) {
    reportLog(error)
  }
  await clearUserStorage()
  if (platformFlags.packagedApp) {
    await otherDataStore.setItem(PACKAGED_APP_LOGGED_IN_KEY, false)
    await reloadPackagedApp()
  } else {
    window.location.assign("/")
  }
}

/** Removes the stored outline first, then everything that is kept for the user. */
export async function clearUserStorage(done?: () => void): Promise<void> {
  if (userstorageIsEnabled()) {
    await initializationDataStore.clear()
    await new Promise<void>(resolve => removeUserstorageKeys(resolve))
    await dropForgottenBytes()
  }
  done?.()
}

/** Edits that never reached the service exist on this machine alone. Files may still be on their way, too. */
export const hasUnsentData = (): boolean =>
  anyProjectTreeHasUnsavedData() || hooks("app:has-unsaved-data", undefined, false)

const losesEdits = {
  title: "Some changes aren't saved yet",
  bodyText: "They exist only on this device and would be lost. Log out anyway?",
  confirmButtonText: "Log out",
}

const losesContact = {
  title: "Plorin’s service can’t be reached",
  bodyText: "Until it answers again, nobody knows whether it still has your outline. This device has it now.",
  confirmButtonText: "Log out anyway",
}

/** Asks when the service may have lost the outline: it would go for good with all that is stored here. */
async function mayLoseOutline(isWarned: boolean): Promise<boolean> {
  try {
    const lastCopy = await findLastCopy()
    if (!lastCopy) return true
    const title = "Your outline would be lost"
    return await confirmLoss({ title, bodyText: explainLastCopy(lastCopy), confirmButtonText: "Log out and lose it" })
  } catch (error) {
    reportLog(error)
    // In a browser nobody logs out then, and without a network the service needn't be in trouble.
    return isWarned || !platformFlags.packagedApp || !navigator.onLine || confirmLoss(losesContact)
  }
}

async function confirmLoss(question: typeof losesEdits): Promise<boolean> {
  let isConfirmed = false
  showConfirmDialog({ ...question, isCancelFirst: true, onConfirm: () => void (isConfirmed = true) })
  const dialogs = ioc("dialogs")
  const { current } = dialogs
  // Escape, a change of the page or another dialog takes this one away unanswered: then nobody logs out.
  await when(() => dialogs.current !== current)
  return isConfirmed
}
