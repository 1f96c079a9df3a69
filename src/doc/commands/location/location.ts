import { ioc } from "../../../metal/registries"
import { isLinkPage } from "../../../org/platform/page-globals"
import { view } from "../../../org/ports/view"
import { ServerUrl } from "../../../org/util/server-url"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { findProjectReferenceByProjectIdGlobally, getProjectTreeByRootProjectId } from "../../lookups/find-items"
import { getMainProjectTree, ROOT_PROJECTID } from "../../lookups/open-trees"
import { visualAttributeTypes } from "../../text/attribute-registry"
import { toMarkup } from "../../text/markup/write-markup"

declare module "../../../metal/keys" {
  interface Services {
    /** Whether the user starred a place. */
    "starred:contains": (location: Location) => boolean
  }
}

/** One place of the outline: the zoomed item of a tree, and the search that runs there. */
export class Location {
  /** The place that the page shows. */
  static current: Location | null = null

  readonly projectTreeRootProjectId: string

  constructor(
    readonly zoomedProjectId: string,
    readonly searchQuery: string | null = null,
    projectTreeRootProjectId?: string | null,
  ) {
    this.projectTreeRootProjectId = projectTreeRootProjectId ?? rootIdOfTreeWith(zoomedProjectId)
  }

  static of(to: Reference, searchQuery: string | null = null): Location {
    // A shared list is zoomed by its placeholder: its own root isn't marked as changed with what is below it.
    const reference = to.getItem()?.toViewable().projectReference ?? to
    return new Location(reference.projectid, searchQuery, reference.getProjectTree()?.rootProject.id)
  }

  get uniqueId(): string {
    return `${this.projectTreeRootProjectId}/${this.zoomedProjectId}/${this.getSearchString()}`
  }

  /** The main root without a search. */
  get empty(): boolean {
    return this.none && !this.hasSearch()
  }

  get none(): boolean {
    return this.is(ROOT_PROJECTID)
  }

  is(id: string): boolean {
    return this.zoomedProjectId === id
  }

  getZoomedProjectId(): string {
    return this.zoomedProjectId
  }

  getProjectTreeRootProjectId(): string {
    return this.projectTreeRootProjectId
  }

  getUniqueId(): string {
    return this.uniqueId
  }

  hasSearch(): boolean {
    return Boolean(this.searchQuery)
  }

  getSearchQuery(): string | null {
    return this.searchQuery || null
  }

  getSearchString(): string {
    return this.searchQuery ?? ""
  }

  toProjectReference(): Reference | null {
    const tree = getProjectTreeByRootProjectId(this.projectTreeRootProjectId)
    const reference = tree?.getProjectReferenceById(this.zoomedProjectId)
    const item = reference?.getItem()
    // An item inside a mirror is still known when the one that it stands for is gone, but would take no text.
    return item?.isDisplayable() && item.toSource().valid ? item.toViewable().projectReference : null
  }

  toItem(): Item | null {
    return this.toProjectReference()?.getItem() ?? null
  }

  isValid(): boolean {
    return this.toProjectReference() !== null
  }

  equals(other: Location | null | undefined): boolean {
    return (
      other?.projectTreeRootProjectId === this.projectTreeRootProjectId &&
      other.zoomedProjectId === this.zoomedProjectId &&
      other.searchQuery === this.searchQuery
    )
  }

  getNameText(): string {
    const reference = this.toProjectReference()
    return reference ? reference.getNameInPlainText() || "Home" : "?"
  }

  getNameMarkup(): string {
    const item = this.toItem()
    return item ? toMarkup(item.nameContentText.string, visualAttributeTypes) || "" : "?"
  }

  getJson(): string {
    const { zoomedProjectId, searchQuery, projectTreeRootProjectId } = this
    return JSON.stringify({ zoomedProjectId, searchQuery, projectTreeRootProjectId })
  }

  /** Goes there, or to the main root when the item is gone. */
  navigate(focusAndScroll = true): void {
    const target = this.toProjectReference() ?? getMainProjectTree().getRootProject().projectReference
    view.navigate(target, this.getSearchQuery(), focusAndScroll)
  }

  /** A list shared by someone else is kept under its own root, wherever it was added. */
  getCanonicalLocation(): Location {
    const item = this.toItem()
    return item?.isAddedSubtreePlaceholder()
      ? Location.of(item.toDestination().projectReference, this.searchQuery)
      : this
  }

  isStarred(): boolean {
    return ioc.maybe("starred:contains")?.(this) ?? false
  }

  /** "/" or "/#/" and the item's short id, with the search behind it. */
  getUrl(): string {
    const item = this.toItem()
    // The page of a link keeps its path, or reloading it would open the user's own outline.
    const address = (isLinkPage() ? globalThis.location.pathname : "/") + (item?.url.slice(1) ?? "")
    if (!this.hasSearch()) return address
    // Half an emoji, as a careless cut leaves it, has no place in an address.
    const query = `?q=${encodeURIComponent(this.searchQuery!.replace(/\p{Surrogate}/gu, "\ufffd"))}`
    if (item?.isRoot && item.projectTree?.isShared()) return `${address}#${query}`
    return (address === "/" ? "/#" : address) + query
  }

  getFullUrl(): string {
    return ServerUrl.expand(this.getUrl())
  }
}

function rootIdOfTreeWith(id: string): string {
  const tree = findProjectReferenceByProjectIdGlobally(id)?.getProjectTree() ?? getMainProjectTree()
  return tree.rootProject.id
}
