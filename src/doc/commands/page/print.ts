import { hooks } from "../../../metal/registries"
import { shell } from "../../../org/ports/shell"
import { getAppState, updateState } from "../../../org/state/store"

declare module "../../../metal/keys" {
  interface HookValues {
    /** All rows are drawn for printing. Steps add what the rows still have to load. */
    "print:prepare": { waits: Promise<unknown>[] }
  }
}

const LONGEST_WAIT_MS = 10_000

/** Prints the outline with all that is open. */
export async function print(): Promise<void> {
  if (getAppState().print) return
  showForPrinting(true)
  try {
    const waits: Promise<unknown>[] = []
    hooks("print:prepare", { waits }, undefined)
    if (waits.length) {
      await Promise.race([Promise.allSettled(waits), new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MS))])
    }
    window.print()
  } finally {
    showForPrinting(false)
  }
}

/** The browser's own command prints the same. */
export function followBrowserPrinting(): void {
  window.addEventListener("beforeprint", () => showForPrinting(true))
  window.addEventListener("afterprint", () => showForPrinting(false))
}

/** Lists draw all their children meanwhile. The browser takes the page as it stands, so it is drawn at once. */
function showForPrinting(on: boolean) {
  updateState({ print: on })
  shell.drawNow()
}
