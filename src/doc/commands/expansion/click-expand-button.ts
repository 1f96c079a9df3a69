import { getCurrentlyFocusedContent, getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import { saveContent } from "../../../editor/content/save-content"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { guides } from "../../../org/ports/guides"
import { shell } from "../../../org/ports/shell"
import { isTemplate } from "../../classes/templates"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { animateCollapse, animateExpand } from "../../screen/motion"
import { getProject, nameContent, noteContent, type Row, rowOf } from "../../screen/rows"
import { getWrittenItem, holdsCaret, lendCaret, returnCaret } from "../caret"
import { collapseAllDescendantsOfProject, expandAllDescendantsOfProject } from "./expand-subtree"

const DOUBLE_CLICK = 250

/** When a row was last clicked, and when the page was idle again after it: folding a big list takes its time. */
const clicks = new WeakMap<Row, { at: number; wasOpen: boolean; idleAt?: number }>()

/**
 * Opens or closes a row. Two clicks in a row do so with everything below it. The row gets the caret, unless the user writes
 * in another one or in the search box. If closing hides his row, nothing has the caret.
 */
export async function clickExpandButton(row: Row, isClick = false, noFocus = false, noTrack = false): Promise<void> {
  if (row.classList.contains("task")) return
  const item = getProjectReferenceFromDomProject(row).getItem()
  if (!item) return
  const isOpen = item.isExpanded
  if (isOpen && isTemplate(item)) {
    for (const content of [nameContent(row), noteContent(row)]) if (content) saveContent(content)
  }

  const previous = isClick ? recordClick(row, isOpen) : undefined
  if (previous) {
    if (previous.wasOpen) collapseAllDescendantsOfProject(row)
    else expandAllDescendantsOfProject(row)
    return
  }
  // Before the slide: letters typed during it need a place, and a caret that was put elsewhere meanwhile stays there.
  const placeCaret = () => {
    if (noFocus || platformFlags.mobileLayout || getCurrentlyFocusedContentOrInput()) return
    // Whoever has closed the list around his row is back there when he opens it again.
    if (!returnCaret() && !getWrittenItem()) focusNameAtOnce(row)
  }
  if (isOpen) {
    placeCaret()
    const content = getCurrentlyFocusedContent()
    if (content && getProject(content) !== row && holdsCaret(item)) {
      lendCaret()
      content.blur()
    }
    await animateCollapse(row)
    item.isExpanded = false
    await shell.rerenderApp()
  } else {
    item.isExpanded = true
    // The children must be there to slide.
    void shell.rerenderApp()
    placeCaret()
    await animateExpand(rowOf(item))
  }
  if (!noTrack) guides.fireTrackerEvent(isOpen ? "collapse" : "expand")
}

/** Also while rows slide: `setCaretInContent` would refuse then. */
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
