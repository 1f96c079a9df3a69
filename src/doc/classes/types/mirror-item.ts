import { search } from "../../../org/ports/search"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import type { ItemMetadata } from "../../model/item-metadata"
import type { ItemRecord } from "../../model/item-record"
import { mirrorRootIdFromVirtualId, originalIdFromVirtualId, suffixFromVirtualId } from "../../model/virtual-ids"
import type { ProjectTree } from "../../trees/project-tree"
import { mirrorProjectTree, replaceByCopy } from "../editing/copy"
import { canDetachMirrorSubtrees } from "../editing/size-limits"
import type { Item, MetadataObject, MirrorMetadata, NewItem } from "../item"
import type { ItemInfo } from "../item-info"
import { attachToOriginal, detachFromOriginal } from "../mirrors/attach"
import { findAgain, findLastInMirrorChain, isStoredMirrorRoot, mayShow } from "../mirrors/chain"
import {
  createNewMirrorChildFrom,
  obtainMirrorChildren,
  obtainMirrorItemsRecursively,
  PATH_PIECE_LENGTH,
} from "../mirrors/children"
import { moveIntoMirror } from "../mirrors/move-into"
import { lacksOriginal, watchingMirrors } from "../mirrors/watching"
import { ProjectItem } from "../project-item"
import type { ItemClass } from "../project-tree-object"

/** No item ever has this version, so it marks the mirror's children as out of date. */
const UNKNOWN_VERSION = -1

/**
 * A live copy of another item, the original. It has its own place, expansion and record; content and children are the
 * original's, and changes of them go there.
 */
export class MirrorItem extends ProjectItem {
  declare private mirroring: MirrorMetadata
  declare private originalItem?: Item
  declare private lastOriginalItemVersion: number
  declare private stopWatching?: () => void
  declare private watchesOriginal?: () => boolean

  constructor(...parts: ConstructorParameters<ItemClass>) {
    super(...parts)
    this.mirroring = this.storedMetadata.mirrorMetadata
    this.lastOriginalItemVersion = UNKNOWN_VERSION
    if (!search.isSearchActive()) return
    try {
      super.refresh()
    } catch {
      // The original may not be there yet. The next search finds the mirror.
    }
  }

  override get mirroringMetadata(): MirrorMetadata {
    return this.mirroring
  }

  /** The metadata of the mirror's own record. */
  get itemMetadata(): ItemMetadata {
    return this.storedMetadata
  }

  override get ownMetadata(): ItemMetadata {
    return this.storedMetadata
  }

  override set ownMetadata(metadata: ItemMetadata) {
    this.storedMetadata = metadata
    this.mirroring = metadata.mirrorMetadata
  }

  /** The original's. Writing them does nothing: they change with the original. */
  override get metadata(): MetadataObject {
    return this.original.metadata
  }

  override set metadata(_metadata: MetadataObject) {}

  get original(): Item {
    const known = this.originalItem
    // The tree may have made the item anew since, or have been closed and opened again.
    const current = known?.projectTree?.isDefunct === false ? (findAgain(known) ?? known) : undefined
    const found = current && mayShow(this, current) ? current : findLastInMirrorChain(this)
    if (found !== known && !found.isOriginalNotFound) {
      this.originalItem = found
      // The new object counts its versions from 0, so the noted one can't be compared with them.
      this.lastOriginalItemVersion = UNKNOWN_VERSION
    }
    return found
  }

  override toDestination(): Item {
    return this.original.toDestination()
  }

  // Kinds and rights

  override isDisplayable(): boolean {
    return !lacksOriginal(this.asHeld) && this.toDestination().isDisplayable()
  }

  override isReadOnly(): boolean {
    return this.toDestination().isReadOnly()
  }

  override isEmbeddedRoot(): boolean {
    return this.toDestination().isEmbeddedRoot()
  }

  override isAddedSubtreePlaceholder(): boolean {
    return this.toDestination().isEmbeddedRoot()
  }

  override isSearchable(): boolean {
    return this.isDisplayable() && this.toDestination().isSearchable()
  }

  override isMirror(): boolean {
    return true
  }

  override get isPotentiallyVisible(): boolean {
    const { original } = this
    return original.valid && original.isPotentiallyVisible
  }

