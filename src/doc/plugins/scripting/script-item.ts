/*
 * Gives scripts a stable view of the outline's items and provides the warnings for names that are
 * on their way out. wrap and wrapAll turn model items into Items, and the getters that lead to
 * other items use them, so scripts get wrappers back. Names and notes are read through withTyped,
 * which first saves text that is still being typed. deprecated and the older methods share one set
 * of names that have already warned.
 */
import { saveEditingContent } from "../../../editor/content"
import type { Item as ProjectItem } from "../../classes/item"
import { getVisibleChildItems } from "../../classes/item-visibility"
import { getMainProjectTree } from "../../lookups/open-trees"
import { rowOf } from "../../screen/rows"

/** An item as scripts see it. Its methods only read, and stay as they are when the model changes. */
export class Item {
  /**
   * `data` is the live model item, not a copy, so an Item kept by a script shows later changes
   * too.
   */
  constructor(readonly data: ProjectItem) {}

  getId() {
    return this.data.id
  }
  getName() {
    return withTyped(this.data).name
  }
  getNote() {
    return withTyped(this.data).note
  }
  getNameInPlainText() {
    return withTyped(this.data).nameInPlainText
  }
  getNoteInPlainText() {
    return withTyped(this.data).noteInPlainText
  }
  isExpanded() {
    return this.data.isExpanded
  }
  isCompleted() {
    return this.data.isCompleted
  }
  isShared() {
    return Boolean(this.data.sharedInfo)
  }
  getParent(): Item | null {
    return wrap(this.data.parent)
  }
  getAncestors(): Item[] {
    return wrapAll(this.data.getAncestors())
  }
  getChildren(): Item[] {
    return wrapAll(this.data.children)
  }
  getVisibleChildren(ignoreSearch = false): Item[] {
    return wrapAll(getVisibleChildItems(this.data, ignoreSearch))
  }
  getNextVisibleSibling(ignoreSearch = false): Item | null {
    return wrap(this.data.getNextPotentiallyVisibleSibling(ignoreSearch))
  }
  getPreviousVisibleSibling(ignoreSearch = false): Item | null {
    return wrap(this.data.getPreviousPotentiallyVisibleSibling(ignoreSearch))
  }
  getPriority() {
    return this.data.priority
  }
  isMainDocumentRoot() {
    return this.data.isMainDocumentRoot
  }
  getUrl() {
    return this.data.url
  }
  /**
   * Wrappers are made anew at each lookup, so two Items for the same item aren't `===`. The model
   * items behind them are compared instead; null or undefined gives false.
   */
  equals(other: Item | null | undefined) {
    return this.data === other?.data
  }
  getSharedUrl() {
    return this.data.projectReference.getSharedUrl()
  }
  getLastModifiedByUserId() {
    return this.data.lastModifiedByUserId
  }
  getLastModifiedDate() {
    return this.data.lastModifiedDate
  }
  getCompletedDate(): Date | null {
    const { completed } = this.data
    // Compared with false itself, so that a timestamp of 0 still counts as completed. The
    // timestamp has to be converted by the tree it belongs to; where the destination has no tree,
    // the date is null.
    return completed === false
      ? null
      : (this.data.toDestination().projectTree?.clientTimestampToDate(completed) ?? null)
  }
  getNumDescendants(limit?: number) {
    return this.data.toDestination().projectReference.getNumDescendants(limit)
  }
  /** Only items near the window have a row. */
  getElement() {
    return rowOf(this.data)
  }
  isReadOnly() {
    return this.data.isReadOnly()
  }
  isEmbedded() {
    // The first test counts a placeholder as embedded even if it belongs to the main tree; the
    // second covers the items of other trees.
    return this.data.isAddedSubtreePlaceholder() || this.data.projectTree !== getMainProjectTree()
  }
  getSharedInfo() {
    return this.data.sharedInfo
  }
  isAddedSubtreePlaceholder() {
    return this.data.isAddedSubtreePlaceholder()
  }
  getTagManager() {
    return this.data.tagManager
  }
  containsAddedSubtreePlaceholder() {
    return this.data.projectReference.containsAddedSubtreePlaceholder()
  }
  hasSharedAncestor(skipPlaceholder?: boolean) {
    return this.data.projectReference.hasSharedAncestor(skipPlaceholder)
  }
  isWithinCompleted() {
    return this.data.projectReference.isWithinCompleted()
  }

  /**
   * An omitted `ignoreSearch` is passed on as undefined, which sets off the default of false in
   * the newer method. The same holds for the two sibling methods below.
   */
  getPotentiallyVisibleChildren(ignoreSearch?: boolean): Item[] {
    warnDeprecated("Item.getPotentiallyVisibleChildren", "Item.getVisibleChildren")
    return this.getVisibleChildren(ignoreSearch)
  }

  getNextPotentiallyVisibleSibling(ignoreSearch?: boolean): Item | null {
    warnDeprecated("Item.getNextPotentiallyVisibleSibling", "Item.getNextVisibleSibling")
    return this.getNextVisibleSibling(ignoreSearch)
  }

  getPreviousPotentiallyVisibleSibling(ignoreSearch?: boolean): Item | null {
    warnDeprecated("Item.getPreviousPotentiallyVisibleSibling", "Item.getPreviousVisibleSibling")
    return this.getPreviousVisibleSibling(ignoreSearch)
  }

  isMainTreeRoot() {
    warnDeprecated("Item.isMainTreeRoot", "Item.isMainDocumentRoot")
    return this.isMainDocumentRoot()
  }
}

/** A script that adds to a text would otherwise write over what was typed a moment ago. */
function withTyped(item: ProjectItem) {
  // With "a" stored and "bc" typed behind it, the getter returns "abc". The check avoids a save at
  // each read when nothing is waiting.
  if (item.unsaved) saveEditingContent()
  return item
}

/**
 * Both null and undefined come out as null, so callers have one empty value to check for.
 */
export const wrap = (item: ProjectItem | null | undefined): Item | null => (item ? new Item(item) : null)
export const wrapAll = (items: readonly ProjectItem[]): Item[] => items.map(item => new Item(item))

/**
 * Kept by name for as long as the page lives; after a reload each name can warn once more.
 */
const warned = new Set<string>()

function warnDeprecated(name: string, replacement: string | null) {
  if (warned.has(name)) return
  warned.add(name)
  const advice = replacement ? `use ${replacement}` : "contact support if you need a replacement for this function"
  console.warn(`${name} is deprecated and will be removed soon. Please ${advice}.`)
}

/** The action, with a warning at its first call. */
export function deprecated<This, Values extends unknown[], Result>(
  name: string,
  replacement: string | null,
  action: (this: This, ...values: Values) => Result,
) {
  // An ordinary function, since the action gets the `this` of the caller: methods on a set of
  // elements rely on it. The warning comes first, so it shows even if the action throws.
  return function (this: This, ...values: Values): Result {
    warnDeprecated(name, replacement)
    return action.apply(this, values)
  }
}
