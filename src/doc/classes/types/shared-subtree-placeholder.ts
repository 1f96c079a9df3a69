import { notifyContentsAreVisibleMayHaveChanged } from "../../lookups/visible-contents"
import type { ItemRecord } from "../../model/item-record"
import type { MetadataPatch } from "../../model/metadata-patch"
import type { ContentText } from "../../text/content-text"
import type { ProjectTree } from "../../trees/project-tree"
import type { Item, NewItem } from "../item"
import type { ItemInfo } from "../item-info"
import { ProjectItem } from "../project-item"
import type { ItemClass } from "../project-tree-object"
import { DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT } from "../sentinels"

/** Stands in the main tree where a list that another user shares is shown. */
export class SharedSubtreePlaceholder extends ProjectItem {
  /** The root of the shared tree, or a stand-in while that tree isn't open. */
  placeholdersToSubtrees(): Item {
    if (!this.as) return this
    return this.addedSubtree?.getRootProject() ?? DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT
  }

  override toDestination(): Item {
    return this.placeholdersToSubtrees()
  }

  get addedSubtree(): ProjectTree | null {
    return this.added_subtree ?? null
  }

  override get children(): Item[] {
    return this.placeholdersToSubtrees().ch
  }

  override set children(children: Item[]) {
    super.children = children
  }

  override get treeForChildren(): ProjectTree | null {
    return this.addedSubtree
  }

  override isReadOnly(): boolean {
    return this.childrenAreInReadOnlyTree
  }

  override isAddedSubtreePlaceholder(): boolean {
    return true
  }

  override isEmbedded(): boolean {
    return true
  }

  /**
   * A list that was added again while the deletion of its former place was undone has two places, until the service
   * drops one of them. It shows in the place that came last.
   */
  override get isPotentiallyVisible(): boolean {
    const shownIn = this.as ? this.projectTree?.getSharedSubtreePlaceholder(this.as) : undefined
    return (!shownIn || shownIn.id === this.id) && this.toDestination().isPotentiallyVisible
  }

  override createUnder(newItems: (ItemRecord | NewItem | Item)[], priority: number): Item[] {
    if (!this.addedSubtree) throw new Error("Trying to create child of dangling placeholder.")
    return super.createUnder(newItems, priority)
  }

  override applyLocalShare(): Item {
    return this.toDestination().applyLocalShare()
  }

  override applyLocalEdit(
    name: string | null = null,
    note: string | null = null,
    metadataPatches: MetadataPatch[] = [],
    metadataInversePatches: MetadataPatch[] = [],
  ): unknown {
    const root = this.toDestination()
    return root.projectTreeOrThrow.applyLocalEdit(root, name, note, metadataPatches, metadataInversePatches)
  }

  override get inDom(): boolean {
    return super.inDom
  }

  override set inDom(inDom: boolean) {
    this.in_dom = inDom || undefined
    // Tells sync whether the list is on the page: one that wasn't shown may be out of date.
    if (this.addedSubtree) notifyContentsAreVisibleMayHaveChanged(this.addedSubtree)
    this.publish("inDom")
  }

  // Answering true leaves out the items below: they belong to the shared list, which is neither deleted nor created.

  override beforeDelete(): boolean {
    super.beforeDelete()
    return true
  }

  override afterCreate(): boolean {
    return true
  }

  override info(): ItemInfo {
    return { ...super.info(), itemTypeName: "SharedSubtreePlaceholder" }
  }
}

/** A placeholder inside a tree that is shared itself. What it stands for was shared with somebody else. */
export class NestedSharedSubtreePlaceholder extends ProjectItem {
  constructor(...parts: ConstructorParameters<ItemClass>) {
    super(...parts)
    this.isOriginalNotFound = true
  }

  override get name(): string {
    return DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT.nm!
  }

  override set name(_name: string) {}

  override get nameContentText(): ContentText {
    return DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT.nameContentText
  }

  override get nameInPlainText(): string {
    return DANGLING_PLACEHOLDER_PROJECT_TREE_OBJECT.nameInPlainText
  }

  override isReadOnly(): boolean {
    return true
  }

  override isAddedSubtreePlaceholder(): boolean {
    return true
  }

  override isEmbedded(): boolean {
    return true
  }
}
