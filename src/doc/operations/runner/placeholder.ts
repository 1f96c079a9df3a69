import { ioc } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { getSharedProjectTreeByShareId } from "../../lookups/find-items"
import type { ProjectTree } from "../../trees/project-tree"
import { setAddedSubtree } from "../item-data"
import type { Apply } from "./apply"
import { getItemByIdOrThrow } from "./find-item"
import { runHook } from "./notify"

/** Turns an empty item into the place where another user's shared list is shown. */
export const applyMakeSharedSubtreePlaceholderOperation: Apply<"make_shared_subtree_placeholder"> = (
  { projectid, added_shared_project_share_id: shareId },
  { tree },
) => {
  const item = getItemByIdOrThrow(tree, projectid)
  item.as = shareId
  const placeholder = retype(item)
  const sharedTree = getSharedProjectTreeByShareId(shareId)
  if (sharedTree) setAddedSubtree(placeholder, sharedTree)
  tree.registerAddedSharedSubtreePlaceholder(placeholder)
  placeholder.markChanged()
  runHook("operation:make-shared-subtree-placeholder", { placeholder })
  return null
}

/**
 * Makes a placeholder an empty item again, before remote changes are applied under it. The type has no inverse, since
 * a user can't undo it.
 */
export function unmakePlaceholder(tree: ProjectTree, id: string): void {
  const placeholder = getItemByIdOrThrow(tree, id, true)
  tree.registerRemovedSharedSubtreePlaceholder(placeholder)
  placeholder.as = undefined
  placeholder.added_subtree = undefined
  retype(placeholder).markChanged()
}

/** Gives the item the type that its fields ask for now: a new object in the place of the old one. */
function retype(item: Item): Item {
  return ioc("item:assign-type")(item, true)
}
