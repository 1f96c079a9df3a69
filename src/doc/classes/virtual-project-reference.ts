/*
 * Lets a reference to a mirrored item lead to the item that is shown. `createByItem` makes one
 * only when the item's destination has an id of its own, and the constructor looks up the
 * original's reference once. Source and destination are instead resolved at each call, and both
 * fall back to this reference when no item is found.
 */
import { reportLog } from "../../org/errors/report"
import { findProjectReferenceByProjectIdGlobally } from "../lookups/find-items"
import { findRows } from "../lookups/item-rows"
import type { Item } from "./item"
import { ProjectReference } from "./project-reference"
import type { Reference } from "./reference"

/** The reference of a mirror, or of an item inside one. It follows the mirror to the item that is shown. */
export class VirtualProjectReference extends ProjectReference {
  readonly originalProjectReference: Reference

  constructor(
    projectid: string,
    readonly originalProjectId: string,
    treeId: string,
  ) {
    super(projectid, treeId)
    // Readonly and set only here: an original that can't be found at this moment leaves an empty
    // reference for good.
    this.originalProjectReference =
      findProjectReferenceByProjectIdGlobally(originalProjectId) ?? new ProjectReference("", "")
  }

  static override createByItem(item: Item): ProjectReference {
    const original = item.toDestination()
    // An item that is its own destination is no mirror to follow, so it ends in the log and an
    // empty plain reference, not in null.
    if (original.id && original.id !== item.id) {
      return new VirtualProjectReference(item.id, original.id, item.projectTree?.treeId ?? "")
    }
    reportLog(
      original.id
        ? "item has originalId that is equal to the item's id, return empty project reference instead"
        : "no original item has been found to create mirror project reference, return empty project reference instead",
    )
    return new ProjectReference("", "")
  }

  override toSource(): Reference {
    return this.getExistingOrDeletedItem()?.toSource().projectReference ?? this
  }

  override toDestination(): Reference {
    return this.getExistingOrDeletedItem()?.toDestination().projectReference ?? this
  }

  override isVirtual(): boolean {
    return true
  }

  override isInReadOnlyTree(): boolean {
    return this.read("isInReadOnlyTreee", false, () => this.toSource().getProjectTree()?.isReadOnly() ?? false)
  }

  override childrenAreInSameTree(other: Reference): boolean {
    const destination = this.toDestination()
    // The comparison ends the recursion: a reference that is its own destination would otherwise
    // call itself forever.
    if (!destination.equals(this)) return destination.childrenAreInSameTree(other.toSource())
    return this.read("childrenAreInSameTree", false, item => item.treeForChildren?.treeId === other.treeId)
  }

  override getMatchingDomProject(): HTMLElement[] {
    return findRows(this.projectid, this.treeId)
  }
}
