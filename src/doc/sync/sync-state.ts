import { SyncState } from "../../org/state/app-state"
import { noteInState } from "../../org/state/store"
import { anyProjectTreeHasUnsavedData } from "../trees/lookups"

const debounceInMs = 500
let timer: ReturnType<typeof setTimeout> | undefined

/** Shows a little later whether everything is saved: a typed word shouldn't make the sign flicker. */
export function updateSyncState(isPushing: () => boolean): void {
  clearTimeout(timer)
  timer = setTimeout(() => {
    const syncState = isPushing()
      ? SyncState.Syncing
      : anyProjectTreeHasUnsavedData()
        ? SyncState.NotSynced
        : SyncState.Synced
    noteInState({ syncState })
  }, debounceInMs)
}
