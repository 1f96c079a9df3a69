import { cannedNotices, NoticeType, showNotice } from "../../../../org/messages"
import { copyMirrorLinks } from "../../../text/clipboard"
import { getProjectReferencesFromDomProjects } from "../../../trees/lookups"
import { keepRowsInView } from "../../../ui/pointer"
import { indentOrOutdent, moveProjectsUpOrDown } from "../../items"
import { filterReadOnlyProjects, type Row } from "../../rows"
import { getSelectedProjectElements } from "../../selection"

/** Runs an action on the selected rows that may be changed. */
function onSelection(action: (rows: Row[]) => void) {
  return (event: KeyboardEvent): void => {
    event.preventDefault()
    const rows = filterReadOnlyProjects(getSelectedProjectElements(), true)
    if (rows.length) action(rows)
  }
}

export const indentSelection = onSelection(rows => indentOrOutdent(rows, "indent", true))
export const outdentSelection = onSelection(rows => indentOrOutdent(rows, "outdent", true))

export const moveSelection = (direction: "up" | "down") =>
  onSelection(rows => {
    const references = getProjectReferencesFromDomProjects(rows)
    moveProjectsUpOrDown(rows, direction, true)
    keepRowsInView(references)
  })

/** The next paste makes mirrors of the selected items. */
export function copyMirrorsOfSelectedItems(event?: Event): void {
  event?.preventDefault()
  const rows = getSelectedProjectElements()
  if (!rows.length) return
  copyMirrorLinks(rows)
  showNotice(cannedNotices.mirrorCopiedNotice, NoticeType.mirrorUrlCopied, 30_000)
}
