/*
 * Answers questions about an outline item and passes changes on to it, starting from two ids. Most
 * getters go through `read`, which looks the item up and hands it to a callback, or else logs the
 * operation and returns the given neutral value. Changes are carried out by the item itself; the
 * methods here only find it and check that it is there. `toSource` and `toDestination` return the
 * same reference here, yet callers go through them because a mirror's reference leads elsewhere.
 * The functions at the end open or close whole subtrees and build share addresses.
 */
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { view } from "../../org/ports/view"
import { ServerUrl } from "../../org/util/server-url"
import { slugify } from "../../org/util/slugify"
import { getProjectReferenceFromDomProject } from "../lookups/find-items"
import { findRows } from "../lookups/item-rows"
import { getProjectTreeById } from "../lookups/open-trees"
import type { ItemRecord } from "../model/item-record"
import { truncateProjectId } from "../model/project-ids"
import type { ProjectTree } from "../trees/project-tree"
import type { Item, Metadata, NewItem } from "./item"
import { isItemVisible } from "./item-visibility"
import { walkOriginals } from "./mirrors/originals-once"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "./sentinels"
import { countDescendants } from "./walk-subtree"

/**
 * Returned in place of an address when there is neither a token nor a share id to build one from.
 * It is a non-empty string, so a check for truthiness doesn't tell it from a real address.
 */
export const NOT_KNOWN_YET = "(not known yet)"
/**
 * Counted in characters before the slug is encoded for the address, so the encoded text can be
 * longer.
 */
const LONGEST_SLUG = 20

/**
 * Names one item of one tree and is looked up again on every call, so it outlives the objects it points to. A
 * reference whose item is gone answers neutral values and never throws.
 */
export class ProjectReference {
  constructor(
    readonly projectid: string,
    readonly treeId: string,
  ) {}

  static createByItem(item: Item): ProjectReference {
    return new ProjectReference(item.id, item.projectTree?.treeId ?? "")
  }

  isValid(): boolean {
    // False for the empty reference, although `getItem()` returns an item for it: that one has no
    // tree, and the tree is what is asked here.
    return this.getProjectTree()?.getItemById(this.projectid) !== undefined
  }

  getId(): string {
    return this.projectid
  }

  getProjectTree(): ProjectTree | null {
    return this.isEmpty() ? null : getProjectTreeById(this.treeId)
  }

  getItem(): Item | undefined {
    // This is an item and not undefined, so `read` runs its callback on it, and the empty
    // reference causes no log entry there.
    if (this.isEmpty()) return DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT
    return this.getProjectTree()?.getItemById(this.projectid)
  }

  getDeletedItem(): Item | undefined {
    const tree = this.getProjectTree()
    // Only a missing tree is logged. If the tree is there but has no such deleted item, the result
    // is undefined without a log entry, and the caller has to deal with it.
    if (!tree) this.logInvalid("getDeletedProjectTreeObject")
    return tree?.getDeletedItemById(this.projectid)
  }

  getExistingOrDeletedItem(): Item | undefined {
    return this.getItem() ?? this.getDeletedItem()
  }

  forItem<R>(callback: (item: Item) => R): R | undefined {
    const item = this.getItem()
    // Differs from `read` in that a missing item is passed over without a log entry and gives
    // undefined.
    return item && callback(item)
  }

  translateToGlobalProjectTreeObject(): Item | undefined {
    return this.getItem()?.toViewable()
  }

  equals(other: ProjectReference | null | undefined): boolean {
    // Compares ids and not objects, so two references made separately for one item are equal. For
    // null or undefined the first comparison already fails, so `other.treeId` is never read from
    // them.
    return other?.projectid === this.projectid && other.treeId === this.treeId
  }

  getUniqueIdentifierWithTruncatedProjectIds(): string {
    const tree = this.getProjectTree()
    if (!tree) {
      this.logInvalid("getUniqueIdentifierWithTruncatedProjectIds")
      return ""
    }
    const shortId = truncateProjectId(this.projectid)
    // Items outside the main tree get the short id of their tree's root in front, so a root
    // shortened to `r` and an item shortened to `i` give `r:i`.
    return tree.isMainProjectTree ? shortId : `${truncateProjectId(tree.rootProject.id)}:${shortId}`
  }

  toSource(): ProjectReference {
    return this
  }

  toDestination(): ProjectReference {
    return this
  }

