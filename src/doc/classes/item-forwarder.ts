/*
 * Builds a class whose instances hold one item and pass reads, writes and calls on to it.
 * `FieldForwarder` has its accessors written out, while a loop puts the methods listed in
 * `operations` on its prototype when the module loads. The type `Fields` ties the two together: a
 * member of `Item` that is neither an accessor, nor in the list, nor a `BehaviourOperation` stops
 * the compiler. The export is cast to a class of full items, since the compiler can't see the
 * methods that the loop adds.
 */
import type { BehaviourOperation } from "./core-decorators"
import type { Item } from "./item"

/** All members of `Item` but the operations, optional ones included: what isn't forwarded would read as undefined. */
type Fields = { [Name in Exclude<keyof Item, (typeof operations)[number] | BehaviourOperation>]: Item[Name] }

// biome-ignore format: a table
class FieldForwarder implements Fields {
  /**
   * The only state of an instance. It may be a forwarder itself, in which case reads and writes go
   * on inwards.
   */
  constructor(readonly item: Item) {}

  /**
   * Passed on, so a wrapper and the item in it answer alike, though `===` between the two is
   * false.
   */
  get identity() { return this.item.identity }

  // Written out: an accessor made in a loop reads the field five times slower, and walks over the whole outline
  // read them by the hundred thousand.
  get id() { return this.item.id } set id(value) { this.item.id = value }
  get name() { return this.item.name } set name(value) { this.item.name = value }
  get note() { return this.item.note } set note(value) { this.item.note = value }
  get nm() { return this.item.nm } set nm(value) { this.item.nm = value }
  get no() { return this.item.no } set no(value) { this.item.no = value }
  get ch() { return this.item.ch } set ch(value) { this.item.ch = value }
  get pa() { return this.item.pa } set pa(value) { this.item.pa = value }
  /**
   * The factory's `findTree` takes this tree first, and the main tree only where it is missing.
   */
  get pt() { return this.item.pt } set pt(value) { this.item.pt = value }
  get cp() { return this.item.cp } set cp(value) { this.item.cp = value }
  get ct() { return this.item.ct } set ct(value) { this.item.ct = value }
  /**
   * The one getter that does more than pass on: where `cb` is null or undefined it answers with
   * `ownerId`. With `cb` missing and an `ownerId` of 7 it reads 7, but a `cb` of 0 stays 0. The
   * fallback is not written back, so the inner `cb` stays missing.
   */
  get cb() { return this.item.cb ?? this.item.ownerId } set cb(value) { this.item.cb = value }
  get lm() { return this.item.lm } set lm(value) { this.item.lm = value }
  get lmb() { return this.item.lmb } set lmb(value) { this.item.lmb = value }
  get gid() { return this.item.gid } set gid(value) { this.item.gid = value }
  get as() { return this.item.as } set as(value) { this.item.as = value }
  get metadata() { return this.item.metadata } set metadata(value) { this.item.metadata = value }
  get version() { return this.item.version } set version(value) { this.item.version = value }
  get shared() { return this.item.shared } set shared(value) { this.item.shared = value }
  get shared_info() { return this.item.shared_info } set shared_info(value) { this.item.shared_info = value }
  get archived_count() { return this.item.archived_count } set archived_count(value) { this.item.archived_count = value }
  get added_subtree() { return this.item.added_subtree } set added_subtree(value) { this.item.added_subtree = value }
  get tag_mgr() { return this.item.tag_mgr } set tag_mgr(value) { this.item.tag_mgr = value }
  get isRoot() { return this.item.isRoot } set isRoot(value) { this.item.isRoot = value }
  get isSharedRoot() { return this.item.isSharedRoot } set isSharedRoot(value) { this.item.isSharedRoot = value }
  get isOriginalNotFound() { return this.item.isOriginalNotFound } set isOriginalNotFound(value) { this.item.isOriginalNotFound = value }
  get expanded() { return this.item.expanded } set expanded(value) { this.item.expanded = value }
  get unsaved() { return this.item.unsaved } set unsaved(value) { this.item.unsaved = value }
  get in_dom() { return this.item.in_dom } set in_dom(value) { this.item.in_dom = value }
  get scrollData() { return this.item.scrollData } set scrollData(value) { this.item.scrollData = value }
  get snoozeTimestamp() { return this.item.snoozeTimestamp } set snoozeTimestamp(value) { this.item.snoozeTimestamp = value }
  get isAnimatingCompletion() { return this.item.isAnimatingCompletion } set isAnimatingCompletion(value) { this.item.isAnimatingCompletion = value }
  get searchCreation() { return this.item.searchCreation } set searchCreation(value) { this.item.searchCreation = value }
  get search_result() { return this.item.search_result } set search_result(value) { this.item.search_result = value }
  /**
   * Cached values are kept on the inner item, so one stored through the wrapper is also the one
   * that the item itself reads.
   */
  get cachedShowCompleted() { return this.item.cachedShowCompleted } set cachedShowCompleted(value) { this.item.cachedShowCompleted = value }
  get cachedVisibleState() { return this.item.cachedVisibleState } set cachedVisibleState(value) { this.item.cachedVisibleState = value }
  /**
   * Gives whatever the inner item answers as its parent, not wrapped anew. Compare such items by
   * id, as `findOnPage` does, since a wrapper and its item are different objects.
   */
  get parent() { return this.item.parent } set parent(value) { this.item.parent = value }
  get children() { return this.item.children } set children(value) { this.item.children = value }
  get completed() { return this.item.completed } set completed(value) { this.item.completed = value }
  get inDom() { return this.item.inDom } set inDom(value) { this.item.inDom = value }
  get inLeftBarLocation() { return this.item.inLeftBarLocation } set inLeftBarLocation(value) { this.item.inLeftBarLocation = value }
  get isCreatedForSearch() { return this.item.isCreatedForSearch } set isCreatedForSearch(value) { this.item.isCreatedForSearch = value }
  get isExpanded() { return this.item.isExpanded } set isExpanded(value) { this.item.isExpanded = value }
  get searchResult() { return this.item.searchResult } set searchResult(value) { this.item.searchResult = value }
  get sharedInfo() { return this.item.sharedInfo } set sharedInfo(value) { this.item.sharedInfo = value }

