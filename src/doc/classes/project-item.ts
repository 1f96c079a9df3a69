import { EventEmitter } from "../../metal/event-emitter"
import { hooks } from "../../metal/registries"
import { pageGlobals } from "../../org/platform/page-globals"
import { search } from "../../org/ports/search"
import { shell } from "../../org/ports/shell"
import { type TagManagerApi, tagging } from "../../org/ports/tagging"
import { view } from "../../org/ports/view"
import { isPlainMarkup } from "../../org/text/plain-text"
import { findFirst } from "../../org/util/find-first"
import { ServerUrl } from "../../org/util/server-url"
import { getCurrentItem } from "../lookups/current-item"
import { findItemByProjectIdGlobally } from "../lookups/find-items"
import { rowSelector, takesCaretNext } from "../lookups/item-rows"
import { getMainProjectTreeIfReady } from "../lookups/open-trees"
import { ItemMetadata } from "../model/item-metadata"
import type { ItemRecord, PermissionLevel, SharedRecord, UserId } from "../model/item-record"
import { ItemSharedInfo } from "../model/item-shared-info"
import type { MetadataPatch } from "../model/metadata-patch"
import { truncateProjectId } from "../model/project-ids"
import { mirrorUrlPath } from "../model/virtual-ids"
import type { ContentText } from "../text/content-text"
import type { ProjectTree } from "../trees/project-tree"
import { DISPLAY_TYPES, isBoard } from "./boards"
import { ContentField } from "./content-field"
import * as copy from "./editing/copy"
import * as create from "./editing/create"
import { deleteItem } from "./editing/delete"
import * as edit from "./editing/edit"
import * as move from "./editing/move"
import { pasteUnder } from "./editing/paste"
import { shape } from "./editing/shape"
import { ExpansionSwitch } from "./expansion/expansion-switch"
import type { Item, Metadata, MetadataObject, MirrorMetadata, NewItem, SearchResultMark } from "./item"
import { describeItem, type ItemInfo } from "./item-info"
import { getVisibleChildItems } from "./item-visibility"
import { ProjectTreeObject, type ReferenceGetter, type TreeGetter } from "./project-tree-object"
import type { Reference } from "./reference"
import * as marks from "./search-marks"
import * as order from "./visible-order"
import { countDescendants, walkSubtree } from "./walk-subtree"

declare module "../../metal/keys" {
  interface HookValues {
    /** Run whenever an item got another list of children. */
    "item:children-changed": Item
  }
}

/** Fields that a record may have but that mean something else, or nothing, in an item made from it. */
const madeAnew = new Set([
  "expanded",
  "events",
  "expansion",
  "tags",
  "nameContent",
  "noteContent",
  "inLeftBar",
  "mirroring",
  "originalItem",
  "lastOriginalItemVersion",
  "shownItem",
  "circular",
  "cachedVisibleState",
  "cachedShowCompleted",
])

/** Fields that `toJSON` leaves out: they can't be stored, or a later page finds them anew. */
const unsaved = new Set([
  ...madeAnew,
  "getProjectReference",
  "getProjectTree",
  "storedMetadata",
  "lastPriority",
  "priorityBeforeDeleted",
  "version",
  "changesBelow",
  "pa",
  "pt",
  "added_subtree",
  "search_result",
])

/**
 * An item of an outline, in memory. Trees hold it inside its wrapper, and only its tree's operations change it.
 *
 * There may be hundreds of thousands: what few of them need is made when it is first asked for.
 */
export class ProjectItem extends ProjectTreeObject {
  // Every item has these fields, in this order: the engine then reads them without a search.
  declare nm?: string
  declare no?: string
  declare cp?: number
  declare ct?: number
  declare cb?: UserId
  declare lm?: number
  declare lmb?: UserId
  declare ch: Item[]
  declare pa?: Item
  declare pt?: ProjectTree
  /** Rises by one with every change of the item or of anything below it. Rows redraw when it differs. */
  declare version: number
  declare private changesBelow: number
  declare protected storedMetadata: ItemMetadata
  declare lastPriority: number

