/*
 * Resolves an address to an outline item in two lookups: the short id in the address gives the
 * long id, and the long id gives the item. The factory methods keep only addresses whose short id
 * is known.
 */
import { shortIdOf } from "../../../doc/classes/decorators/linked-items"
import type { Item } from "../../../doc/classes/item"
import { isOurDomainLink, navigateToInternalLink } from "../../../doc/commands/location"
import { findItemByProjectIdGlobally, findProjectIdByTruncatedProjectIdGlobally } from "../../../doc/lookups/find-items"
import { AttributeType } from "../../../doc/text/attribute-registry"
import type { ContentText } from "../../../doc/text/content-text"
import type { LinkValue } from "../../../doc/text/kinds/link"

/** An address that names an item by its short id, on whatever host. */
export class InternalLink {
  static readonly hash = shortIdOf
  static readonly isOurDomainLink = isOurDomainLink

  static from(address: string): InternalLink | null {
    const link = new InternalLink(address)
    return link.valid ? link : null
  }

  static allIn(text: ContentText): InternalLink[] {
    return text.spans
      .allOf(AttributeType.Link)
      .flatMap(({ value }) => InternalLink.from((value as LinkValue).href) ?? [])
  }

  constructor(readonly href: string) {}

  /**
   * Throws for an unknown short id. Instances made by from have passed that check; those made by
   * the constructor may not have.
   */
  get targetID(): string {
    const shortId = shortIdOf(this.href)
    const id = findProjectIdByTruncatedProjectIdGlobally(shortId)
    if (!id) throw new Error(`Long ID doesn't exist for "${shortId}"`)
    return id
  }

  /** Null when the item was deleted. */
  get target(): Item | null {
    return findItemByProjectIdGlobally(this.targetID)
  }

  /**
   * Tells only that the short id is known. The item itself may be gone, so target can still be
   * null.
   */
  get valid(): boolean {
    return findProjectIdByTruncatedProjectIdGlobally(shortIdOf(this.href)) !== null
  }

  open(): boolean {
    return navigateToInternalLink(this.href)
  }
}
