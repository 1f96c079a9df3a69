import { reportLog } from "../../org/errors/report"
import type { InitialTags, TagManagerApi } from "../../org/ports/tagging"
import { findTags } from "../../org/text/find-tags"
import type { Item } from "../classes/item"
import { isMirror } from "../classes/mirrors/is-mirror"
import type { Reference } from "../classes/reference"
import { ownPlainText } from "../search/jump/search-result-entry"

export interface TagEntry {
  tag: string
  count: number
}

/** How often each tag stands somewhere, whatever its case. In a difference of two, counts may be negative. */
export class TagCounts {
  /** By the tag in lower case. `canonicalName` is the spelling that came first, where that is another. */
  readonly tagInfoMap = new Map<string, { count: number; canonicalName: string | undefined }>()

  constructor(other?: TagCounts) {
    if (other) this.add(other)
  }

  applyTagDelta(tag: string, delta: number): void {
    const key = tag.toLowerCase()
    this.change(key, delta, key === tag ? undefined : tag)
  }

  add(other: TagCounts, negate = false): void {
    other.tagInfoMap.forEach(({ count, canonicalName }, key) => {
      this.change(key, negate ? -count : count, canonicalName)
    })
  }

  subtract(other: TagCounts): void {
    this.add(other, true)
  }

  incrementWithString(text: string): void {
    for (const { tag } of findTags(text)) this.applyTagDelta(tag, 1)
  }

  isEmpty(): boolean {
    return this.tagInfoMap.size === 0
  }

  /** The tags that begin with the prefix, the most used first. `exclude` holds tags in lower case. */
  getTagList(prefix = "", limit?: number | null, offset = 0, exclude?: { has(key: string): boolean }): TagEntry[] {
    const start = prefix.toLowerCase()
    const wanted = offset + (limit ?? Number.POSITIVE_INFINITY)
    let list: TagEntry[] = []
    // The last of the best tags so far. Few of thousands are asked for, and what comes after this one is never sorted.
    let last: TagEntry | undefined
    for (const [key, { count, canonicalName }] of this.tagInfoMap) {
      if (!key.startsWith(start) || exclude?.has(key)) continue
      const entry = { tag: canonicalName ?? key, count }
      if (last && compareTags(entry, last) > 0) continue
      list.push(entry)
      if (list.length < 2 * wanted) continue
      list = list.sort(compareTags).slice(0, wanted)
      last = list.at(-1)
    }
    return list.sort(compareTags).slice(offset, wanted)
  }

  private change(key: string, delta: number, canonicalName: string | undefined) {
    const info = this.tagInfoMap.get(key)
    const count = (info?.count ?? 0) + delta
    if (count === 0) this.tagInfoMap.delete(key)
    else if (info) info.count = count
    else this.tagInfoMap.set(key, { count, canonicalName })
  }
}

function compareTags(a: TagEntry, b: TagEntry): number {
  const isNumber = ({ tag }: TagEntry) => Number(tag[1]! >= "0" && tag[1]! <= "9")
  return b.count - a.count || isNumber(a) - isNumber(b) || (a.tag < b.tag ? -1 : 1)
}

let globalTagCounts = new TagCounts()

/** The tags of the whole document, with the lists that others share into it. */
export const getGlobalTagCounts = (): TagCounts => globalTagCounts

/** A copy of the counts of an item and all below it. */
export function tagCountsForItem(item: Item): TagCounts {
  if (item.isMainDocumentRoot) return new TagCounts(globalTagCounts)
  return managerOf(item)?.getSubtreeTagCounts() ?? new TagCounts()
}

/** Keeps the tag counts of one item. An edit costs a look at its own text and, if tags changed, a walk to the root. */
export class TagManager implements TagManagerApi {
  descendantTagCounts: TagCounts | undefined

  constructor(
    private readonly item: Item,
    /** Replaced, never changed: items with the same tags may share one. */
    public tagCounts = countOwnTags(item),
  ) {}

  getTagCounts(): TagCounts {
    return this.tagCounts ?? new TagCounts()
  }

  getSubtreeTagCounts(): TagCounts {
    const counts = new TagCounts(this.tagCounts)
    if (this.descendantTagCounts) counts.add(this.descendantTagCounts)
    return counts
  }

  /** With `quiet` the ancestors aren't told: all sums are made anew afterwards. */
  nameOrNoteChanged(quiet = false): void {
    const counts = countOwnTags(this.item)
    if (!counts && !this.tagCounts) return
    const delta = new TagCounts(counts)
    delta.subtract(this.getTagCounts())
    if (delta.isEmpty()) return
    this.tagCounts = counts
    // The root of a shared list has its placeholder for a parent, and both have this very manager.
    if (!quiet) goUp(this.item.toViewable().parent, delta)
  }

