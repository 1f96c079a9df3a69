import { view } from "../../../org/ports/view"
import { isFeatureOn } from "../../features/feature"
import { getMainProjectTree } from "../../lookups/open-trees"
import { deleteItems } from "../editing/delete"
import type { Item, ItemDecorator, NewItem } from "../item"
import { findAttached, tellOriginalsOnce } from "../mirrors/attach"
import { wouldShowToOthers } from "../readers"
import { findLinkedItems, mayLinkToItems } from "./linked-items"

/** Lists an item under each item that it links to, as a backlink there, and keeps those lists up to date. */
export class BacklinksDecorator implements ItemDecorator {
  static readonly lazy = true
  readonly featureId = "bdl"
  private deletedBacklinks?: Item[]

  constructor(public item: Item) {}

  static matches(item: Item): boolean {
    return !item.metadata.isReferencesRoot
  }

  /** Nothing links to the item or from it, and it isn't about to. */
  static isIdle({ metadata, nm, no }: Item, operation: string): boolean {
    if (operation === "applyLocalEdit" || metadata.mirror?.backlinkMirrorRootIds) return false
    return !mayLinkToItems(nm) && !mayLinkToItems(no)
  }

  afterCreate(): boolean {
    this.syncReferences()
    return this.item.afterCreate()
  }

  applyLocalEdit(...change: Parameters<Item["applyLocalEdit"]>): unknown {
    const [name = null, note = null] = change
    if (name !== null || note !== null) tellOriginalsOnce(() => this.syncReferences(name, note))
    return this.item.applyLocalEdit(...change)
  }

  beforeDelete(): boolean {
    this.deletedBacklinks = this.backlinks
    deleteItems(this.deletedBacklinks)
    return this.item.beforeDelete()
  }

  afterUndelete(restore = false): boolean {
    if (restore) {
      for (const backlink of this.deletedBacklinks ?? []) {
        // It may be back already, and what the item links to may have been deleted meanwhile.
        if (!backlink.valid && backlink.pa?.valid) backlink.undelete()
      }
      this.deletedBacklinks = undefined
    }
    return this.item.afterUndelete(restore)
  }

  /** Lists the source under this item. */
  createBacklinkItem(source: Item): Item | undefined {
    const mirror = source.mirrorProjectTree()
    mirror.metadata.backlink = { sourceID: source.id, targetID: this.item.id }
    return this.getOrCreateBacklinkRoot()?.createUnder([mirror], 0)?.[0]
  }

  getOrCreateBacklinkRoot(): Item | undefined {
    const { children } = this.item
    const root: NewItem & { expanded: boolean } = { metadata: { isReferencesRoot: true }, expanded: false }
    // A shared list calls itself what others like.
    const isOwn = (child: Item) => child.isBacklinkRoot && !wouldShowToOthers(this.item, child)
    return children.find(isOwn) ?? this.item.createUnder([root], children.length)?.[0]
  }

  private get backlinks(): Item[] {
    return findAttached(this.source, "backlinkMirrorRootIds")
  }

  private get source(): Item {
    return this.item.identity.asHeld.toSource()
  }

  private syncReferences(name: string | null = null, note: string | null = null): void {
    if (!isFeatureOn("bdl")) return
    const { source } = this
    const missing = new Map(
      findLinkedItems(`${name ?? source.name} ${note ?? source.note}`).map(target => [target.id, target]),
    )
    for (const entry of this.backlinks) {
      const backlink = entry.identity.ownMetadata.backlink
      if (backlink?.sourceID !== source.id) continue
      // Whoever writes in the entry goes on there.
      if (missing.delete(backlink.targetID) || view.onceLeft(entry, () => this.syncReferences())) continue
      if (entry.isCurrentItem) view.navigate(getMainProjectTree().getRootProject().projectReference)
      entry.applyLocalDelete()
    }
    for (const target of missing.values()) {
      // Somebody else's list that the user may only read can't take the entry.
      if (!target.childrenAreInReadOnlyTree) new BacklinksDecorator(target).createBacklinkItem(source)
    }
  }
}
