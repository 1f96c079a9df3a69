/*
 * On the mobile layout, makes the text of a selected row editable when it is pressed, and zooms to
 * a parent whose name is tapped. Taps and mouse presses go through the same check, which leaves
 * read-only rows and the root of the main tree alone.
 */
import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { guides } from "../../../org/ports/guides"
import { zoomTo } from "../../commands/zoom"
import { onTap } from "../../screen/pointer/tap"
import { getProject, getProjectReferenceFromElement } from "../../screen/rows"
import { setupMobileDragging } from "../../ui/drag/long-press"

const SELECTED_CONTENT = ".page .selected .content"

/** Taps of the touch layout: they make a text editable and follow the names above the page. */
export function installTouchHandlers(): void {
  if (!platformFlags.mobileLayout) return
  onTap(SELECTED_CONTENT, function (event) {
    makeEditable(this, event)
  })
  document.addEventListener("mousedown", event => {
    const content = (event.target as Element).closest?.<HTMLElement>(SELECTED_CONTENT)
    if (content) makeEditable(content, event)
  })
  setupMobileDragging(SELECTED_CONTENT)
  onTap(".page .parent > .name", function () {
    zoomTo(getProjectReferenceFromElement(this))
    guides.fireTrackerEvent("zoomedOut")
  })
}

function makeEditable(content: HTMLElement, event: Event) {
  // The target is the innermost element that was hit, so a tag or link inside the text keeps its
  // own tap.
  if (
    pageGlobals.READ_ONLY_MAIN_TREE ||
    (event.target as Element).closest(".contentTag, a, [data-monolith], .readOnly")
  )
    return
  const row = getProject(content)
  if (!row || row.classList.contains("mainTreeRoot") || getProjectReferenceFromElement(content).isReadOnly()) return
  // Text that already has the focus is left as it is.
  if (getCurrentlyFocusedContent() === content) return
  content.setAttribute("contenteditable", "true")
}
