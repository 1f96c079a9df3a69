import { focusItemNameStart } from "../../../editor/caret"
import { hooks, ioc } from "../../../metal/registries"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { touchLayout } from "../../../org/ports/touch"
import { getAppState } from "../../../org/state/store"
import { parentIsBoard } from "../../classes/boards"
import { isCommentContainer } from "../../classes/comment-container"
import { tellAdded } from "../../classes/editing/create"
import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { getMainProjectTree } from "../../lookups/open-trees"
import { rowToEdit } from "../../screen/rows"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../undo/batches"
import { changeOutline } from "../../undo/change-outline"

export type CreationPosition = [parent: Item, priority: number]

declare module "../../../metal/keys" {
  interface HookValues {
    /** Where an item goes that is created after this one. */
    "item:create-after:position": Item
  }
  interface HookAnswers {
    "item:create-after:position": CreationPosition
  }
}

/**
 * After the zoomed item, a column, a backlink or an open parent, a new item is its first child. Comments alone make no
 * parent.
 */
export function registerCreationPosition(): void {
  const isShownInList = (child: Item) => !isCommentContainer(child) && isItemVisible(child, true)
  hooks.middleware("item:create-after:position", (item, next) => {
    const isOpenList = item.isVisuallyExpanded && item.children.some(isShownInList)
    return item.isCurrentItem || item.isBacklink || parentIsBoard(item) || isOpenList ? [item, 0] : next(item)
  })
}

export function getNextTreePositionToCreate(item: Item): CreationPosition {
  return hooks(
    "item:create-after:position",
    item,
    after => [after.parentOrThrow, after.priority + 1] as CreationPosition,
  )
}

/** Makes one empty item. The caller opens the batch and places the caret. */
export function createNewProjectReference(parent: Reference, priority: number): Reference | null {
  const item = parent.getItem()
  if (!item?.projectTree) return null
  const created = item.createUnder([{}], priority)[0]?.projectReference
  if (!created) return null
  trackItemCreated(created)
  return created
}

/** Makes an empty child and puts the caret into it. */
export function addChild(parent: Reference, priority = 0): Reference | null {
  if (!parent.canCreateChild()) return null
  // Another button, or the new row's bullet, may stand where the user has clicked.
  ignoreSecondClick()
  return changeOutline(() => {
    const created = createNewProjectReference(parent, priority)
    if (created) {
      tellAdded([created.getItem()!])
      focusName(created)
    }
    touchLayout.scrollCursorIntoViewIfNeeded()
    return created
  })
}

export function addItemToTopOfSelected(): Reference | null {
  const zoomed = getAppState().currentItem
  return zoomed && addChild(zoomed.projectReference)
}

/** Makes an item where one after `reference` goes. It leaves the batch open: the caller goes on in it and finishes it. */
export function createProjectReferenceAfter(
  reference: Reference,
  create: (parent: Reference, priority: number) => Reference | null = createNewProjectReference,
): Reference | null {
  const item = reference.getItem()
  if (!item) return null
  const [parent, priority] = getNextTreePositionToCreate(item)
  if (!parent.projectReference.canCreateChild()) return null
  const own = !isInOperationBatch()
  if (own) startOperationBatch()
  const created = create(parent.projectReference, priority)
  if (created) focusName(created)
  else if (own) finishOperationBatch()
  return created
}

export function trackItemCreated(reference: Reference): void {
  const keeper = ioc.maybe("keeper")
  if (!keeper) return
  const ancestors = reference.getItem()?.getAncestors() ?? []
  const isInSharedDocEmbedded = ancestors.some(ancestor => ancestor.isAddedSubtreePlaceholder())
  const isInSharedDocFromUser = ancestors.some(ancestor => ancestor.sharedInfo)
  const isInSharedDocURL = getMainProjectTree().isShared()
  keeper.track("Item: Created", {
    isInSharedDocEmbedded,
    isInSharedDocFromUser,
    isInSharedDocURL,
    isInSharedDoc: isInSharedDocEmbedded || isInSharedDocFromUser || isInSharedDocURL,
  })
}

export function focusName(reference: Reference): void {
  const item = reference.getItem()
  focusItemNameStart(item && rowToEdit(item))
}
