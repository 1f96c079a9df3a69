import type { UserId } from "../model/item-record"
import type { Item } from "./item"

/** Also the root of somebody else's list, with which a follower who may not share gets no share settings. */
export const isSharedList = (item: Item): boolean => Boolean(item.shared_info || item.isSharedRoot)

/** The items from this one upward that are shared, the nearest first. Only what is stored counts: mirrors may form a circle. */
function listsAround(item: Item): Item[] {
  const lists: Item[] = []
  for (let each: Item | undefined = item; each; each = each.pa) {
    if (isSharedList(each)) lists.push(each)
  }
  return lists
}

/** The shared lists that the item would enter below this parent: those around that which it isn't in. */
export function listsToEnter(item: Item, parent: Item): Item[] {
  const around = listsAround(item).map(({ identity }) => identity)
  return listsAround(parent).filter(({ identity }) => !around.includes(identity))
}

/** Below this parent the item would be in a shared list that it isn't in now. Mirrors elsewhere may show either of them. */
export const wouldShowToOthers = (item: Item, parent: Item): boolean =>
  listsToEnter(item.toDestination(), parent.toDestination()).length > 0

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

/** Strangers can read the list: a link proves nothing about who has it. */
const isOpenByLink = ({ shared_info: info, projectTree }: Item): boolean =>
  info ? info.isSharedViaUrl() : projectTree?.shareType === "url"

/**
 * Below this parent somebody could read the item who can't do so now. Only invitations to both lists prove that friends
 * share them: people enter and remove their names as they like, and some of those invited may not have come yet.
 */
export function wouldGainReaders(item: Item, parent: Item): boolean {
  const invitedTo = (list: Item) => list.shared_info?.getEmailInfos().map(({ email }) => email) ?? []
  const lists = listsAround(item)
  const readers = new Set(lists.flatMap(invitedTo))
  const hasOthers = (list: Item) => isOpenByLink(list) || invitedTo(list).some(email => !readers.has(email))
  return listsToEnter(item, parent.toDestination()).some(list => !lists.length || hasOthers(list))
}
