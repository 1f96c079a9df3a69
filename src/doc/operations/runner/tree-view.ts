import type { Item } from "../../classes/item"
import type { ItemSharedInfo } from "../../model/item-shared-info"
import { isVirtualProjectId } from "../../model/virtual-ids"
import { type OutlineView, pathOf } from "../../rules/outline-view"
import type { ProjectTree } from "../../trees/project-tree"

/**
 * Answers the rules from a tree's items. It reads the stored links (`pa`, `ch`, `shared_info`): the properties of the
 * same meaning lead on into other trees and to the originals of mirrors, which the service knows nothing of.
 */
export function treeView(tree: ProjectTree): OutlineView {
  // What a mirror shows is made by the page: the service knows no such ids.
  const findLive = (id: string) => (isVirtualProjectId(id) ? undefined : tree.getItemById(id))
  const findDeleted = (id: string) => (isVirtualProjectId(id) ? undefined : tree.getDeletedItemById(id))
  const find = (id: string) => findLive(id) ?? findDeleted(id)
  const parentOf = (id: string) => find(id)?.pa?.id ?? null
  return {
    isFollowed: tree.isShared(),
    isLive: id => findLive(id) !== undefined,
    parentOf,
    pathOf: id => pathOf(id, { parentOf }),
    childrenOf: id => find(id)?.ch.map(child => child.id) ?? [],
    isPlaceholder: id => Boolean(find(id)?.as),
    record(id) {
      const item = find(id)
      return item && { nm: item.nm, no: item.no, metadata: item.identity.ownMetadata }
    },
    deletedWith: id => (tree.getItemById(id) ? null : deletedWith(tree, id)),
    standsFor: shareId =>
      (tree.getSharedProjectByShareId(shareId) ?? tree.getSharedSubtreePlaceholder(shareId))?.id ?? null,
    shareOf(id) {
      const info: ItemSharedInfo | null | undefined = find(id)?.shared_info
      return info ? { byLink: info.isSharedViaUrl(), emails: info.getEmailInfos().map(({ email }) => email) } : null
    },
  }
}

/**
 * A deleted item still stands among its parent's children when it went along with the parent. Another one may have been
 * made and deleted under the parent's id since: it doesn't have the child.
 */
function deletedWith(tree: ProjectTree, id: string): string | null {
  let item: Item | undefined = tree.getDeletedItemById(id)
  for (let parent = item?.pa; item && parent; parent = item.pa) {
    if (!tree.getDeletedItemById(parent.id)?.ch.includes(item)) break
    item = parent
  }
  return item?.id ?? null
}