  isVirtual(): boolean {
    return false
  }

  getName(): string | null {
    return this.read("getName", null, item => item.name)
  }

  getNameInPlainText(): string | null {
    return this.read("getNameInPlainText", null, item => item.nameInPlainText)
  }

  getNote(): string | null {
    return this.read("getNote", null, item => item.note)
  }

  isShared(): boolean | null {
    // Null means that the item is missing, false that it is there and not shared. A caller that
    // tests only for truthiness loses this difference.
    return this.read("getSharedInfo", null, item => Boolean(item.sharedInfo))
  }

  getSharedUrl(): string | null {
    return this.read("getSharedUrl", null, item => {
      const tree = this.getProjectTree()
      // A root that is shared by a link of its own skips this block and is treated like other
      // items below. For the rest, a page at /s/trip-plans/T gives trip-plans/T after the slice,
      // and `shareAddress` puts /s/ in front again.
      if (item.isRoot && !item.sharedInfo?.isSharedViaUrl()) {
        // A visitor can't open the list by its share id, only by the token in the page's address.
        if (tree?.isShared() && pageGlobals.LINK_TOKEN) return shareAddress(location.pathname.slice("/s/".length))
        if (tree?.isShared()) return shareAddress(tree.getShareId()!)
        reportLog("Called getSharedUrl() on a root ProjectReference")
        return NOT_KNOWN_YET
      }
      const info = item.sharedInfo
      // Without share settings, only a placeholder for an added subtree can still have an address.
      if (!info) return item.isAddedSubtreePlaceholder() && item.as ? shareAddress(item.as) : NOT_KNOWN_YET
      const token = info.getUrlAccessToken()
      if (token) {
        // The slug only makes the address readable. A name such as "..." leaves it empty, and then
        // the short id takes its place, so that the part before the token isn't blank.
        const slug = slugify(item.nameInPlainText).slice(0, LONGEST_SLUG) || truncateProjectId(this.projectid)
        return shareAddress(`${encodeURIComponent(slug)}/${token}`)
      }
      // Reached only without a token: an item that has both is given the address with the token.
      const shareId = info.getShareId()
      return shareId ? shareAddress(shareId) : NOT_KNOWN_YET
    })
  }

  getParent(): ProjectReference | null {
    return this.read("getParent", null, item => item.parent?.projectReference ?? null)
  }

  getAncestors(): ProjectReference[] {
    return this.read("getAncestors", [], item => referencesOf(item.getAncestors()))
  }

  getChildren(): ProjectReference[] {
    return this.read("getChildren", [], item => referencesOf(item.children))
  }

  getPotentiallyVisibleChildren(ignoreSearch = false): ProjectReference[] {
    return this.read("getPotentiallyVisibleChildren", [], item =>
      referencesOf(item.children.filter(child => isItemVisible(child, ignoreSearch))),
    )
  }

  getVisibleChildren(): ProjectReference[] {
    return this.getPotentiallyVisibleChildren()
  }

  getPreviousInDocument(): ProjectReference | null {
    return this.read("getPreviousInDocument", null, item => item.previousVisibleItem?.projectReference ?? null)
  }

  getNextInDocument(): ProjectReference | null {
    return this.read("getNextIndocument", null, item => item.nextVisibleItem?.projectReference ?? null)
  }

  getPreviousPotentiallyVisibleSibling(ignoreSearch = false): ProjectReference | null {
    return this.read(
      "getPreviousPotentiallyVisibleSibling",
      null,
      item => item.getPreviousPotentiallyVisibleSibling(ignoreSearch)?.projectReference ?? null,
    )
  }

  getNextPotentiallyVisibleSibling(ignoreSearch = false): ProjectReference | null {
    return this.read(
      "getNextPotentiallyVisibleSibling",
      null,
      item => item.getNextPotentiallyVisibleSibling(ignoreSearch)?.projectReference ?? null,
    )
  }

  isReadOnly(): boolean {
    return this.read("isReadOnly", false, item => item.isReadOnly())
  }

  isInReadOnlyTree(): boolean {
    return this.read("isInReadOnlyTreee", false, item => item.projectTree?.isReadOnly() ?? false)
  }

  isAddedSubtreePlaceholder(): boolean {
    return this.read("isAddedSubtreePlaceholder", false, item => item.isAddedSubtreePlaceholder())
  }

