import { clipboard } from "../../../org/ports/clipboard"
import { replaceByCopy } from "../editing/copy"
import { isBeingDeleted } from "../editing/delete"
import { canDetachMirrorSubtrees } from "../editing/size-limits"
import type { Item, ItemDecorator } from "../item"
import { findAttached } from "../mirrors/attach"
import { wouldGainReaders } from "../readers"

/**
 * What an original does for its mirrors. Deleted in one place, it lives on in another: it exchanges places with one of
 * its mirrors, and the mirror goes.
 */
export class SourceMirrorDecorator implements ItemDecorator {
  static readonly lazy = true
  readonly featureId = "sourceMirror"
  /** The mirror that was deleted last in the item's stead. */
  lastCandidate?: Item

  constructor(public item: Item) {}

  /** The item has no mirrors. */
  static isIdle({ metadata: { mirror, virtualRootIds } }: Item): boolean {
    return !mirror?.mirrorRootIds && !virtualRootIds
  }

  get mirrorRootItems(): Item[] {
    return SourceMirrorDecorator.isIdle(this.item) ? [] : findAttached(this.item)
  }

  isMirror(): boolean {
    return this.mirrorRootItems.length > 0
  }

  /** Cutting a mirrored item deletes a mirror in its stead: that one is pasted, unless the item was cut later, too. */
  toPastable(): Item {
    const livesOn = this.item.identity.valid
    return clipboard.isCut() && livesOn && this.lastCandidate ? this.lastCandidate : this.item.toPastable()
  }

  /**
   * A copy of an item that the user has mirrored is one more mirror. Where only others have, he expects a copy: what he
   * writes in it would stand in their list. A mirror of a deleted item would show nothing.
   */
  copyProjectTree(): Item {
    const isOwn = (mirror: Item) => (mirror.cb ?? mirror.ownerId) === mirror.projectTree?.userId
    const isMirrored = this.item.identity.valid && this.mirrorRootItems.some(isOwn)
    return isMirrored ? this.item.mirrorProjectTree() : this.item.copyProjectTree()
  }

  /** Leaves an independent copy here and answers it, or the item itself when the copy would be too large. */
  unmirror(): Item {
    return canDetachMirrorSubtrees([this.held]) ? replaceByCopy(this.held) : this.held
  }

  /** Answers the mirror that now stands in the item's place. There is none when all of them go with the item. */
  exchangeWithMirror(): Item | undefined {
    const { held } = this
    const reference = held.projectReference
    const mirror = this.mirrorRootItems.find(
      each =>
        reference.childrenAreInSameTree(each.projectReference) &&
        !isBeingDeleted(each) &&
        !wouldGainReaders(held, each.parentOrThrow),
    )
    if (!mirror) return undefined
    this.lastCandidate = mirror
    held.swap(mirror)
    held.syncWith(mirror)
    return mirror
  }

  private get held(): Item {
    return this.item.identity.asHeld
  }
}
