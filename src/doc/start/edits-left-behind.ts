import { ioc } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { getAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { localStorageStore } from "../../org/storage/persistent-stores"
import { isStorageLocked } from "../../org/storage/window-lock"
import { unsentQueueKey } from "../storage/userstorage"

/**
 * For a second tab. The first one keeps its unsent edits on this device and may be closed with them; until a page starts
 * again nobody sends them, and the user misses them here. Told at each return to this tab, since other messages take that
 * one's place.
 */
export function watchForEditsLeftBehind(): void {
  localStore.onWindowFocus(async () => {
    // The tab that was just closed is still writing.
    await new Promise(resolve => setTimeout(resolve, 1_000))
    if (!(await areEditsLeftBehind().catch(reportLog))) return
    ioc
      .maybe("messages")
      ?.showMessage(
        "Changes from another tab aren't saved yet. <a href='#' class='refresh'>Reload the page</a> to see and save them.",
      )
  })
}

async function areEditsLeftBehind(): Promise<boolean> {
  if (await isStorageLocked()) return false
  if ((await localStorageStore.getItem("userstorage.user_id")) !== String(getAppState().user.id)) return false
  for (const key of await localStorageStore.keys()) {
    if (unsentQueueKey.test(key) && (await localStorageStore.getItem(key)) !== "0") return true
  }
  return false
}
