import { hooks } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { wouldShowToOthers } from "../../classes/readers"
import type { Reference } from "../../classes/reference"
import { holdsCaret, notePlace, returnTo } from "../../commands/caret"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { isOnlyDate } from "../../text/kinds/date-text"
import { changeOutline } from "../../undo/change-outline"
import { redirectSteps } from "../../undo/undo"
import { isOthers } from "./today-entry"

/** The entries that this device has made, until the service has them. */
const made: Reference[] = []

export const noteMadeEntry = (entry: Item): void => void made.push(entry.projectReference)

/** Who was offline for days may have closed the page meanwhile. Rows of his own that bear the same name stay apart. */
export function noteUnsentEntries(): void {
  const { dailyNotes } = getMainProjectTree().rootProject.metadata
  const rows = findItemByProjectIdGlobally(dailyNotes?.id ?? "")?.children ?? []
  rows.filter(row => isOnlyDate(row.name) && isUnsent(row)).forEach(noteMadeEntry)
}

function isUnsent({ id, projectTreeOrThrow: tree }: Item): boolean {
  return tree
    .getUnsavedOperationList()
    .some(({ type, data }) => type === "bulk_create" && data.project_trees!.includes(id))
}

/**
 * Other devices may have made entries for the same days while this one slept or was offline, or in the same second. The
 * notes of a day would be in two places.
 *
 * Only the later device moves its lines, or each would delete the other's entry. An entry is made as the first child, so
 * the earliest one stands last, and stays: those between are about to go, too. A fresh copy of the outline may hold one
 * that came later. What was written alone doesn't join an entry that was shared meanwhile.
 */
export function joinEarlierEntries(): void {
  for (const reference of made.splice(0)) {
    const own = reference.getItem()
    const isSame = (each: Item) => each.name.trim() === own?.name && !isOthers(each) && !wouldShowToOthers(own, each)
    const earliest = own?.siblings.slice(own.priority + 1).findLast(isSame)
    if (own && earliest) joinEntry(own, earliest)
    else if (own && isUnsent(own)) made.push(reference)
  }
}

function joinEntry(own: Item, earliest: Item) {
  const join = () => {
    if (own.note) earliest.applyLocalEdit(null, earliest.note ? `${earliest.note}\n${own.note}` : own.note)
    const lines = own.children.filter(line => !isEmpty(line) || holdsCaret(line))
    if (lines.length) earliest.moveUnder(lines, earliest.children.length)
    if (own.isExpanded) earliest.isExpanded = true
    own.applyLocalDelete()
  }
  // Whoever has zoomed into the entry would be left without a page.
  const place = own.isCurrentItem ? notePlace() : undefined
  if (own.isCurrentItem) earliest.projectReference.navigateTo()
  changeOutline(join, { undoStep: "none", behindUser: true })
  redirectSteps(own.projectReference, earliest.projectReference)
  if (place) returnTo(place)
}

const isEmpty = (line: Item) =>
  hooks("item:is-empty", line, line.nameContentText.isBlank() && !line.hasNote && !line.children.length)