  /**
   * From here on there are only getters: assigning to one of these throws a TypeError in module
   * code, where a plain field would hide the inner value from then on.
   */
  get ownVersion() { return this.item.ownVersion }
  get expansionState() { return this.item.expansionState }
  get focused() { return this.item.focused }
  get fullUrl() { return this.item.fullUrl }
  get isBacklink() { return this.item.isBacklink }
  get isBacklinkRoot() { return this.item.isBacklinkRoot }
  get isCompleted() { return this.item.isCompleted }
  get isCurrentItem() { return this.item.isCurrentItem }
  get isHalfExpanded() { return this.item.isHalfExpanded }
  get isPotentiallyVisible() { return this.item.isPotentiallyVisible }
  get isVisuallyExpanded() { return this.item.isVisuallyExpanded }
  get lastModified() { return this.item.lastModified }
  get lastModifiedBy() { return this.item.lastModifiedBy }
  get lastModifiedDate() { return this.item.lastModifiedDate }
  get mutable() { return this.item.mutable }
  get nameContentText() { return this.item.nameContentText }
  get nameFragment() { return this.item.nameFragment }
  get nameInPlainText() { return this.item.nameInPlainText }
  get nextSibling() { return this.item.nextSibling }
  get noteContentText() { return this.item.noteContentText }
  get noteFragment() { return this.item.noteFragment }
  get noteInPlainText() { return this.item.noteInPlainText }
  get ownerId() { return this.item.ownerId }
  get parentOrThrow() { return this.item.parentOrThrow }
  get potentiallyVisibleChildren() { return this.item.potentiallyVisibleChildren }
  get priority() { return this.item.priority }
  get projectElement() { return this.item.projectElement }
  get projectReference() { return this.item.projectReference }
  get projectReferenceOrThrow() { return this.item.projectReferenceOrThrow }
  get projectTree() { return this.item.projectTree }
  get projectTreeOrThrow() { return this.item.projectTreeOrThrow }
  get readonly() { return this.item.readonly }
  get sharedSubtreeInfo() { return this.item.sharedSubtreeInfo }
  get spaceInfo() { return this.item.spaceInfo }
  get treeForChildren() { return this.item.treeForChildren }
  get url() { return this.item.url }
  get urlToCopy() { return this.item.urlToCopy }
  get valid() { return this.item.valid }
  get visualDepth() { return this.item.visualDepth }
  get areChildrenVisible() { return this.item.areChildrenVisible }
  get childrenAreInReadOnlyTree() { return this.item.childrenAreInReadOnlyTree }
  get displayType() { return this.item.displayType }
  get hasAdminAccessPermission() { return this.item.hasAdminAccessPermission }
  get hasName() { return this.item.hasName }
  get hasNote() { return this.item.hasNote }
  get isMainDocumentRoot() { return this.item.isMainDocumentRoot }
  get lastModifiedByUserId() { return this.item.lastModifiedByUserId }
  get lastVisibleLeaf() { return this.item.lastVisibleLeaf }
  get layoutMode() { return this.item.layoutMode }
  get level() { return this.item.level }
  get mirrorCode() { return this.item.mirrorCode }
  get nextVisibleItem() { return this.item.nextVisibleItem }
  get previousVisibleItem() { return this.item.previousVisibleItem }
  get siblings() { return this.item.siblings }
  get tagManager() { return this.item.tagManager }
  get visibleParent() { return this.item.visibleParent }
  get rootProjectId() { return this.item.rootProjectId }
}

