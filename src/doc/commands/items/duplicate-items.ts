import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { changeOutline } from "../../undo/change-outline"
import { addToSelection, clearItemSelection } from "../selection"

type Copy = (parent: Item, items: Item[], priority: number) => Item[]

/**
 * Puts copies under the parent. Nothing happens for backlinks, nor where the parent takes no children. Who has them
 * selected ends the step himself, since that brings back the former selection.
 */
export function duplicate(
  references: Reference[],
  parent: Reference,
  priority: number,
  select = false,
): Reference[] | undefined {
  if (references.some(reference => reference.getItem()?.isBacklinkRoot)) return undefined
  return copy(references, parent, priority, select, (target, items, at) => target.duplicateUnder(items, at, true))
}

/** Puts live copies under the parent: each shows the item it was made from. */
export function mirror(references: Reference[], parent: Reference, priority: number, select = false): Reference[] {
  return copy(references, parent, priority, select, (target, items, at) => target.mirrorUnder(items, at))
}

function copy(references: Reference[], parent: Reference, priority: number, select: boolean, make: Copy): Reference[] {
  const target = parent.getItem()
  if (!target || !parent.canCreateChild()) return []
  return changeOutline(() => {
    const items = references.flatMap(reference => reference.getItem() ?? [])
    const copies = make(target, items, priority)
    if (select && copies.length) {
      clearItemSelection()
      addToSelection(copies)
    }
    return copies.map(item => item.projectReference)
  })
}
