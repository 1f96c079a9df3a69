import { focusItemNameEnd } from "../../../editor/caret"
import { hooks, ioc } from "../../../metal/registries"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getProjectReferenceFromElement, rowToEdit } from "../../screen/rows"
import type { ContentText } from "../../text/content-text"
import { changeOutline } from "../../undo/change-outline"
import { MirrorUrlParser } from "../identifiers/mirror-link"
import { getNextTreePositionToCreate } from "./create-item"
import { mirror } from "./duplicate-items"

/**
 * Turns a mirror link that was put into an item's text into a mirror, which takes the item's place if the link `isAlone`
 * there. False when there is nothing to mirror, so that the text stays; nothing when the item would mirror itself.
 */
export function extractUrlAndMirrorItem(element: Element, link: ContentText, isAlone: boolean): boolean | undefined {
  const target = getProjectReferenceFromElement(element).getItem()
  const id = new MirrorUrlParser(link).getIdToMirrorFromMirrorUrl()
  const linked = id ? findItemByProjectIdGlobally(id) : null
  if (!target || !linked) return false

  // Whatever else the item holds would be lost with it.
  const isEmpty = !target.children.length && target.noteContentText.isBlank() && !target.sharedInfo
  const replaces = isAlone && hooks("item:is-empty", target, isEmpty)
  if (replaces && target.toDestination().id === linked.toDestination().id) {
    ioc("dialogs").showAlert("Cannot mirror an item into itself", "Error")
    return undefined
  }
  return changeOutline(() => {
    const [parent, priority] =
      replaces && target.parent
        ? ([target.parent, Math.max(target.priority, 0)] as const)
        : getNextTreePositionToCreate(target)
    const wasZoomed = target.isCurrentItem
    // The mirror comes first: if it can't be made, the item with the link is still there.
    const [created] = mirror([linked.projectReference], parent.projectReference, priority)
    if (!created) return false
    if (replaces) {
      if (wasZoomed) created.navigateTo()
      target.toSource().applyLocalDelete()
    }
    // At once: the next key is meant for the mirror.
    const item = created.getItem()
    focusItemNameEnd(item && rowToEdit(item))
    return true
  })
}
