/*
 * Opens the date popover for a clicked date while the feature is on, and in the mobile layout
 * switches the "DateHelper" sheet as well. The feature is asked at each event, so it can change
 * without a new installation.
 */
import { blurFocusedContent } from "../../../editor/content/focused-content"
import { openDatePopover } from "../../../editor/extras/dates/date-popover"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { isFeatureOn } from "../../features/feature"
import { onClickOrTap } from "../../screen/pointer/tap"

/** A click on a date in an item's text opens the date helper. */
export function installDateHandlers(): void {
  // Stopping the default keeps the press from moving the focus or the caret.
  document.addEventListener("mousedown", event => {
    if ((event.target as Element).closest?.("time") && isFeatureOn("date_helper_popup")) event.preventDefault()
  })
  onClickOrTap(".content time", {
    event() {
      if (!isFeatureOn("date_helper_popup")) return
      openDatePopover(this)
      if (!platformFlags.mobileLayout) return
      blurFocusedContent()
      shell.openSheet(open => (open === "DateHelper" ? null : "DateHelper"))
    },
  })
}
