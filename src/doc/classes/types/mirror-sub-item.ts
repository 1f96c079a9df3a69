import { ioc } from "../../../metal/registries"
import { suffixFromVirtualId } from "../../model/virtual-ids"
import { canDetachMirrorSubtrees } from "../editing/size-limits"
import type { Item } from "../item"
import type { ItemInfo } from "../item-info"
import { findAgain, findLastInMirrorChain, isStoredMirrorRoot } from "../mirrors/chain"
import { PATH_PIECE_LENGTH } from "../mirrors/children"
import { MirrorItem } from "./mirror-item"

/** An item inside a mirror. It stands for one in the original's subtree, which may itself be a mirror. */
export class MirrorSubItem extends MirrorItem {
  declare private shownItem?: Item
  declare private circular?: boolean

  /** The item in the original's subtree: a plain one, or a mirror root in the place where it is stored. */
  findMirrorRootOrOriginal(): Item {
    const known = this.shownItem
    if (known?.projectTree?.isDefunct === false) {
      const current = findAgain(known)
      if (current && current !== known) this.shownItem = current
      return this.shownItem!
    }
    const found = findLastInMirrorChain(this, item => !isStoredMirrorRoot(item))
    if (!found.isOriginalNotFound) this.shownItem = found
    return found
  }

  /** What is deleted, moved or copied in this item's place. */
  override toSource(): Item {
    return this.findMirrorRootOrOriginal().toSource()
  }

  /** A cut item comes back itself, also when it was cut inside a mirror. */
  override toPastable(): Item {
    return this.toSource().toPastable()
  }

  override isDisplayable(): boolean {
    return this.toSource().isDisplayable()
  }

  /** Only where it stands for a mirror: all others show as plain items. */
  override isMirror(): boolean {
    return this.toSource().isMirror()
  }

  override get isBacklinkRoot(): boolean {
    return this.toSource().isBacklinkRoot
  }

  override get isBacklink(): boolean {
    return this.toSource().isBacklink
  }

  /** The way here has passed the same item three times: the mirror lies inside what it shows. */
  override get isCircular(): boolean {
    this.circular ??= repeatsThreeTimes(suffixFromVirtualId(this.id))
    return this.circular
  }

  // It has no record that could be attached to an original.

  override beforeDelete(): boolean {
    return false
  }

  override afterCreate(): boolean {
    return false
  }

  override applyLocalShare(): Item {
    return this.toSource().applyLocalShare()
  }

  override mirrorProjectTree(): Item {
    return this.toSource().mirrorProjectTree()
  }

  override copyProjectTree(): Item {
    return this.toSource().copyProjectTree()
  }

  /** Detaches the mirror that this item stands for, and answers the item that now stands here. */
  override unmirror(): Item {
    const item = this.asHeld
    if (!canDetachMirrorSubtrees([this.original])) return item
    const { priority, parentOrThrow: parent } = this
    ioc("detach-mirror")(this.toSource())
    parent.refresh()
    return parent.children[priority]?.syncSubtree(item) ?? item
  }

  override info(): ItemInfo {
    const info = this.toSource().info() as ItemInfo
    return { ...info, itemTypeName: `${info.itemTypeName}<-mirror` }
  }
}

function repeatsThreeTimes(path: string): boolean {
  const counts = new Map<string, number>()
  for (let start = 0; start < path.length; start += PATH_PIECE_LENGTH) {
    const piece = path.slice(start, start + PATH_PIECE_LENGTH)
    const count = (counts.get(piece) ?? 0) + 1
    if (count === 3) return true
    counts.set(piece, count)
  }
  return false
}
