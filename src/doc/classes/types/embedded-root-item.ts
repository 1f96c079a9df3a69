/*
 * Lets the root of a shared tree be seen through its placeholder in the main tree. Address,
 * visibility and search marks all rest on one lookup, which answers the root itself when it finds
 * no placeholder.
 */
import { reportLog } from "../../../org/errors/report"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import type { Item } from "../item"
import { ProjectItem } from "../project-item"

/** The root of a tree that another user shares. The main tree shows it in the place of its placeholder. */
export class EmbeddedRootItem extends ProjectItem {
  /** The item through which this root is seen. */
  subtreesToPlaceholders(): Item {
    const tree = this.projectTree
    if (!this.isRoot || !tree?.isAuxiliary()) return this
    const shareId = tree.getShareId()
    if (!shareId) {
      reportLog("No share ID for an auxiliary tree")
      return this
    }
    const placeholder = getMainProjectTreeIfReady()?.getSharedSubtreePlaceholder(shareId)
    if (!placeholder) reportLog("No placeholder found for an auxiliary tree")
    return placeholder ?? this
  }

  override toViewable(): Item {
    return this.subtreesToPlaceholders()
  }

  override isEmbeddedRoot(): boolean {
    return true
  }

  override isEmbedded(): boolean {
    return true
  }

  override get fullUrl(): string {
    const viewable = this.subtreesToPlaceholders()
    // Asking `viewable` when it is this item would call this getter again without end.
    return viewable === this ? super.fullUrl : viewable.fullUrl
  }

  override get isPotentiallyVisible(): boolean {
    // A missing tree gives `undefined`, which counts as not visible.
    return this.subtreesToPlaceholders() !== this && this.projectTree?.isDefunct === false
  }

  override markSearchMatch(query: any): void {
    super.markSearchMatch(query)
    const viewable = this.toViewable()
    // The placeholder needs a mark of its own; without the check, a root that stands for itself
    // would recurse forever.
    if (viewable.id !== this.id) viewable.markSearchMatch(query)
  }
}
