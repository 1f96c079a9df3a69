import { HTTPError, setSessionToken } from "../../org/envoy"
import { reportLog } from "../../org/errors/report"
import { platformFlags } from "../../org/platform/flags"
import { hideLoadingScreen } from "../../org/platform/loading-screen"
import { isLinkPage, pageGlobals } from "../../org/platform/page-globals"
import { account } from "../../org/ports/account"
import { shell } from "../../org/ports/shell"
import { phoneShell } from "../../org/ports/touch"
import { isLocalStorageAvailable, localStorageAccessDenied } from "../../org/storage/browser-storage-probe"
import { localStore } from "../../org/storage/local-store"
import { initPersistentStores, otherDataStore } from "../../org/storage/persistent-stores"
import { fetchUserData } from "../../org/user/fetch-user-data"
import { PACKAGED_APP_LOGGED_IN_KEY } from "../commands/page/log-out"
import type { InitializationData } from "../model/initialization-data"
import { readUserstorage, removeSentUserstorage } from "../storage/userstorage"
import { fetchInitializationData } from "../sync/fetch-initialization-data"
import { readSnapshot } from "../sync/offline-snapshot"
import { showCodesAfterReload } from "../systems/auth/new-recovery-codes"
import { makeDemoData } from "./demo-data"
import { handleInitException } from "./handle-init-exception"
import { receiveInitializationData } from "./receive-initialization-data"

const BLOCKED_STORAGE =
  "Plorin cannot load properly if you are blocking cookies.\n\n" +
  'Go to Settings, then Safari, and change "Block Cookies" to something other than "Always". ' +
  "Plorin should then work when you run it again."

const BLOCKED_COOKIES =
  "Plorin can't keep you logged in, since your browser blocks its cookies.\n\n" +
  "Allow cookies for this page in the browser's settings, then log in."

/** Opens the page's storage, finds the user's data, and makes the running outline out of it. */
export async function init(given?: InitializationData): Promise<void> {
  const isNotepad = pageGlobals.IS_GUIDE_MODE && pageGlobals.GUIDE_ID === "online_notepad"
  if (isNotepad) pageGlobals.FULL_OFFLINE_ENABLED = true
  if (isStorageBlocked()) {
    alert(BLOCKED_STORAGE)
    return
  }
  await initPersistentStores()
  await localStore.init()
  // A guide's items would join the unsent edits of whoever uses this browser. Where nobody does, the notepad keeps its text.
  if (pageGlobals.IS_GUIDE_MODE && (!isNotepad || readUserstorage("user_id"))) await localStore.keepInMemory()
  if (account.isInBrowserExtension()) account.listenForClipRequests()

  const data = given ?? (pageGlobals.IS_GUIDE_MODE ? makeDemoData() : undefined)
  if (data) {
    receiveInitializationData(data).catch(handleInitException)
    return
  }

  localStore.write(localStore.MOST_RECENTLY_OPENED_WINDOW_ID_KEY, localStore.windowId)
  if (pageGlobals.FULL_OFFLINE_ENABLED) await startWithFullOffline()
  else await startFromService()
}

/** On iOS, blocking cookies also denies the page its storage. */
function isStorageBlocked(): boolean {
  return platformFlags.iOS && !isLinkPage() && !isLocalStorageAvailable() && localStorageAccessDenied() === true
}

async function startFromService() {
  const data = await fetchInitializationData().catch(error => {
    if (!isLoggedOut(error)) throw error
  })
  if (data) await receiveInitializationData(data)
  else logInFirst()
}

async function startWithFullOffline() {
  if (platformFlags.nativeIOS || platformFlags.nativeAndroid) {
    const sessionId = localStore.read("user_sid")
    if (sessionId) {
      setSessionToken(sessionId)
      await phoneShell.storeSession(sessionId).catch(reportLog)
    }
  }
  const snapshot = await readSnapshot().catch(error => void reportLog(error))
  if (snapshot) {
    await receiveInitializationData(snapshot.data, snapshot.writtenAt)
    return
  }
  if (platformFlags.packagedApp && !(await mayHaveSession())) {
    logInFirst()
    return
  }
  const data = await fetchInitializationData().catch(error => {
    // A browser shows what went wrong, with a button for another try.
    if (!platformFlags.packagedApp && !isLoggedOut(error)) throw error
    reportLog(error)
  })
  if (data) await receiveInitializationData(data)
  else logInFirst()
}

/**
 * Storage belongs to the port that serves the page. When the desktop host had to take another one, no log-in is written
 * down here, but the service may still know the session. After a log-out that it never heard of, it mustn't be asked.
 */
async function mayHaveSession(): Promise<boolean> {
  return (await otherDataStore.getItem(PACKAGED_APP_LOGGED_IN_KEY)) !== false
}

/** Nobody waits for this: it takes as long as the user does. */
async function logInFirst() {
  try {
    hideLoadingScreen()
    const { packagedApp } = platformFlags
    if (!packagedApp && pageGlobals.FULL_OFFLINE_ENABLED) await clearAfterLogOut()
    // Whoever logs in in another tab meanwhile keeps edits there. A packaged app has only this page, and its session there.
    if (!packagedApp) await localStore.giveBack()
    await shell.showSignupLoginScreen()
    if (packagedApp && !isLinkPage()) {
      await receiveInitializationData(await fetchInitializationData())
      return
    }
    // Without a network nobody can tell: the next start finds out.
    if ((await fetchUserData().catch(reportLog)) === null) alert(BLOCKED_COOKIES)
    // The next start tells who has the storage by then, and the service whether this account may see a link's list.
    showCodesAfterReload()
    location.reload()
  } catch (error) {
    await handleInitException(error)
  }
}

/** The tab that logged out may have had no access to what a closed one had stored. */
async function clearAfterLogOut() {
  // An outline that is there, but couldn't be read now, will need all of it.
  const isOutlineGone = await readSnapshot().then(snapshot => !snapshot, reportLog)
  if (isOutlineGone) removeSentUserstorage()
}

function isLoggedOut(error: unknown): boolean {
  return error instanceof HTTPError && error.status === 401
}
