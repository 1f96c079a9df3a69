/*
 * Logs failures of the browser's storage and decides which of them the user hears about. The two
 * entry points share one flag, so once the blocked-storage message has been issued, later failures
 * are only logged. A failure during use waits for a pause in typing before its alert, while
 * blocked storage is told at once.
 */
import { ioc } from "../../metal/registries"
import { reportLog } from "../errors/report"
import { pageGlobals } from "../platform/page-globals"
import { whenTypingPauses } from "../platform/user-acts"

const clearStorageHelp = "https://support.google.com/accounts/answer/32050"

let wasTold = false

/** Reports a failure of the browser's storage. The user hears of it once: their work may not outlive the page. */
export function handleStorageProblem(error: unknown, isWrite = false): void {
  reportLog(error)
  const isCorrupted = (error as Error | undefined)?.name === "NS_ERROR_FILE_CORRUPTED"
  // A failed read is shown only when the browser reports corruption. A failed write also counts,
  // but only with full offline.
  if (wasTold || !(isCorrupted || (isWrite && pageGlobals.FULL_OFFLINE_ENABLED))) return
  const dialogs = ioc.maybe("dialogs")
  // Without dialogs the flag stays unset, so a later failure can still be shown.
  if (!dialogs) return
  wasTold = true
  void whenTypingPauses().then(() => dialogs.showAlert(isCorrupted ? <CorruptedStorage /> : <FullStorage />))
}

/** The browser keeps nothing for the page, which works without. */
export function tellBlockedStorage(error: unknown): void {
  reportLog(error)
  wasTold = true
  ioc
    .maybe("dialogs")
    ?.showAlert(
      "Your browser doesn't let Plorin keep anything on this device. Your changes are saved as long as you are " +
        "connected. To work offline, allow this site to store data and reload the page.",
    )
}

function CorruptedStorage() {
  return (
    <>
      Your browser is having a problem. Please clear your storage by following{" "}
      <a href={clearStorageHelp}>these instructions</a>.
    </>
  )
}

function FullStorage() {
  return (
    <>
      The storage available to Plorin on your device is full. If you are working offline, syncing your data should free
      up space.
      {pageGlobals.SUPPORT_EMAIL && (
        <>
          {" "}
          If problems persist, please email <strong>{pageGlobals.SUPPORT_EMAIL}</strong> and tell us what is happening.
        </>
      )}
    </>
  )
}
