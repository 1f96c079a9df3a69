import { when } from "mobx"
import { saveEditingContent } from "../../../editor/content"
import { hooks, ioc } from "../../../metal/registries"
import { ajax, explainWrongAddress } from "../../../org/envoy"
import { reportLog } from "../../../org/errors/report"
import { clearCaches } from "../../../org/host/clear-caches"
import { platformFlags } from "../../../org/platform/flags"
import { isLinkPage, pageGlobals } from "../../../org/platform/page-globals"
import { shell } from "../../../org/ports/shell"
import { getAppState } from "../../../org/state/store"
import { localStore } from "../../../org/storage/local-store"
import { initializationDataStore, otherDataStore } from "../../../org/storage/persistent-stores"
import { type Account, isSameAccount } from "../../../org/user/is-account-lost"
import { anyProjectTreeHasUnsavedData } from "../../lookups/find-items"
import { dropForgottenBytes } from "../../storage/kept-uploads"
import { keepUnsentForReturn, removeUserstorageKeys, userstorageIsEnabled } from "../../storage/userstorage"
import { holdPushAndPoll, pushNow } from "../../sync/driver"
import { explainLastCopy, findLastCopy } from "../../sync/last-copy"
import { showConfirmDialog } from "../items"
import { reloadPackagedApp } from "./reload"

/** Under this key "otherData" remembers whether a packaged app has logged in or out on this machine. */
export const PACKAGED_APP_LOGGED_IN_KEY = "logged_in"

/** In milliseconds. Whoever sees nothing for longer goes on writing, and a question would come in mid-sentence. */
const LONGEST_PUSH = 1_000

let otherTabs: BroadcastChannel | undefined

/** Leaves the outline when its user logs out in another tab. With unsent edits the page stays, and asks for a log-in. */
export function followLogOut(): void {
  try {
    otherTabs = new BroadcastChannel("plorin-log-out")
  } catch {
    // Firefox refuses it where it blocks all cookies. Nobody can log in there.
    return
  }
  otherTabs.onmessage = async ({ data }: MessageEvent<Account>) => {
    if (!isSameAccount(data, getAppState().user)) return
    saveEditingContent()
    if (hasUnsentData()) return
    // This user may log in and out again elsewhere, and by then the storage may be somebody else's.
    otherTabs?.close()
    holdPushAndPoll()
    // Any other page would clear what the next user's page stores.
    if (pageGlobals.FULL_OFFLINE_ENABLED) await clearUserStorage()
    await localStore.giveBack()
    document.title = "Plorin"
    document.body.replaceChildren()
    // Only to be seen: the first click loads the real one.
    document.body.inert = true
    void shell.showSignupLoginScreen()
    // Loaded at once, it would still show the log-in screen when somebody has logged in in another tab.
    const comesBack = document.hidden ? "visibilitychange" : "focus"
    if (!document.hasFocus()) await new Promise(seen => window.addEventListener(comesBack, seen, { once: true }))
    if (isLinkPage()) window.location.reload()
    else window.location.assign("/")
  }
}

/**
 * Logs the user out and removes what this machine holds of the outline. Where the log-in `hasEnded` before, it may be
 * somebody else who asks: the user's unsent edits then wait here for the next log-in.
 */
export async function logoutUser({ hasEnded = false } = {}): Promise<void> {
  saveEditingContent()
  if (!platformFlags.packagedApp && !navigator.onLine) {
    shell.showOfflineLogoutDialog()
    return
  }
  if (navigator.onLine && anyProjectTreeHasUnsavedData()) await pushNow(LONGEST_PUSH)
  const resume = holdPushAndPoll()
  const losesEdits = () => !(hasEnded && pageGlobals.FULL_OFFLINE_ENABLED) && hasUnsentData()
  const isWarned = losesEdits()
  if ((isWarned && !(await confirmLoss(editsLost))) || !(await mayLoseOutline(isWarned))) {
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
    const { id, dateJoined } = getAppState().user
    otherTabs?.postMessage({ id, dateJoined } satisfies Account)
    await clearCaches().catch(reportLog)
  }
  // Without a network all this took its time, and the user may have written on.
  saveEditingContent()
  if (!isWarned && losesEdits() && !(await confirmLoss(editsLost))) {
    resume()
    return
  }
  try {
    localStore.write("user_sid", "")
  } catch (error) {
    reportLog(error)
  }
  if (hasEnded) keepUnsentForReturn()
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

const editsLost = {
  title: "Some changes aren't saved yet",
  bodyText: "They exist only on this device and would be lost. Log out anyway?",
  confirmButtonText: "Log out",
}

const contactLost = {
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
    return isWarned || !platformFlags.packagedApp || !navigator.onLine || confirmLoss(contactLost)
  }
}

async function confirmLoss(question: typeof editsLost): Promise<boolean> {
  let isConfirmed = false
  showConfirmDialog({ ...question, isCancelFirst: true, onConfirm: () => void (isConfirmed = true) })
  const dialogs = ioc("dialogs")
  const { current } = dialogs
  // Escape, a change of the page or another dialog takes this one away unanswered: then nobody logs out.
  await when(() => dialogs.current !== current)
  return isConfirmed
}