  childrenAreInReadOnlyTree(): boolean {
    return this.read("childrenAreInReadOnlyTree", false, item => item.childrenAreInReadOnlyTree)
  }

  getShareTypeForTreeForChildren(): string | null {
    // Asks the tree that holds the children, which need not be the one that holds the item. The
    // result is null if there is no such tree or it isn't shared.
    return this.read("getShareTypeForTreeForChildren", null, ({ treeForChildren }) =>
      treeForChildren?.isShared() ? treeForChildren.shareType : null,
    )
  }

  canCreateChild(): boolean {
    // The right to write is asked of the tree for the children, not of the item's own. A root of
    // backlinks takes no new children even where that tree is writable.
    return this.read("canCreateChild", false, ({ treeForChildren, isBacklinkRoot }) =>
      Boolean(treeForChildren && !treeForChildren.isReadOnly() && !isBacklinkRoot),
    )
  }

  isExpanded(): boolean {
    return this.read("isExpanded", false, item => item.isExpanded)
  }

  /**
   * For a root of backlinks the number of its parent's children is the answer: with three children
   * it is 3, behind 0, 1 and 2. No parent and no children both give null.
   */
  getPriority(): number | null {
    return this.read("getPriority", null, item => {
      // An item's backlinks stand after all its children, wherever their root is in the list.
      if (item.isBacklinkRoot) return item.parent?.children.length || null
      return item.priority
    })
  }

  hasSharedAncestor(skipPlaceholder = false): boolean {
    return this.read("hasSharedAncestor", false, item => {
      // With `skipPlaceholder` a placeholder is answered for at once, and its ancestors aren't
      // looked at.
      if (skipPlaceholder && item.isAddedSubtreePlaceholder()) return false
      return this.getProjectTree()?.itemHasSharedAncestor(item, skipPlaceholder) ?? false
    })
  }

  containsAddedSubtreePlaceholder(): boolean {
    return this.read(
      "containsAddedSubtreePlaceholder",
      false,
      item => this.getProjectTree()?.projectSubtreeContainsAddedSubtreePlaceholder(item) ?? false,
    )
  }

  childrenAreInSameTree(other: ProjectReference): boolean {
    // `other` may be a deleted item, but this one must be in the tree. If `other` is found
    // nowhere, `source` is undefined, this item isn't looked up, and the answer is false with a
    // log entry.
    const source = other.getExistingOrDeletedItem() && other.toSource()
    const item = source && this.getItem()
    if (!item) {
      this.logInvalid("childrenAreInSameTree")
      return false
    }
    return item.treeForChildren?.treeId === source.treeId
  }

  isWithinCompleted(): boolean {
    const item = this.getItem()
    // The item's own completion counts as well as that of its ancestors. A missing item gives
    // false without a log entry.
    return item !== undefined && (item.isCompleted || item.getAncestors().some(ancestor => ancestor.isCompleted))
  }

  isDescendantOf(other: ProjectReference): boolean {
    // For a missing item the list of ancestors is empty, so the answer is false and the log names
    // `getAncestors`.
    return this.getAncestors().some(ancestor => ancestor.equals(other))
  }

  getNumDescendants(limit: number | null = null): number {
    const item = this.getItem()
    // `??` replaces only null, so a limit of 0 is kept and gives 0.
    return item ? countDescendants(item.toSource(), limit ?? undefined) : 0
  }

  isValidMove(target: ProjectReference, isUndelete = false): boolean {
    const targetItem = target.getItem()
    if (!targetItem) return false
    const item = isUndelete ? this.itemToUndelete() : this.getItem()
    // Both sides have to agree, the target to take the item and the item to go there. With
    // `isUndelete` the item is searched for among the deleted ones alone, so one that is still in
    // the tree is refused.
    return item !== undefined && targetItem.canMoveUnder(item, isUndelete) && item.canMoveTo(targetItem)
  }

  isValidMoveIntoProjectElement(row: HTMLElement | null | undefined, isUndelete = false): boolean {
    return this.isValidMove(getProjectReferenceFromDomProject(row), isUndelete)
  }

  /** The rows that show the item. */
  getMatchingDomProject(): HTMLElement[] {
    const item = this.getItem()
    // Rows of an item that is gone may still be on the page, so they are looked for by the ids
    // kept here.
    if (!item) return findRows(this.projectid, this.treeId)
    const shown = item.toViewable()
    // The rows can carry another id and belong to another tree than this reference, so both are
    // taken from the viewable item. If that item isn't in the page, no search is made.
    return shown.inDom ? findRows(shown.id, shown.projectTree?.treeId ?? this.treeId) : []
  }