  override get treeForChildren(): ProjectTree | null {
    const destination = this.toDestination()
    return destination.isOriginalNotFound ? null : (destination.treeForChildren ?? null)
  }

  override countItemsInSubtree(): number {
    return 1
  }

  // The items inside

  override get children(): Item[] {
    return this.ch
  }

  override set children(_children: Item[]) {
    console.debug("set children cannot be called on mirrors")
  }

  /** The first characters of the shown item's id: what this item adds to the path of those below it. */
  get mirrorSubPath(): string {
    return originalIdFromVirtualId(this.id).slice(0, PATH_PIECE_LENGTH)
  }

  get mirrorPath(): string {
    return suffixFromVirtualId(this.id) + this.mirrorSubPath
  }

  mirrorRoot(): Item | null {
    return isStoredMirrorRoot(this) ? this.asHeld : findItemByProjectIdGlobally(mirrorRootIdFromVirtualId(this.id))
  }

  rootAndPathData(): [root: Item | null, path: string] {
    return [this.mirrorRoot(), this.mirrorPath]
  }

  createNewMirrorChildFrom(shown: Item): Item {
    return createNewMirrorChildFrom(this, shown)
  }

  /** Makes what the mirror shows below it: one level, or with `recursive` all, or the branch that a path names. */
  override initChildrenIfNeeded(recursive = false, path?: string): Item[] {
    if (recursive) obtainMirrorItemsRecursively(this, path)
    else this.syncChildrenIfStalled()
    return this.children
  }

  syncChildrenIfStalled(): void {
    if (this.original.version !== this.lastOriginalItemVersion) this.syncChildren()
  }

  syncChildren(): void {
    this.ch = obtainMirrorChildren(this)
    this.markChanged()
    // Noted only now: in a mirror inside its own original, `markChanged` has just raised the original's version. A
    // deleted mirror has to make its children again once it is back, even if the original hasn't changed.
    this.lastOriginalItemVersion = this.mirrorRoot()?.valid ? this.original.version : UNKNOWN_VERSION
  }

  /** Fires no event, or a change would echo between mirrors and originals. */
  override markChanged(): void {
    if (!this.projectTree?.isInitialized) return
    this.raiseVersion()
    for (let above = this.parent; above; above = above.parent) above.identity.raiseVersion()
  }

  override refresh(): void {
    this.syncChildrenIfStalled()
    super.refresh()
  }

  // A mirror that is on the page follows its original.

  override get inDom(): boolean {
    return super.inDom
  }

  override set inDom(inDom: boolean) {
    super.inDom = inDom
    this.watchOriginalChangeByValue(inDom || this.inLeftBarLocation)
  }

  override get inLeftBarLocation(): boolean {
    return super.inLeftBarLocation
  }

  override set inLeftBarLocation(inLeftBar: boolean) {
    super.inLeftBarLocation = inLeftBar
    this.watchOriginalChangeByValue(inLeftBar || this.inDom)
  }

  /**
   * Until the page is drawn again, it also holds deleted mirrors. They don't follow their original: children that they
   * made now would be found by their ids, but belong nowhere. Mirrors that come back catch up.
   */
  private get isInOutline(): boolean {
    return !!this.mirrorRoot()?.valid
  }

  /** For a mirror on the page that may have missed a change. */
  catchUp(): void {
    if (!this.isInOutline) return
    const shown = this.toDestination().children
    const held = this.asHeld
    const showsAll =
      this.ch.length === shown.length &&
      this.ch.every((child, place) => child.pa === held && originalIdFromVirtualId(child.id) === shown[place]!.id)
    if (this.stopWatching && !(showsAll && this.watchesOriginal!())) this.reconnect()
  }

  /** Listens to the object that is the original now. */
  private reconnect(): void {
    this.watchOriginalChangeByValue(false)
    // A fresh copy may have replaced the mirror too.
    if ((this.fromTree?.identity ?? this) !== this) return
    this.syncChildren()
    this.watchOriginalChangeByValue(true)
  }

