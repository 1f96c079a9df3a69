import { reportLog } from "../../../org/errors/report"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import { ItemMetadata } from "../../model/item-metadata"
import { isVirtualProjectId } from "../../model/virtual-ids"
import { hasOwnContent } from "../../rules/own-content"
import type { ProjectTree } from "../../trees/project-tree"
import type { Item } from "../item"
import { itemFactory } from "../item-factory"
import type { ItemClass } from "../project-tree-object"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"
import { BacklinkMirrorItem, BacklinkSubItem, BacklinksRootItem } from "./backlink-items"
import { EmbeddedRootItem } from "./embedded-root-item"
import { MirrorItem } from "./mirror-item"
import { MirrorSubItem } from "./mirror-sub-item"
import { NestedSharedSubtreePlaceholder, SharedSubtreePlaceholder } from "./shared-subtree-placeholder"

/**
 * Makes an item of the type that its record asks for. An item comes back as it is, unless it is to be registered: then a
 * new one takes its place in its parent and in its tree.
 */
export function assignType(value: any, register = false, parent?: Item): Item {
  const former: Item | undefined = "identity" in value ? value : undefined
  if (former && !register) return former

  const record = former?.identity ?? value
  const metadata = ItemMetadata.from(record.ownMetadata ?? record.metadata)
  // Only where there are some: a further field makes a record larger, and the start sees a hundred thousand.
  if (!former && record.metadata) record.metadata = metadata
  const item = create(record, metadata, parent)
  if (former && !item.isOriginalNotFound) replace(former, item)
  if (item.identity instanceof SharedSubtreePlaceholder) {
    item.projectTree?.registerAddedSharedSubtreePlaceholder(item)
  }
  return item
}

function create(record: any, metadata: ItemMetadata, parent?: Item): Item {
  try {
    return itemFactory.create(typeFor(record, metadata), record, undefined, undefined, parent)
  } catch (error) {
    reportLog(`couldn't resolve type for item with id ${record.id}, ${error}`)
    console.error(`couldn't resolve type for item with id ${record.id}`)
    console.error(error)
  }
  try {
    // A plain item keeps all that the record holds, for the next snapshot of the outline, which is made from the items.
    return itemFactory.create(itemFactory.defaultClass, record, undefined, undefined, parent)
  } catch {
    return DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT
  }
}

function typeFor(record: any, metadata: ItemMetadata): ItemClass {
  if (record.as) return showsSharedTrees(record.pt) ? SharedSubtreePlaceholder : NestedSharedSubtreePlaceholder
  if (record.isSharedRoot) return EmbeddedRootItem
  if (hasOwnContent(record, metadata)) return itemFactory.defaultClass
  if (metadata.isReferencesRoot) return BacklinksRootItem
  if (hasOwnChildren(record)) return itemFactory.defaultClass
  if (metadata.backlink && Object.keys(metadata.backlink).length === 2) return BacklinkMirrorItem

  const { originalId, isMirrorRoot, isMirrorSubRoot } = metadata.mirror ?? metadata
  if (!originalId && !isMirrorRoot) return itemFactory.defaultClass
  const isVirtual = isVirtualProjectId(record.id)
  if (originalId && findItemByProjectIdGlobally(originalId)?.metadata.isReferencesRoot) return BacklinkSubItem
  if ((isMirrorRoot && !isMirrorSubRoot) || (originalId && !isVirtual)) return MirrorItem
  if (isVirtual && originalId) return MirrorSubItem
  return itemFactory.defaultClass
}

const hasOwnChildren = ({ ch }: { ch?: { id: string }[] }): boolean => !!ch?.[0] && !isVirtualProjectId(ch[0].id)

/** Only the user's own outline shows lists of others. Those in a shared list were shared with somebody else. */
function showsSharedTrees(tree: ProjectTree | undefined = getMainProjectTreeIfReady()): boolean {
  return !!tree?.isMainProjectTree && !tree.isShared()
}

function replace(former: Item, item: Item): void {
  const siblings = former.parent?.ch
  const place = former.priority
  if (siblings?.[place]?.id === former.id) siblings[place] = item
  for (const child of item.ch) child.pa = item
  item.projectTree?.setItemById(item.id, item)
}
