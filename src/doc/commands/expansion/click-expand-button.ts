import { saveContent } from "../../../editor/content/save-content"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { guides } from "../../../org/ports/guides"
import { shell } from "../../../org/ports/shell"
import { isTemplate } from "../../classes/templates"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { animateCollapse, animateExpand } from "../../screen/motion"
import { nameContent, noteContent, type Row, rowOf } from "../../screen/rows"
import { collapseAllDescendantsOfProject, expandAllDescendantsOfProject } from "./expand-subtree"

const DOUBLE_CLICK = 250

/** When a row was last clicked, and when the page was idle again after it: folding a big list takes its time. */
const clicks = new WeakMap<Row, { at: number; wasOpen: boolean; idleAt?: number }>()

/** Opens or closes a row. Two clicks in a row do so with everything below it. */
export async function clickExpandButton(row: Row, isClick = false, noFocus = false, noTrack = false): Promise<void> {
  if (row.classList.contains("task")) return
  const item = getProjectReferenceFromDomProject(row).getItem()
  if (!item) return
  const isOpen = item.isExpanded
  if (isOpen && isTemplate(item)) {
    for (const content of [nameContent(row), noteContent(row)]) if (content) saveContent(content)
  }

  // Before the slide: letters typed during it need a place, and a caret that was put elsewhere meanwhile stays there.
  if (!noFocus && !platformFlags.mobileLayout) focusNameAtOnce(row)
  const previous = isClick ? recordClick(row, isOpen) : undefined
  if (previous) {
    if (previous.wasOpen) collapseAllDescendantsOfProject(row)
    else expandAllDescendantsOfProject(row)
    return
  }
  if (isOpen) {
    await animateCollapse(row)
    item.isExpanded = false
    await shell.rerenderApp()
  } else {
    item.isExpanded = true
    // The children must be there to slide.
    void shell.rerenderApp()
    await animateExpand(rowOf(item))
  }
  if (!noTrack) guides.fireTrackerEvent(isOpen ? "collapse" : "expand")
}

/** Also while rows slide, as they do at a second click: `setCaretInContent` would refuse then. */
function focusNameAtOnce(row: Row) {
  const name = nameContent(row)
  if (!name || pageGlobals.READ_ONLY_MAIN_TREE) return
  name.focus({ preventScroll: true })
  window.getSelection()?.collapse(name, 0)
}

/** Notes the click. Answers the one before if the two make a double click. */
function recordClick(row: Row, wasOpen: boolean) {
  const now = Date.now()
  const previous = clicks.get(row)
  const click: { at: number; wasOpen: boolean; idleAt?: number } = { at: now, wasOpen }
  clicks.set(row, click)
  setTimeout(() => {
    click.idleAt = Date.now()
  }, 1)
  const isSecond = previous && now - (previous.idleAt ?? previous.at) < DOUBLE_CLICK
  return isSecond ? previous : undefined
}