  // Few items have one of these.
  declare gid?: string
  declare as?: string
  declare shared?: SharedRecord
  declare shared_info?: ItemSharedInfo | null
  declare archived_count?: number
  declare added_subtree?: ProjectTree | null
  declare rootProjectId?: string
  declare isRoot?: boolean
  declare isSharedRoot?: boolean
  declare isOriginalNotFound?: boolean
  declare expanded?: boolean
  declare unsaved?: boolean
  declare in_dom?: true
  declare scrollData?: unknown
  declare snoozeTimestamp?: unknown
  declare isAnimatingCompletion?: boolean
  declare searchCreation?: boolean
  declare search_result?: SearchResultMark
  declare cachedVisibleState?: unknown
  declare cachedShowCompleted?: unknown
  declare private priorityBeforeDeleted?: number
  declare private inLeftBar?: boolean
  declare events?: EventEmitter
  declare private expansion?: ExpansionSwitch
  declare private tags?: TagManagerApi
  declare protected nameContent?: ContentField
  declare private noteContent?: ContentField

  constructor(
    record: any,
    getProjectReference?: ReferenceGetter,
    getProjectTree?: TreeGetter,
    parent: Item | undefined = record.pa,
  ) {
    super(getProjectReference, getProjectTree)
    if (!record.id) throw new Error("Project item must have an id")
    this.id = record.id
    this.nm = record.nm
    this.no = record.no
    this.cp = record.cp
    this.ct = record.ct
    this.cb = record.cb
    this.lm = record.lm
    this.lmb = record.lmb
    this.ch = record.ch ?? []
    this.pa = parent
    this.pt = record.pt
    this.version = 0
    this.changesBelow = 0
    // A metadata object is never changed while an item lives, so items may share one.
    const metadata = record.ownMetadata ?? record.metadata
    this.storedMetadata = metadata instanceof ItemMetadata ? metadata : ItemMetadata.from(metadata)
    this.lastPriority = 0
    for (const key in record) {
      if (key in this || madeAnew.has(key)) continue
      const value = record[key]
      if (typeof value !== "function") (this as any)[key] = value
    }

    if (this.searchCreation || this.search_result) marks.noteMarked(this)
    const expanded = record.isExpanded || record.expanded
    if (expanded !== undefined) this.expansion = new ExpansionSwitch(this, expanded)
    if (this.shared) {
      if (!("share_id" in this.shared)) this.shared.share_id = this.id
      this.shared_info = new ItemSharedInfo(this.shared)
    }
  }

  /** The typed item inside a wrapper. Only code that needs a member of one item type reads it. */
  get identity(): this {
    return this
  }

  /** The object that the tree holds under this id: the wrapper. Nothing for a deleted item or a copy in the making. */
  get fromTree(): Item | undefined {
    return this.projectTree?.getItemById(this.id)
  }

  /** The item as code outside holds it. */
  get asHeld(): Item {
    return this.fromTree ?? this
  }

  get valid(): boolean {
    return this.fromTree !== undefined
  }

  /** Only mirrors have some. */
  get mirroringMetadata(): MirrorMetadata | undefined {
    return undefined
  }

  /** An item inside a mirror that leads back to itself. */
  get isCircular(): boolean {
    return false
  }

  featured(featureId: string): any {
    return this.fromTree?.featured(featureId)
  }

  featuredOrThrow(featureId: string): any {
    const decorator = this.featured(featureId)
    if (!decorator) throw new Error(`${featureId} decorator hasn't been found in the chain`)
    return decorator
  }

  // Events

  subscribe(event: string, listener: (payload?: any) => void): void {
    this.events ??= new EventEmitter()
    this.events.subscribe(event, listener)
  }

  subscribeOnce(event: string, listener: (payload?: any) => void): () => void {
    this.events ??= new EventEmitter()
    return this.events.subscribeOnce(event, listener)
  }

  unsubscribe(event: string, listener: (payload?: any) => void): void {
    this.events?.unsubscribe(event, listener)
  }

  publish(event: string, payload?: unknown): void {
    this.events?.publish(event, payload)
  }

  /** The row, and those of all items above, are due for drawing. */
  markChanged(): void {
    let listening: ProjectItem[] | undefined
    for (let item: ProjectItem | undefined = this; item; item = item.parent?.identity) {
      if (!item.projectTree?.isInitialized) break
      item.raiseVersion()
      // The place of a shared list shows the texts of the list's root.
      const showsThis = item === this || (this.isRoot && item.isAddedSubtreePlaceholder())
      if (!showsThis) item.changesBelow += 1
      if (item.events?.hasListeners("markChanged")) {
        listening ??= []
        listening.push(item)
      }
    }
    if (listening) for (const item of listening.reverse()) item.publish("markChanged", item.fromTree ?? item)
  }

