import type { Item } from "../classes/item"
import type { BaseChange } from "./changes"

declare module "../../metal/keys" {
  interface HookValues {
    /** Steps drop annotations that a row shouldn't show. */
    "updates:display-annotations": { annotations: readonly Annotation[]; item: Item }
  }
  interface HookAnswers {
    "updates:display-annotations": { annotations: readonly Annotation[]; item: Item }
  }
}

export type AnnotationAction = "added" | "edited" | "moved" | "completed" | "mentioned"

/** An unread change as the updates view tells it. */
export interface Annotation {
  readonly change: BaseChange
  readonly action: AnnotationAction
}

/** The unread items of one subtree, its top included, for one group of changes. */
export interface UnreadCounter {
  /** False when the running search asks for no counter; all is then empty. */
  readonly isValid: boolean
  unreadSize(): number
  allUnread(): string[]
  isItemUnread(): boolean
  availableAnnotations(): readonly Annotation[]
}

/** What the updates plug-in offers for every item. A mirror or placeholder answers for the item that it shows. */
export interface UpdatesFeature {
  readonly unreadAnnotations: readonly Annotation[]
  /** The counter that the running search is about. */
  activeCounter(): UnreadCounter
  /** Unread items of the subtree that don't mention the user. */
  updatesCountToShow(): number
  mentionsCountToShow(): number
  /** The item itself is unread in the active counter. */
  hasUpdates(): boolean
  unreadIds(excludeSelf?: boolean): string[]
  unreadIdsInAll(excludeSelf?: boolean): string[]
  isInSharedSpace(): boolean
  // These three make operations: call them inside a batch.
  markRead(): void
  markSubtreeRead(): void
  /** In the mentions view only the subtrees of the mentioning items, else the whole subtree. */
  markAllRead(): void
}

/** Makes the item's decorators, so rows ask it only after a cheaper test. Nothing without the updates plug-in. */
export const updatesOf = (item: Item): UpdatesFeature | undefined => item.featured("updates")

/** Other people may see the item: it lies in somebody else's list, or in or at a shared item. Allocates nothing. */
export function isInSharedSpace(item: Item): boolean {
  const destination = item.toDestination()
  if (destination.projectTree?.isShared() !== false) return true
  for (let each: Item | undefined = destination; each; each = each.pa) if (each.shared_info) return true
  return false
}