  /** Without `from` the item is new, without `to` it is gone. */
  itemMoved(from: Reference | null, to: Reference | null): void {
    if (from?.equals(to) || (!this.tagCounts && !this.descendantTagCounts)) return
    const counts = this.getSubtreeTagCounts()
    // Adding first keeps the spelling of a tag that stands only here.
    if (to) goUp(to.translateToGlobalProjectTreeObject(), counts)
    if (from) goUp(from.translateToGlobalProjectTreeObject(), counts, true)
  }

  applyTagCountsDelta(delta: TagCounts, negate = false): void {
    this.descendantTagCounts ??= new TagCounts()
    this.descendantTagCounts.add(delta, negate)
  }
}

/** Makes the manager if the item has none yet. A mirror's is its original's, a placeholder's that of the list's root. */
const managerOf = (item: Item) => item.tagManager as TagManager | undefined

function goUp(start: Item | null | undefined, delta: TagCounts, negate = false) {
  let item = start
  for (; item && !item.isMainDocumentRoot; item = item.parent) managerOf(item)?.applyTagCountsDelta(delta, negate)
  if (start && !item) reportLog("Found a null parent before we found the root of the tree")
  globalTagCounts.add(delta, negate)
}

/** Far cheaper than looking for tags, and false for most texts. */
export const mayHoldTags = (markup: string | undefined): boolean =>
  markup !== undefined && (markup.includes("#") || markup.includes("@"))

function countOwnTags({ nm, no }: Item): TagCounts | undefined {
  if (!mayHoldTags(nm) && !mayHoldTags(no)) return undefined
  const counts = new TagCounts()
  for (const markup of [nm, no]) if (markup) counts.incrementWithString(ownPlainText(markup))
  return counts.isEmpty() ? undefined : counts
}

/** Sums up the tags below an item anew, and for the main root those of the whole document. */
export function initializeGlobalDescendantTagCounts(top: Item, initialTags?: InitialTags): void {
  const known = initialTags && new KnownTags(initialTags)
  // Children before their parents, in a loop: outlines are thousands of levels deep.
  const path: { item: Item; children: Item[]; place: number; sum?: TagCounts }[] = []
  const enter = (item: Item) => path.push({ item, children: item.children, place: 0 })

  const leave = (item: Item, below?: TagCounts) => {
    const manager = managerIfNeeded(item.as ? item.toDestination() : item, below !== undefined, known)
    if (!manager) return
    manager.descendantTagCounts = below
    const parent = path.at(-1)
    if (!parent) return
    for (const counts of [manager.tagCounts, below]) if (counts) (parent.sum ??= new TagCounts()).add(counts)
  }

  if (!isMirror(top)) enter(top)
  for (let step = path.at(-1); step; step = path.at(-1)) {
    const child = step.children[step.place++]
    if (!child) leave(path.pop()!.item, step.sum)
    // A mirror's tags are counted where its original stands.
    else if (isMirror(child)) continue
    else if (child.children.length) enter(child)
    else leave(child)
  }
  if (top.isMainDocumentRoot) globalTagCounts = managerOf(top)?.getSubtreeTagCounts() ?? new TagCounts()
}

/** Most items have no tags and none below them. They get no manager, which would cost memory. */
function managerIfNeeded(item: Item, hasTagsBelow: boolean, known?: KnownTags): TagManager | undefined {
  if (!mayHoldTags(item.nm) && !mayHoldTags(item.no)) {
    return hasTagsBelow || item.identity.hasTagManager ? managerOf(item) : undefined
  }
  const counts = known?.countsOf(item.id)
  if (counts) item.tag_mgr = new TagManager(item, counts)
  return managerOf(item)
}

/** What the tagging worker has counted. Items with the same tags share their counts. */
class KnownTags {
  private readonly shared = new Map<string, TagCounts>()

  constructor(private readonly initialTags: InitialTags) {}

  countsOf(id: string): TagCounts | undefined {
    const tags = this.initialTags.get(id)
    if (!tags) return undefined
    const key = JSON.stringify(tags)
    let counts = this.shared.get(key)
    if (!counts) {
      counts = new TagCounts()
      for (const [tag, count] of Object.entries(tags)) counts.applyTagDelta(tag, count)
      this.shared.set(key, counts)
    }
    return counts
  }
}