  /** Rises with the changes of the item itself, not with those below it: its texts are drawn anew when it differs. */
  get ownVersion(): number {
    return this.version - this.changesBelow
  }

  /** Marks this item alone. */
  raiseVersion(): void {
    if (this.cachedVisibleState !== undefined) this.cachedVisibleState = undefined
    if (this.cachedShowCompleted !== undefined) this.cachedShowCompleted = undefined
    this.version += 1
  }

  // Redirection: item types that show another item answer that one.

  toDestination(): Item {
    return this
  }

  toSource(): Item {
    return this
  }

  toViewable(): Item {
    return this
  }

  /** The item whose content is shown here, when it is another one. */
  private get shown(): Item | undefined {
    const destination = this.toDestination()
    return destination === this || destination.id === this.id ? undefined : destination
  }

  // Content

  get metadata(): MetadataObject {
    return this.storedMetadata
  }

  set metadata(metadata: ItemMetadata) {
    this.storedMetadata = metadata
  }

  /** The metadata of this item's own record; those of a mirror differ from what `metadata` shows. */
  get ownMetadata(): ItemMetadata {
    return this.storedMetadata
  }

  set ownMetadata(metadata: ItemMetadata) {
    this.storedMetadata = metadata
  }

  protected get nameField(): ContentField {
    this.nameContent ??= new ContentField(this, "nm")
    return this.nameContent
  }

  private get noteField(): ContentField {
    this.noteContent ??= new ContentField(this, "no")
    return this.noteContent
  }

  /** Markup: a typed "<" is "&lt;" here. `nameInPlainText` has what the user reads. */
  get name(): string {
    const { shown } = this
    return shown ? shown.name : (this.nm ?? "")
  }

  /** The item's own, also in a mirror: others can name one, and must not change what it shows. */
  set name(name: string) {
    this.nameField.value = name
  }

  /** Markup, like the name. */
  get note(): string {
    const { shown } = this
    return shown ? shown.note : (this.no ?? "")
  }

  set note(note: string) {
    this.noteField.value = note
  }

  get nameContentText(): ContentText {
    return this.shown?.nameContentText ?? this.nameField.contentText
  }

  get noteContentText(): ContentText {
    return this.shown?.noteContentText ?? this.noteField.contentText
  }

  get nameInPlainText(): string {
    const { shown } = this
    if (shown) return shown.nameInPlainText
    // Most names are plain: they need no field that remembers their text.
    return this.nm && !isPlainMarkup(this.nm) ? this.nameField.inPlainText : (this.nm ?? "")
  }

  get noteInPlainText(): string {
    const { shown } = this
    if (shown) return shown.noteInPlainText
    return this.no && !isPlainMarkup(this.no) ? this.noteField.inPlainText : (this.no ?? "")
  }

  get nameFragment(): Node {
    return this.shown?.nameFragment ?? this.nameField.fragment
  }

  get noteFragment(): Node {
    return this.shown?.noteFragment ?? this.noteField.fragment
  }

  get hasName(): boolean {
    return typeof this.toDestination().nm === "string"
  }

  get hasNote(): boolean {
    return typeof this.toDestination().no === "string"
  }

  get isCompleted(): boolean {
    return this.toDestination().cp != null
  }

  get completed(): number | false {
    return this.toDestination().cp ?? false
  }

  set completed(timestamp: number | false) {
    this.cp = timestamp === false ? undefined : timestamp
    this.markChanged()
  }

  get lastModified(): number {
    return this.toSource().lm ?? 0
  }

  get lastModifiedBy(): UserId | null {
    return this.toSource().lmb ?? null
  }

  get lastModifiedDate(): Date | null {
    const { lm, projectTree } = this.toDestination()
    return lm && projectTree ? projectTree.clientTimestampToDate(lm) : null
  }

  /** The owner's own changes carry no user. */
  get lastModifiedByUserId(): UserId | undefined {
    return this.lastModifiedBy ?? this.ownerId
  }

  get displayType(): "board" | "bullet" {
    return isBoard(this.toDestination()) ? DISPLAY_TYPES.board : DISPLAY_TYPES.bullet
  }

  get layoutMode(): string | null {
    return this.toDestination().metadata.layoutMode ?? null
  }

