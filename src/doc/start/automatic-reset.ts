import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { otherDataStore } from "../../org/storage/persistent-stores"

/** In the store of other data: the page has reset itself, and no start has succeeded since. */
const KEY = "resetAfterFailedStart"

/**
 * Whether the page may reset itself. Only once: a failure that lasts would otherwise make it reload for ever, and each
 * time without the outline that it could have shown offline.
 */
export async function claimAutomaticReset(): Promise<boolean> {
  // Nothing that is stored had a part in this start, nor would the mark outlive the page.
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return false
  try {
    if (await otherDataStore.getItem(KEY)) return false
    await otherDataStore.setItem(KEY, true)
    return true
  } catch {
    return false
  }
}

export function startSucceeded(): void {
  otherDataStore.removeItem(KEY).catch(reportLog)
}
