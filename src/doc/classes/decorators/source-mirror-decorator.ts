import { clipboard } from "../../../org/ports/clipboard"
import { view } from "../../../org/ports/view"
import { canDetachMirrorSubtrees } from "../../editing/size-limits"
import { findItemByProjectIdGlobally } from "../../trees/lookups"
import { beingDeleted } from "../being-deleted"
import type { Item, ItemDecorator } from "../item"

/**
 * What an original does for its mirrors. Deleted in one place, it lives on in another: it exchanges places with one of
 * its mirrors, and the mirror goes.
 */
export class SourceMirrorDecorator implements ItemDecorator {
  static readonly lazy = true
  readonly featureId = "sourceMirror"
  private lastCandidate?: Item

  constructor(public item: Item) {}

  /** The item has no mirrors. */
  static isIdle({ metadata: { mirror, virtualRootIds } }: Item): boolean {
    return !mirror?.mirrorRootIds && !virtualRootIds
  }

  get mirrorRootItems(): Item[] {
    if (SourceMirrorDecorator.isIdle(this.item)) return []
    const ids = Object.keys(this.item.metadata.mirrorMetadata?.mirrorRootIds ?? {})
    return ids.flatMap(id => findItemByProjectIdGlobally(id) ?? [])
  }

  isMirror(): boolean {
    return this.mirrorRootItems.length > 0
  }

  beforeDelete(): boolean {
    const skipsChildren = this.item.beforeDelete()
    // What is below the item has left the deleted part of the outline with it.
    return this.getCandidateAndSwap() ? true : skipsChildren
  }

  applyLocalDelete(): void {
    const candidate = this.getCandidateAndSwap()
    if (candidate) candidate.applyLocalDelete()
    else this.item.applyLocalDelete()
  }

  toPastable(): Item {
    return clipboard.isCut() && this.lastCandidate ? this.lastCandidate : this.item.toPastable()
  }

  /** A copy of an item that has mirrors is one more mirror. */
  copyProjectTree(): Item {
    return this.mirrorRootItems.length ? this.item.mirrorProjectTree() : this.item.copyProjectTree()
  }

  /** Leaves an independent copy here and answers it, or the item itself when the copy would be too large. */
  unmirror(): Item {
    const item = this.held
    if (!canDetachMirrorSubtrees([item])) return item
    const [copy] = item.parentOrThrow.createUnder([item.duplicateProjectTree()], item.priority)
    if (!copy) return item
    copy.syncWith(item)
    this.applyLocalDelete()
    return copy
  }

  private get held(): Item {
    return this.item.identity.asHeld
  }

  private getCandidateAndSwap(): Item | undefined {
    const candidate = this.getMirrorRootCandidate()
    if (!candidate) return undefined
    this.lastCandidate = candidate
    this.held.swap(candidate)
    this.held.syncWith(candidate)
    return candidate
  }

  /** A mirror that stays when the item, and all else that is being deleted, goes. */
  private getMirrorRootCandidate(): Item | undefined {
    const mirrors = this.mirrorRootItems
    if (!mirrors.length) return undefined
    const selectedIds = new Set(view.getSelectedItems().map(item => item.toSource().id))
    const stays = (item: Item) => item.id !== this.item.id && !selectedIds.has(item.id) && !beingDeleted.has(item.id)
    const reference = this.held.projectReference
    return mirrors.find(
      mirror =>
        reference.childrenAreInSameTree(mirror.projectReference) && [mirror, ...mirror.getAncestors()].every(stays),
    )
  }
}