  get mirrorCode(): string {
    return mirrorUrlPath(this.id)
  }

  /** Counts the item's tags from its first use on. Mirrors have none: their original counts. */
  get tag_mgr(): TagManagerApi | undefined {
    if (this.tags === undefined && this.countsTags) this.tags = tagging.createTagManager(this)
    return this.tags
  }

  set tag_mgr(tags: TagManagerApi | undefined) {
    this.tags = tags
  }

  /** Asking for the manager would make one. */
  get hasTagManager(): boolean {
    return this.tags !== undefined
  }

  protected get countsTags(): boolean {
    const { originalId, mirror } = this.ownMetadata
    return (mirror?.originalId ?? originalId) === undefined
  }

  get tagManager(): TagManagerApi | undefined {
    return this.toDestination().tag_mgr ?? this.tag_mgr
  }

  // Place in the tree

  get ownerId(): UserId | undefined {
    return this.projectTree?.ownerId
  }

  get isMainDocumentRoot(): boolean {
    return !!this.isRoot && !!this.projectTree?.isMainProjectTree
  }

  get treeForChildren(): ProjectTree | null {
    return this.projectTree ?? null
  }

  get childrenAreInReadOnlyTree(): boolean {
    return this.treeForChildren?.isReadOnly() ?? true
  }

  /** What stands at the top of a shared tree hangs under the placeholder that shows that tree. */
  get parent(): Item | null {
    const { pa } = this
    if (pa && (!pa.isSharedRoot || pa.projectTree?.isMainProjectTree)) return pa
    const tree = this.projectTree
    const main = getMainProjectTreeIfReady()
    if (!tree || !main || tree.isMainProjectTree) return null
    const placeholder = main.getSharedSubtreePlaceholder(tree.shareId!)
    if (!placeholder?.projectTree) return placeholder ?? null
    return findItemByProjectIdGlobally(placeholder.id)
  }

  set parent(parent: Item | null) {
    if (parent) this.pa = parent
    this.markChanged()
  }

  get parentOrThrow(): Item {
    const { parent } = this
    if (!parent) throw new Error("no parent has been found")
    return parent
  }

  get children(): Item[] {
    return this.ch
  }

  set children(children: Item[]) {
    this.ch = children
    this.markChanged()
    const item = this.asHeld
    this.publish("setChildren", item)
    hooks("item:children-changed", item, undefined)
  }

  get siblings(): Item[] {
    return this.parent?.children ?? [this.asHeld]
  }

  get priority(): number {
    // A shared list that has left the outline has no placeholder to be the parent, but a mirror may still show it.
    const siblings = (this.parent ?? (this.pa?.isSharedRoot ? this.pa : null))?.children
    if (!siblings) return 0
    if (siblings[this.lastPriority]?.id !== this.id) this.lastPriority = findPlace(siblings, this.id, this.lastPriority)
    return this.lastPriority
  }

  get nextSibling(): Item | undefined {
    return this.parent?.children[this.priority + 1]
  }

  get level(): number {
    let level = 0
    for (let above = this.parent; above; above = above.parent) level += 1
    return level
  }

  getAncestors(): Item[] {
    const ancestors: Item[] = []
    for (let above = this.parent; above; above = above.parent) ancestors.push(above)
    return ancestors
  }

  isAncestor(other: Item): boolean {
    for (let each: Item | null = other; each; each = each.parent) {
      // In a list that the user follows, its owner may give an item the id of one of the user's own.
      if (each.id === this.id && each.projectTree?.treeId === this.projectTree?.treeId) return true
    }
    return false
  }

  forEachItemInSubtree(callback: (item: Item) => unknown, skipSelf = false): void {
    walkSubtree(this.asHeld, callback, skipSelf)
  }

  countItemsInSubtree(): number {
    return 1 + countDescendants(this.asHeld)
  }

  /** Mirrors make their children here: all, or those on the branch that a path names. */
  initChildrenIfNeeded(_force?: boolean, _path?: string): Item[] {
    return this.children
  }

  // On the page

  get isCurrentItem(): boolean {
    return getCurrentItem()?.id === this.id
  }

  get areChildrenVisible(): boolean {
    return this.isExpanded || this.isCurrentItem
  }

  get isPotentiallyVisible(): boolean {
    return true
  }

