import { ioc } from "../../../metal/registries"
import { installEmptyPageKeys } from "../../commands/keys"
import { reloadPageFromServer } from "../../commands/page/reload"
import { undoLastDeleteTriggeringDropdown } from "../../undo/undo"
import { installClipboardHandlers } from "./clipboard"
import { installDateHandlers } from "./dates"
import { installKeyHandlers } from "./keys"
import { installLeavePageHandlers } from "./leave-page"
import { installTagHandlers } from "./tags"
import { installTouchHandlers } from "./touch"
import { installWindowFocusHandlers } from "./window-focus"

/** Everything that listens to the whole page, for the page's life. */
export function installGlobalHandlers(): void {
  installLeavePageHandlers()
  installWindowFocusHandlers()
  installTouchHandlers()
  installTagHandlers()
  document.addEventListener("click", followMessageLink)
  installKeyHandlers()
  installEmptyPageKeys()
  installClipboardHandlers()
  installDateHandlers()
}

/** Messages are markup: their links name what they do by a class. */
function followMessageLink(event: MouseEvent) {
  const link = (event.target as Element).closest?.("a.undelete, a.refresh")
  if (!link) return
  event.preventDefault()
  if (link.matches(".refresh")) {
    reloadPageFromServer()
    return
  }
  undoLastDeleteTriggeringDropdown()
  // The link stood in the message about what is back now.
  ioc.maybe("messages")?.hideMessage()
}
