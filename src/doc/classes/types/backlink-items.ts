import { search } from "../../../org/ports/search"
import { isFeatureOn } from "../../features/feature"
import { type ContentText, parseContentText } from "../../text/content-text"
import { hasVisibleChildren } from "../item-visibility"
import { attachToOriginal, detachFromOriginal } from "../mirrors/attach"
import { ProjectItem } from "../project-item"
import { MirrorItem } from "./mirror-item"
import { MirrorSubItem } from "./mirror-sub-item"

const searchesBacklinks = () => !!search.getActiveSearchQuery()?.getDisplayString().includes("is:backlink")

/** The child under which an item lists those that link to it. */
export class BacklinksRootItem extends ProjectItem {
  declare private count?: { version: number; backlinks: number }

  override get isBacklinkRoot(): boolean {
    return true
  }

  override isDisplayable(): boolean {
    return isFeatureOn("bdl") && super.isDisplayable()
  }

  override isReadOnly(): boolean {
    return true
  }

  override isDuplicable(): boolean {
    return false
  }

  override canMoveTo(): boolean {
    return false
  }

  override canMoveUnder(): boolean {
    return false
  }

  override isSearchable(): boolean {
    return searchesBacklinks() || (this.isCurrentItem && super.isSearchable() && hasVisibleChildren(this))
  }

  override get name(): string {
    if (!this.projectTree?.isInitialized) return ""
    const count = this.countBacklinks()
    return `${count} Backlink${count > 1 ? "s" : ""}`
  }

  override set name(_name: string) {}

  override get hasName(): boolean {
    return true
  }

  override get nameContentText(): ContentText {
    return parseContentText(this.name)
  }

  override get nameFragment(): Node {
    return this.nameContentText.getContentFragment()
  }

  override get nameInPlainText(): string {
    return this.inDom || this.inLeftBarLocation ? this.name : ""
  }

  private countBacklinks(): number {
    if (this.count?.version === this.version) return this.count.backlinks
    let backlinks = 0
    this.forEachItemInSubtree(item => {
      if (item.isBacklink && !item.toDestination().isOriginalNotFound) backlinks += 1
      return item.isBacklink
    })
    this.count = { version: this.version, backlinks }
    return backlinks
  }
}

/** A mirror of an item that links here, listed under the backlinks of the item it links to. */
export class BacklinkMirrorItem extends MirrorItem {
  override get isBacklink(): boolean {
    return true
  }

  override isDisplayable(): boolean {
    return isFeatureOn("bdl") && super.isDisplayable()
  }

  // Listed apart from the original's mirrors: a deleted item may live on in a mirror, but not in a mere backlink.

  override attachMirrorRootToOriginal(): void {
    attachToOriginal(this, "backlinkMirrorRootIds")
  }

  override detachMirrorRootFromOriginal(): void {
    detachFromOriginal(this, "backlinkMirrorRootIds")
  }
}

/** The backlinks of a mirrored item, seen inside the mirror. */
export class BacklinkSubItem extends MirrorSubItem {
  /** Backlinks met again inside a backlink aren't followed. */
  override get isCircular(): boolean {
    return this.getAncestors().some(above => above.isBacklinkRoot)
  }

  override isSearchable(): boolean {
    return searchesBacklinks() || (this.isCurrentItem && !this.isCircular && hasVisibleChildren(this))
  }

  override get nameInPlainText(): string {
    return this.toSource().name
  }
}