  get potentiallyVisibleChildren(): Item[] {
    return getVisibleChildItems(this)
  }

  get visibleParent(): Item | null | undefined {
    return this.isCurrentItem ? undefined : this.parent
  }

  get nextVisibleItem(): Item | undefined {
    return order.nextVisibleItem(this)
  }

  get previousVisibleItem(): Item | null | undefined {
    return order.previousVisibleItem(this)
  }

  get lastVisibleLeaf(): Item {
    return order.lastVisibleLeaf(this.asHeld)
  }

  get visualDepth(): number {
    return order.visualDepth(this)
  }

  getNextPotentiallyVisibleSibling(ignoreSearch?: boolean): Item | null {
    return order.nextVisibleSibling(this, ignoreSearch)
  }

  getPreviousPotentiallyVisibleSibling(ignoreSearch?: boolean): Item | null {
    return order.previousVisibleSibling(this, ignoreSearch)
  }

  get inDom(): boolean {
    return !!this.in_dom
  }

  set inDom(inDom: boolean) {
    this.in_dom = inDom || undefined
    this.publish("inDom")
  }

  get inLeftBarLocation(): boolean {
    return !!this.inLeftBar
  }

  set inLeftBarLocation(inLeftBar: boolean) {
    this.inLeftBar = inLeftBar
  }

  get projectElement(): HTMLElement | null {
    if (!globalThis.document) return null
    shell.drawNow()
    return document.querySelector(rowSelector(this.toViewable()))
  }

  private get editor(): { focused: boolean; focusAt(offset: number): void; blur(): void } | undefined {
    return this.projectElement?.querySelector<any>(".content")?.editor
  }

  get focused(): boolean | undefined {
    if (takesCaretNext(this)) return true
    // Finding a row goes through the whole page, and nearly always another one has the focus.
    const row = globalThis.document?.activeElement?.closest(rowSelector(this.toViewable()))
    return row ? this.editor?.focused : false
  }

  focus(offset = 0): void {
    this.editor?.focusAt(offset)
  }

  blur(): void {
    this.editor?.blur()
  }

  get url(): string {
    return this.isMainDocumentRoot ? "/" : `/#/${truncateProjectId(this.id)}`
  }

  get fullUrl(): string {
    return ServerUrl.forOthers(this.url)
  }

  get urlToCopy(): string {
    return this.toDestination().fullUrl
  }

  // Expansion

  get expansionState(): ExpansionSwitch {
    this.expansion ??= new ExpansionSwitch(this)
    return this.expansion
  }

  /** Most items have no expansion state of their own: outside a search, the tree tells whether they are open. */
  private get followsTree(): boolean {
    return !this.expansion && !search.isSearchActive()
  }

  get isExpanded(): boolean {
    if (!this.followsTree) return this.expansionState.expanded
    return this.projectTree?.projectIdIsExpanded(this.id) ?? false
  }

  set isExpanded(expanded: boolean) {
    this.expansionState.expanded = expanded
    this.markChanged()
  }

  /** Like `isExpanded`, but marks only this item as changed: the caller marks those above, once for many items. */
  setExpandedAlone(expanded: boolean): void {
    this.expansionState.expanded = expanded
    this.raiseVersion()
  }

  /** What the user chose: it comes back when the running search ends. */
  get isExpandedOutsideSearch(): boolean {
    return this.expansion?.expandedOutsideSearch ?? this.projectTree?.projectIdIsExpanded(this.id) ?? false
  }

  get isHalfExpanded(): boolean {
    return !this.followsTree && this.expansionState.halfExpanded
  }

  get isVisuallyExpanded(): boolean {
    return this.children.length > 0 && (this.isHalfExpanded || this.isExpanded)
  }

  // Kinds and rights

  isDisplayable(): boolean {
    return this.valid
  }

  isReadOnly(): boolean {
    if (pageGlobals.READ_ONLY_MAIN_TREE || this.isRoot || !this.isDisplayable()) return true
    return this.projectTree?.isReadOnly() ?? true
  }

  get readonly(): boolean {
    return this.isReadOnly()
  }

  get mutable(): boolean {
    return !this.isReadOnly()
  }

  isSearchable(): boolean {
    return this.isDisplayable()
  }

  isDuplicable(): boolean {
    return true
  }

  isEmbedded(): boolean {
    return false
  }

  isEmbeddedRoot(): boolean {
    return false
  }

