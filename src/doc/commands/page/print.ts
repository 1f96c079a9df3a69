import { shell } from "../../../org/ports/shell"
import { updateState } from "../../../org/state/store"

/** Prints the outline with all that is open. */
export function print(): void {
  showForPrinting(true)
  try {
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
