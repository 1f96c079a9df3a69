import type { UserId } from "../model/item-record"
import type { Item } from "./item"

/** The items from this one upward that are shared, the nearest first. Only what is stored counts: mirrors may form a circle. */
export function listsAround(item: Item): Item[] {
  const lists: Item[] = []
  for (let each: Item | undefined = item; each; each = each.pa) {
    if (each.shared_info || each.isSharedRoot) lists.push(each)
  }
  return lists
}

/**
 * Whether somebody can read the item, as far as this page knows. Whoever may write in a list has entered his name there.
 * Those who only read have not, so a list that a link opens for reading, or that the user can only read himself, counts as
 * open to all.
 */
export function mayRead(user: UserId | undefined, item: Item): boolean {
  if (user === item.projectTree?.userId) return true
  return listsAround(item).some(({ shared_info: info, metadata: { participants }, ownerId, projectTree }) => {
    if (ownerId === user) return true
    const hasEntered = participants?.[String(user)] !== undefined
    if (!info) return hasEntered || projectTree?.isReadOnly()
    const linkLevel = info.getUrlSharingPermissionLevel()
    return linkLevel === 1 || (linkLevel && hasEntered) || info.getEmailInfos().some(({ user_id }) => user_id === user)
  })
}

/**
 * Whoever reads what stands below the item, as far as this page knows, can read the other one, too. Only for items that are
 * shared already: those who write in a list could take their names out of it.
 */
export function allMayRead(place: Item, item: Item): boolean {
  return listsAround(place).every(({ shared_info: info, metadata: { participants }, ownerId }) => {
    const isOpenToAll = info?.getUrlSharingPermissionLevel() === 1
    const invited = info?.getEmailInfos().map(({ user_id }) => user_id) ?? []
    const readers = [ownerId, ...Object.keys(participants ?? {}).map(Number), ...invited]
    return (isOpenToAll ? [undefined] : readers).every(user => mayRead(user, item))
  })
}
