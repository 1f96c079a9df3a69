import { currentlySkippingPushPolls } from "../lookups/visible-contents"
import type { ProjectTree } from "../trees/project-tree"

interface Wishes {
  /** "" stands for everything on the page, a share id for that list alone. */
  shareIds: Set<string>
  /** Something was signalled: it is asked for although the window has no focus. */
  isForced: boolean
}
const noWishes = (): Wishes => ({ shareIds: new Set(), isForced: false })

/**
 * What the next exchange must ask for. Signals that come while another request waits or runs add to it, else their
 * change would show an hour later.
 */
let next = noWishes()
/** What the latest exchange has asked for. */
let latest = noWishes()

export function wish(shareId: string, isForced = false): void {
  next.shareIds.add(shareId)
  next.isForced ||= isForced
}

export const isExchangeForced = (): boolean => next.isForced

/** For an exchange that begins. Answers whether it asks for a tree. */
export function takeWishes(): (tree: ProjectTree) => boolean {
  latest = next
  next = noWishes()
  const shareIds = [...latest.shareIds]
  return tree => shareIds.some(shareId => !currentlySkippingPushPolls(tree, shareId))
}

/** The latest exchange came to nothing: the next one asks for the same. */
export function wishAgain(): void {
  for (const shareId of latest.shareIds) wish(shareId, latest.isForced)
}
