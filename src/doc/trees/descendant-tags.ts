import { hooks } from "../../metal/registries"
import { type TagCountsApi, tagging } from "../../org/ports/tagging"
import type { Item } from "../classes/item"
import { isMirror } from "../classes/mirrors/is-mirror"
import { getMainProjectTreeIfReady } from "./registry"

/**
 * Recounts the tags below an item from the counts of the single items, and for a root those of the whole document. A
 * loop, children before their parents.
 */
export function initializeGlobalDescendantTagCounts(top: Item): void {
  const items: Item[] = []
  const waiting = [top]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    items.push(item)
    if (!isMirror(item)) for (const child of item.children) waiting.push(child)
  }
  const sums = new TagSums()
  for (const item of items.reverse()) sums.add(item, item === top ? null : item.parent)
}

/** Adds up the tags of items that come after all their children. */
class TagSums {
  private sums = new Map<string, TagCountsApi>()

  /** Something below the item has tags. */
  has(item: Item): boolean {
    return this.sums.has(item.id)
  }

  add(item: Item, parent: Item | null): void {
    const below = this.sums.get(item.id)
    this.sums.delete(item.id)
    // A mirror's tags are counted where its original stands.
    const manager = isMirror(item) ? undefined : item.tagManager
    if (item.isMainDocumentRoot) {
      const total = below ?? tagging.createTagCounts()
      if (total && manager?.tagCounts && getMainProjectTreeIfReady()?.isShared()) total.add(manager.tagCounts)
      if (total) tagging.setGlobalTagCounts(total)
      this.sums = new Map()
      return
    }
    if (!manager) return
    if (below || manager.descendantTagCounts) manager.descendantTagCounts = below
    if (parent) for (const counts of [manager.tagCounts, below]) this.addTo(parent.id, counts)
  }

  private addTo(id: string, counts: TagCountsApi | undefined) {
    if (!counts || counts.isEmpty()) return
    let sum = this.sums.get(id)
    if (!sum) {
      sum = tagging.createTagCounts()
      if (!sum) return
      this.sums.set(id, sum)
    }
    sum.add(counts)
  }
}

// At the start the tagging worker has counted the single items already; the walk over all items adds them up.
const startSums = new TagSums()
hooks.middleware("item:post-init:backtrack", (visit, next) => {
  const { item, initialTags } = visit
  const tags = initialTags.get(item.id)
  const manager = tags && !isMirror(item) ? item.tagManager : undefined
  if (manager) {
    manager.tagCounts ??= tagging.createTagCounts()
    for (const [tag, count] of Object.entries(tags!)) manager.tagCounts?.applyTagDelta(tag, count)
  }
  // Asking an item for its tags makes it count them: most items have none, and the start sees them all.
  if (manager || startSums.has(item) || item.isMainDocumentRoot) startSums.add(item, item.parent)
  return next(visit)
})

tagging.bind({ initializeGlobalDescendantTagCounts })