  private watchOriginalChangeByValue(watch: boolean): void {
    if (watch === !!this.stopWatching) return
    if (!watch) {
      this.stopWatching!()
      this.stopWatching = undefined
      watchingMirrors.delete(this)
      return
    }
    watchingMirrors.add(this)
    this.syncChildrenIfStalled()
    const { original } = this
    const destination = this.toDestination()
    const onChange = () => {
      if (!this.isInOutline) return
      // A placeholder has got, or lost, the list that it shows.
      if (this.toDestination() !== destination) {
        this.reconnect()
        return
      }
      this.markChanged()
      if (this.lastOriginalItemVersion !== UNKNOWN_VERSION) this.lastOriginalItemVersion = original.version
    }
    const onSetChildren = () => {
      if (this.isInOutline) this.syncChildren()
    }
    original.subscribe("markChanged", onChange)
    destination.subscribe("setChildren", onSetChildren)
    const isOrphaned = lacksOriginal(this.asHeld)
    this.watchesOriginal = () =>
      this.original === original && this.toDestination() === destination && lacksOriginal(this.asHeld) === isOrphaned
    this.stopWatching = () => {
      original.unsubscribe("markChanged", onChange)
      destination.unsubscribe("setChildren", onSetChildren)
    }
  }

  // Changes

  override applyLocalEdit(...change: Parameters<Item["applyLocalEdit"]>): unknown {
    return this.original.applyLocalEdit(...change)
  }

  override applyLocalComplete(): void {
    this.toDestination().applyLocalComplete()
  }

  override applyLocalShare(): Item {
    return this.original.applyLocalShare()
  }

  override createUnder(newItems: (ItemRecord | NewItem | Item)[], priority: number): Item[] {
    return this.processNewChildren(this.original.createUnder(newItems, priority))
  }

  override duplicateUnder(items: Item[], priority = 0, addCopySuffix = false): Item[] {
    return this.processNewChildren(this.original.duplicateUnder(items, priority, addCopySuffix))
  }

  override mirrorUnder(items: Item[], priority = 0): Item[] {
    const made = this.processNewChildren(this.original.mirrorUnder(items, priority))
    return made.map((item, index) => item.syncSubtree(items[index]!))
  }

  /** The items inside the mirror that show what the original has just got. */
  private processNewChildren(created: Item[] | undefined): Item[] {
    if (!created?.length) return []
    const first = created[0]!.priority
    this.syncChildrenIfStalled()
    return this.ch.slice(first, first + created.length)
  }

  override moveUnder(items: Item[], priority = 0): Item[] {
    return moveIntoMirror(this, items, priority)
  }

  override beforeDelete(): boolean {
    super.beforeDelete()
    this.detachMirrorRootFromOriginal()
    return true
  }

  override afterCreate(): boolean {
    super.afterCreate()
    this.attachMirrorRootToOriginal()
    return true
  }

  attachMirrorRootToOriginal(): void {
    attachToOriginal(this)
  }

  detachMirrorRootFromOriginal(): void {
    detachFromOriginal(this)
  }

  override duplicateProjectTree(deep = false): Item {
    if (this.isCircular) return this.copyProjectTree()
    this.syncChildrenIfStalled()
    return super.duplicateProjectTree(deep)
  }

  override mirrorProjectTree(): Item {
    const { original, mirroring } = this
    if (original.isOriginalNotFound) {
      // One in a shared list that isn't open is found again later. One that is there but must not show here would do so in a
      // copy of the user's own, unless that leads through this mirror.
      const isHidden = findItemByProjectIdGlobally(mirroring.originalId!) !== null
      return mirrorProjectTree(this, isHidden ? this.id : mirroring.originalId)
    }
    const mirror = original.mirrorProjectTree()
    const { backlink } = this.metadata
    if (backlink) mirror.metadata.backlink = backlink
    return mirror
  }

  /** Copying a mirror gives one more mirror of its original. */
  override copyProjectTree(): Item {
    return this.mirrorProjectTree()
  }

  /** Puts an independent copy in the mirror's place and answers it, or this item when the copy would be too large. */
  unmirror(): Item {
    return canDetachMirrorSubtrees([this.original]) ? replaceByCopy(this.asHeld) : this.asHeld
  }

  override info(): ItemInfo {
    return { ...super.info(), itemTypeName: "mirrorRoot" }
  }
}