  isMirror(): boolean {
    return false
  }

  isAddedSubtreePlaceholder(): boolean {
    return false
  }

  get isBacklinkRoot(): boolean {
    return false
  }

  get isBacklink(): boolean {
    return false
  }

  isDeletable(): boolean {
    return !this.projectTree?.isReadOnly()
  }

  canMoveTo(_target?: Item): boolean {
    return true
  }

  toPastable(): Item {
    return this.asHeld
  }

  // Called for each item of a subtree that is deleted or created. Answering true leaves out the items below.

  beforeDelete(): boolean {
    this.priorityBeforeDeleted = this.priority
    return false
  }

  afterCreate(): boolean {
    return false
  }

  afterUndelete(_isPaste?: boolean): boolean {
    return this.afterCreate()
  }

  // Sharing

  /** The share settings; null when the item isn't shared. */
  get sharedInfo(): ItemSharedInfo | null {
    return this.toDestination().shared_info ?? null
  }

  set sharedInfo(info: ItemSharedInfo | null) {
    const destination = this.toDestination()
    destination.shared_info = info ?? undefined
    // Else an item made anew from this one would be shared again.
    if (!info) destination.shared = undefined
  }

  get hasAdminAccessPermission(): boolean {
    return this.sharedInfo !== null
  }

  get sharedSubtreeInfo(): ItemSharedInfo | null {
    for (let item: Item | null = this; item; item = item.parent) if (item.sharedInfo) return item.sharedInfo
    return null
  }

  get spaceInfo(): readonly [tree: ProjectTree | undefined, sharedInfo: ItemSharedInfo | null] {
    return [this.projectTree, this.sharedSubtreeInfo]
  }

  areInSameSpace(other: Item): boolean {
    const [tree, sharedInfo] = this.spaceInfo
    const [otherTree, otherSharedInfo] = other.spaceInfo
    return tree === otherTree && sharedInfo === otherSharedInfo
  }

  // Search

  get searchResult(): SearchResultMark {
    return this.search_result ?? search.emptySearchResult()
  }

  set searchResult(result: SearchResultMark) {
    marks.setSearchResult(this, result)
  }

  get isCreatedForSearch(): boolean {
    return !!this.searchCreation
  }

  set isCreatedForSearch(created: boolean) {
    // What only leads to matches has a row already: marked, it would count as a result with all that it doesn't show.
    if (created && marks.onlyLeadsToMatches(this)) return
    if (created && !this.searchCreation) marks.noteMarked(this)
    this.searchCreation = created
    this.markChanged()
  }

  markSearchMatch(query: any): void {
    marks.markSearchMatch(this, query)
  }

  clearSearchResult(): void {
    marks.clearSearchResult(this)
  }

  refresh(): void {
    const query = search.getActiveSearchQuery()
    if (query && search.isSearchableInCurrentSearch(this.asHeld)) this.markSearchMatch(query)
  }

  syncWith(other: Item): void {
    if (other.id === this.id) return
    this.expansionState.syncWith(other.identity.expansionState)
    // A mirror that is made during a search stays among the results, though its original isn't one.
    this.isCreatedForSearch ||= other.isCreatedForSearch
  }

  syncSubtree(other: Item): Item {
    marks.syncSubtree(this.asHeld, other)
    return this.asHeld
  }

  // Changes: each becomes operations of the item's tree.

  createUnder(newItems: (ItemRecord | NewItem | Item)[], priority: number): Item[] {
    return create.createUnder(this, newItems, priority)
  }

  addChild(priority = 0): Item | undefined {
    return view.addChild(this.toDestination().projectReference, priority)?.getItem() ?? undefined
  }

  duplicateProjectTree(deep = false): Item {
    return copy.duplicateProjectTree(this, deep)
  }

  copyProjectTree(): Item {
    return this.duplicateProjectTree()
  }

  mirrorProjectTree(): Item {
    return copy.mirrorProjectTree(this)
  }

  duplicateUnder(items: Item[], priority = 0, addCopySuffix = false): Item[] {
    return copy.duplicateUnder(this, items, priority, addCopySuffix)
  }

  mirrorUnder(items: Item[], priority = 0): Item[] {
    return copy.mirrorUnder(this, items, priority)
  }

  pasteUnder(references: Reference[], priority: number): boolean {
    return pasteUnder(this, references, priority)
  }

