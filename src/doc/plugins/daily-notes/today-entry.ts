import type { Item } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { wouldShowToOthers } from "../../classes/readers"
import { datesInMarkup, isSameDay } from "../../dates/date-range"
import { DateComponents, dateAttributesToResult } from "../../text/kinds/date-text"

/** Others may give today's date to what was shared today: an entry that is the user's alone comes first. */
export function findTodayEntry(item: Item): Item | undefined {
  const today = DateComponents.ofDay(new Date())
  const isToday = ({ name }: Item) =>
    datesInMarkup(name).some(date => isSameDay(dateAttributesToResult(date).start, today))
  const entries = item.children.filter(child => isToday(child) && !isOthers(child))
  return entries.find(entry => !wouldShowToOthers(item, entry)) ?? entries[0]
}

/**
 * A followed list, a mirror of what is in one, or a shared entry of a former day may get any date from others, and with it
 * the day's notes. Comments may, too, which take no lines.
 */
export function isOthers(entry: Item): boolean {
  if (entry.isReadOnly() || entry.layoutMode === "cmnt-c" || entry.isAddedSubtreePlaceholder()) return true
  const { ct = 0, parent, projectTreeOrThrow: tree } = entry
  const isNew = !isMirror(entry) && tree.clientTimestampToDate(ct).toDateString() === new Date().toDateString()
  return !isNew && parent !== null && wouldShowToOthers(parent, entry)
}
