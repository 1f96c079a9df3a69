import { blurFocusedContent } from "../../../editor/content/focused-content"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { updateState } from "../../../org/state/store"
import { isFeatureOn } from "../../features/feature"
import { onClickOrTap } from "../../screen/pointer/tap"
import { getProjectReferenceFromElement } from "../../screen/rows"

const ACTIVE_ID = "date-helper-popover-active"

/** A click on a date in an item's text opens the date helper. */
export function installDateHandlers(): void {
  document.addEventListener("mousedown", event => {
    if ((event.target as Element).closest?.("time") && isFeatureOn("date_helper_popup")) event.preventDefault()
  })
  onClickOrTap(".content time", {
    event() {
      if (!isFeatureOn("date_helper_popup")) return
      document.getElementById(ACTIVE_ID)?.removeAttribute("id")
      this.id = ACTIVE_ID
      updateState({ dateHelperPopover: { projectId: getProjectReferenceFromElement(this).projectid } })
      if (!platformFlags.mobileLayout) return
      blurFocusedContent()
      shell.openSheet(open => (open === "DateHelper" ? null : "DateHelper"))
    },
  })
}
