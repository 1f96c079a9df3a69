import { blurFocusedContent } from "../../../editor/content/focused-content"
import { openDatePopover } from "../../../editor/extras/dates/date-popover"
import { ioc } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { installEmptyPageKeys } from "../../commands/keys"
import { reloadPageFromServer } from "../../commands/page/reload"
import { isFeatureOn } from "../../features/feature"
import { onClickOrTap } from "../../screen/pointer/tap"
import { undoLastDeleteTriggeringDropdown } from "../../undo/undo"
import { installAccessiblePress } from "./accessible-press"
import { installClipboardHandlers } from "./clipboard"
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
  installAccessiblePress()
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
  // The message with this link was about the items that are back now.
  ioc.maybe("messages")?.hideMessage()
}

/** A click on a date in an item's text opens the date helper. */
function installDateHandlers(): void {
  document.addEventListener("mousedown", event => {
    if ((event.target as Element).closest?.("time") && isFeatureOn("date_helper_popup")) event.preventDefault()
  })
  onClickOrTap(".content time", {
    event() {
      if (!isFeatureOn("date_helper_popup")) return
      if (!platformFlags.mobileLayout) return openDatePopover(this)
      // A text that is left may be drawn anew, and its dates with it.
      const dates = this.closest(".content")!.getElementsByTagName("time")
      const place = [...dates].indexOf(this as HTMLTimeElement)
      blurFocusedContent()
      shell.drawNow()
      openDatePopover(dates[place]!)
      shell.openSheet(open => (open === "DateHelper" ? null : "DateHelper"))
    },
  })
}
