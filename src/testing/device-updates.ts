/*
 * Walks the main outline from its root and compares the counters held for an item with totals
 * rebuilt from its subtree. Each call returns the unread items it found, so a parent's total is
 * its own state plus what its children handed up. Mismatches gather in one list shared by the
 * whole walk.
 */
import type { Item } from "../doc/classes/item"
import { isMirror } from "../doc/classes/mirrors/is-mirror"
import { CHANGE_GROUPS, type ChangeGroup, canHaveUpdates } from "../doc/collaboration"
import { getMainProjectTree } from "../doc/lookups/open-trees"
import { counterOfAll, mentionsCountToShow, updatesCountToShow } from "../doc/plugins/updates/counters"
import { isFormerPlace } from "./device-screen"

/** The items whose counters differ from a recount that asks each item alone, and shares no code with them. */
export function findWrongCounts(): string[] {
  const faults: string[] = []
  const recount = (shown: Item): Item[] => {
    // An empty list here leaves the whole subtree out of the totals of its ancestors too.
    if (isMirror(shown) || shown.isBacklinkRoot || (shown.as && !shown.added_subtree) || isFormerPlace(shown)) return []
    const item = shown.toDestination()
    const unread = [...(isUnread(item, CHANGE_GROUPS.all) ? [item] : []), ...item.ch.flatMap(recount)]
    const mentions = unread.filter(each => isUnread(each, CHANGE_GROUPS.mentionsOfMe))
    // An item unread in both groups counts as a mention only: of three unread items with one
    // mention among them, the line begins "2 1".
    const updates = unread.filter(each => isUnread(each, CHANGE_GROUPS.updates) && !mentions.includes(each))
    // Ids are sorted on both sides, so a different order alone is no fault.
    const due = `${updates.length} ${mentions.length} ${unread.map(({ id }) => id).sort()}`
    const held = `${updatesCountToShow(item)} ${mentionsCountToShow(item)} ${counterOfAll(item).allUnread().sort()}`
    if (held !== due) faults.push(`${item.nm} counts ${held}, not ${due}`)
    return unread
  }
  recount(getMainProjectTree().rootProject)
  return faults
}

function isUnread(item: Item, group: ChangeGroup): boolean {
  return canHaveUpdates(item) && group.some(kind => kind.hasValidUnreadMetadata(item))
}