/**
 * `as const` keeps the names as literal types. Without it they would be plain `string`, `Exclude`
 * would empty `Fields` of its named members, and a forgotten accessor would go unnoticed. List
 * methods only, as the loop turns each name into a function. `toJSON` has to be here: accessors
 * sit on the prototype, where `JSON.stringify` doesn't look, and it would write just an object
 * with `item` in it.
 */
const operations = [
  "featured",
  "featuredOrThrow",
  "subscribe",
  "subscribeOnce",
  "publish",
  "unsubscribe",
  "addChild",
  "areInSameSpace",
  "blur",
  "clearSearchResult",
  "focus",
  "forEachItemInSubtree",
  "getAncestors",
  "getMatchingDomProject",
  "info",
  "initChildrenIfNeeded",
  "isAddedSubtreePlaceholder",
  "isEmbeddedRoot",
  "markChanged",
  "markSearchMatch",
  "refresh",
  "setItemMetadata",
  "setMetadata",
  "swap",
  "syncSubtree",
  "syncWith",
  "toDestination",
  "toSource",
  "toViewable",
  "toJSON",
  "applyLocalAddSharedEmail",
  "applyLocalRemoveSharedEmail",
  "applyLocalRemoveSharedUrl",
  "countItemsInSubtree",
  "getNextPotentiallyVisibleSibling",
  "getPreviousPotentiallyVisibleSibling",
  "isAncestor",
  "isEmbedded",
  "mergeMetadataWith",
] as const

for (const operation of operations) {
  // Defined on the prototype, so all instances share one function per name. `writable` lets an
  // instance get its own by assignment, which an inherited read-only property would refuse. As
  // `enumerable` is not set, the names stay out of `for...in`, like methods written in a class.
  Object.defineProperty(FieldForwarder.prototype, operation, {
    configurable: true,
    writable: true,
    // A method and not an arrow function, because `this` has to be the instance that the call is
    // made on.
    value(this: FieldForwarder, ...args: unknown[]) {
      // Called on the inner item, so `this` in the operation is that item and not the wrapper, and
      // an operation that returns `this` gives the inner item. Whether the item has the operation
      // shows only here: the call throws a TypeError if it is missing.
      return (this.item as any)[operation](...args)
    },
  })
}

/** Passes everything but the behaviour operations on to the object further in. */
export const ItemForwarder = FieldForwarder as unknown as new (item: Item) => Item & { readonly item: Item }