  canMoveUnder(item: Item, isUndelete = false): boolean {
    return move.canMoveUnder(this, item, isUndelete)
  }

  moveUnder(items: Item[], priority = 0): Item[] {
    return move.moveUnder(this, items, priority)
  }

  swap(other: Item): void {
    move.swap(this, other)
  }

  undeleteUnder(deletedItem: Item, priority: number, isPaste = false): void {
    move.undeleteUnder(this, deletedItem, priority, isPaste)
  }

  undelete(): void {
    this.parent?.undeleteUnder(this, this.priorityBeforeDeleted ?? 0)
  }

  /** Gives the item just created after this one the form that follows from this one's. */
  shape(newItem: Item): void {
    shape(this, newItem)
  }

  applyLocalEdit(
    name: string | null = null,
    note: string | null = null,
    metadataPatches: MetadataPatch[] = [],
    metadataInversePatches: MetadataPatch[] = [],
  ): unknown {
    return this.projectTreeOrThrow.applyLocalEdit(this.asHeld, name, note, metadataPatches, metadataInversePatches)
  }

  /** Changes the metadata of the item that this one shows; `setItemMetadata` changes its own. */
  setMetadata(recipe: (draft: Metadata) => unknown): void {
    this.toDestination().setItemMetadata(recipe)
  }

  setItemMetadata(recipe: (draft: Metadata) => unknown): void {
    edit.setItemMetadata(this, recipe)
  }

  mergeMetadataWith(target: Item): void {
    edit.mergeMetadata(this.toDestination(), target.toDestination())
  }

  applyLocalComplete(): void {
    const item = this.asHeld.toDestination()
    item.projectTreeOrThrow.applyLocalComplete(item)
  }

  applyLocalUncomplete(): void {
    const item = this.asHeld.toDestination()
    item.projectTreeOrThrow.applyLocalUncomplete(item)
  }

  applyLocalDelete(): void {
    deleteItem(this.asHeld)
  }

  applyLocalShare(): Item {
    const item = this.asHeld
    if (!item.sharedInfo) this.projectTreeOrThrow.applyLocalShare(item)
    return item
  }

  applyLocalUnshare(): void {
    const item = this.asHeld.toDestination()
    item.projectTreeOrThrow.applyLocalUnshare(item)
  }

  applyLocalAddSharedEmail(email: string, permissionLevel: PermissionLevel): void {
    const item = this.asHeld.toDestination()
    item.projectTreeOrThrow.applyLocalAddSharedEmail(item, email, permissionLevel)
  }

  applyLocalRemoveSharedEmail(email: string): void {
    const item = this.asHeld.toDestination()
    item.projectTreeOrThrow.applyLocalRemoveSharedEmail(item, email)
  }

  applyLocalRemoveSharedUrl(): void {
    const item = this.asHeld.toDestination()
    item.projectTreeOrThrow.applyLocalRemoveSharedUrl(item)
  }

  // Description

  info(): ItemInfo {
    return describeItem(this)
  }

  /** The stored fields and the marks, without links to other items: those would lead back to this one. */
  toJSON(): Record<string, any> {
    const fields: Record<string, any> = {}
    for (const key of Object.keys(this)) {
      const value = (this as any)[key]
      if (value !== undefined && !unsaved.has(key)) fields[key] = value
    }
    fields.metadata = this.ownMetadata
    // No tree knows whether a copy is open.
    if (this.expansion && !this.valid) fields.expanded = this.isExpandedOutsideSearch
    return fields
  }
}

/**
 * Looks near the item's last place first, since items seldom move far. Otherwise it notes the places of all siblings:
 * whoever asks one of thousands mostly asks the others next, and a search for each would take seconds.
 */
function findPlace(siblings: Item[], id: string, last: number): number {
  for (let distance = 1; distance <= 10; distance++) {
    if (siblings[last - distance]?.id === id) return last - distance
    if (siblings[last + distance]?.id === id) return last + distance
  }
  // By the former places: when siblings leave one after another, those that stay keep their order.
  const expected = findFirst(siblings.length - 1, place => siblings[place]!.identity.lastPriority >= last)
  if (siblings[expected]?.id === id) return expected

  let found = -1
  for (const [place, sibling] of siblings.entries()) {
    sibling.identity.lastPriority = place
    if (sibling.id === id) found = place
  }
  return found
}
