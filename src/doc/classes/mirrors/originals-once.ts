import type { Item } from "../item"
import { isMirror, isMirrorRoot } from "./is-mirror"

/**
 * Says where a walk goes on, so that mirrors which lie in each other don't lead it round for ever: it enters each original
 * once, in its own place if that is part of the walk.
 *
 * What lies within a completed item may be hidden, so such a place doesn't stand for others.
 */
export class OriginalsOnce {
  /** By the ids of the items at which the walk has entered an original: whether that was within a completed item. */
  private readonly entries = new Map<string, boolean>()

  /** Notes that the walk starts at this item, even if it has entered it before. */
  begin(top: Item, withinCompleted: boolean): void {
    this.entries.set(top.toDestination().id, withinCompleted)
  }

  /** Whether to go into a mirror. Ask this only once everything outside of mirrors has been walked. */
  entersMirror(mirror: Item, withinCompleted: boolean): boolean {
    const original = mirror.toDestination()
    if (original.isOriginalNotFound) return false
    let known: boolean | undefined
    let isCompleted = false
    for (let each: Item | null = original; each && known === undefined; each = each.parent) {
      known = this.entries.get(each.id)
      if (known === false) known = isCompleted
      isCompleted ||= each.isCompleted
    }
    return this.enters(original.id, known, withinCompleted)
  }

  /** Whether to go into an item inside a mirror, which the walk may have entered already through a mirror of its own. */
  entersItem(item: Item, withinCompleted: boolean): boolean {
    const { id } = item.toDestination()
    const known = this.entries.get(id)
    return known === undefined || this.enters(id, known, withinCompleted)
  }

  private enters(id: string, known: boolean | undefined, withinCompleted: boolean): boolean {
    if (known === false || (known && withinCompleted)) return false
    this.entries.set(id, withinCompleted)
    return true
  }
}

/**
 * Goes through all that a page can show below some items, each original once: mirrors after all else, those nearest to
 * the items first, and lists of backlinks last. `open` gets every item that the walk enters, parents first, and answers
 * the children with which it goes on.
 */
export function walkOriginals(tops: readonly Item[], open: (item: Item) => readonly Item[]): void {
  const originals = new OriginalsOnce()
  const starts = tops.map(item => ({ item, withinCompleted: item.isCompleted }))
  let backlinks: typeof starts = []
  for (const { item, withinCompleted } of starts) originals.begin(item, withinCompleted)
  for (let index = 0; index < starts.length; index++) {
    const start = starts[index]!
    if (index < tops.length || originals.entersMirror(start.item, start.withinCompleted)) {
      const isInMirror = isMirror(start.item)
      const path = [{ children: open(start.item), next: 0, withinCompleted: start.withinCompleted }]
      for (let list = path.at(-1); list; list = path.at(-1)) {
        const item = list.children[list.next++]
        if (!item) {
          path.pop()
          continue
        }
        const withinCompleted = list.withinCompleted || item.isCompleted
        if (isMirrorRoot(item)) (item.isBacklink ? backlinks : starts).push({ item, withinCompleted })
        else if (!isInMirror || originals.entersItem(item, withinCompleted)) {
          path.push({ children: open(item), next: 0, withinCompleted })
        }
      }
    }
    if (index === starts.length - 1) {
      for (const backlink of backlinks) starts.push(backlink)
      backlinks = []
    }
  }
}