  getElement(): HTMLElement | null {
    return this.getMatchingDomProject()[0] ?? null
  }

  applyLocalEdit(name: string | null = null, note: string | null = null): void {
    // A missing item is skipped without a log entry, as in `setMetadata` and `setExpanded`.
    this.getItem()?.applyLocalEdit(name, note, [], [])
  }

  setMetadata(recipe: (draft: Metadata) => unknown): void {
    this.getItem()?.setMetadata(recipe)
  }

  applyLocalBulkCreateChildren(priority: number, newItems: (ItemRecord | NewItem | Item)[]): ProjectReference[] {
    // New children go below the destination, so those created through a mirror end up under its
    // original. A missing tree and a missing item are checked one after the other because each has
    // its own message.
    const destination = this.toDestination()
    if (!destination.getProjectTree()) {
      reportLog("Called applyLocalBulkCreateChildren() on ProjectReference with an invalid parent")
      return []
    }
    const parent = destination.getItem()
    if (!parent) {
      reportLog("Called getParentReferenceForCreate() on ProjectReference with an invalid parent")
      return []
    }
    // `createUnder` takes the items first and the position second, the reverse of this method.
    return referencesOf(parent.createUnder(newItems, priority))
  }

  applyLocalUndelete(parent: ProjectReference, priority: number): void {
    const item = this.getDeletedItem()
    // If the parent can't be found, nothing happens and the item stays deleted. Only a missing
    // deleted item is logged here.
    if (item) parent.getItem()?.undeleteUnder(item, priority)
    else this.logInvalid("applyLocalUndelete")
  }

  setExpanded(expanded: boolean): void {
    const item = this.getItem()
    if (item) item.isExpanded = expanded
  }

  expandOrCollapseAllDescendants(expanded: boolean): void {
    this.read("expandOrCollapseAllDescendants", undefined, root => {
      if (expanded) expandOriginals(root)
      else collapseWhatIsOpen(root)
      // Called once for the whole subtree, after the walk, when the items already have their new
      // state.
      root.markChanged()
    })
  }

  navigateTo(): void {
    view.navigate(this, null, false, undefined, undefined, true)
  }

  _getNewParentProjectTreeObjectFromReference(reference: ProjectReference): Item | undefined {
    return reference.toDestination().getItem()
  }

  /** A stale row may still be clicked: the answer is then neutral, and the log tells. */
  protected read<R>(operation: string, neutral: R, answer: (item: Item) => R): R {
    const item = this.getItem()
    if (item) return answer(item)
    this.logInvalid(operation)
    return neutral
  }

  protected logInvalid(operation: string): void {
    reportLog(`Called ${operation}() on an invalid ProjectReference`)
  }

  private isEmpty(): boolean {
    return this.projectid === "" && this.treeId === ""
  }

  private itemToUndelete(): Item | undefined {
    const tree = this.getProjectTree()
    // Asks the tree directly and not through `getDeletedItem`, whose log entry would name the
    // wrong operation.
    const item = tree?.getDeletedItemById(this.projectid)
    if (!tree) this.logInvalid("isValidMove")
    else if (!item) reportLog("isValidMove() could not find deleted project tree object")
    return item
  }
}

/** A mirror whose original is open elsewhere below the item stays as it is: it would only show the same again. */
function expandOriginals(root: Item) {
  walkOriginals([root], item => {
    // Children may not have been made yet. They are made before the item is opened and then
    // returned, which gives the walk the next items to visit.
    const children = item.initChildrenIfNeeded()
    item.identity.setExpandedAlone(true)
    return children
  })
}

function collapseWhatIsOpen(root: Item) {
  root.forEachItemInSubtree(item => {
    // A half expanded item counts as open and is closed too. Closed ones are left alone, so no
    // children are made for them.
    if (!item.isExpanded && !item.isHalfExpanded) return
    // Makes a mirror's children, so that they are collapsed too: otherwise they would be open again with the mirror.
    item.initChildrenIfNeeded()
    item.identity.setExpandedAlone(false)
  })
}

function referencesOf(items: Item[]): ProjectReference[] {
  return items.map(item => item.projectReference)
}

const shareAddress = (path: string) => ServerUrl.forOthers(`/s/${path}`)
