import type { HookStep } from "../../../metal/keys"
import type { Item, ItemDecorator, NewItem } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { wouldShowToOthers } from "../../classes/readers"
import {
  type Annotation,
  asksForMyMentions,
  featureTime,
  hasMentions,
  isInSharedSpace,
  isUpdatesEnabled,
  isUpdatesView,
  mentionParser,
  replaceAllInString,
  type Stamp,
  type UnreadCounter,
  type UpdatesFeature,
} from "../../collaboration"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import { ItemMetadata } from "../../model/item-metadata"
import type { ItemRecord } from "../../model/item-record"
import type { MetadataPatch } from "../../model/metadata-patch"
import {
  activeCounter,
  counterOfAll,
  mentionsCountToShow,
  noteItem,
  unreadAnnotationsOf,
  updatesCountToShow,
} from "./counters"
import { EntryPatches } from "./entry-patches"
import { addCurrentUserToParticipantsList, join, leave, noteNames } from "./participants"
import { markRead, markSubtreesRead } from "./read-marks"

let indentOutdentFlag = false

/** Indenting is part of writing: nobody is told of it as a move. */
export const withoutMoveStamps: HookStep<"move:indent-outdent"> = (_, next) => {
  indentOutdentFlag = true
  try {
    return next()
  } finally {
    indentOutdentFlag = false
  }
}

/**
 * Stamps the user's changes in shared spaces with who and when, so that the others see them as updates, and keeps the
 * user among the participants. It also is the item's "updates" feature, but holds no state: the counters do.
 */
export class UpdatesDecorator implements ItemDecorator, UpdatesFeature {
  static readonly lazy = true
  readonly featureId = "updates"

  constructor(public item: Item) {}

  /** Takes every item; this is the one place where a feature sees each as it is made. */
  static matches(item: Item): boolean {
    noteItem(item)
    noteNames(item)
    return true
  }

  static isIdle(item: Item, operation: string): boolean {
    switch (operation) {
      case "applyLocalShare":
        return false
      // These three are asked of every item of a subtree.
      case "beforeDelete":
        return !item.as
      case "duplicateProjectTree":
      case "copyProjectTree":
        return !needsNewStamps(item.toDestination())
      default:
        return !isInSharedSpace(item) && !isUpdatesView()
    }
  }

  // Stamps

  createUnder(newItems: (ItemRecord | NewItem | Item)[], priority: number): Item[] {
    if (!this.stamps) return this.item.createUnder(newItems, priority)
    addCurrentUserToParticipantsList(this.destination)
    return this.item.createUnder(newItems.map(withInitialMetadata), priority)
  }

  applyLocalEdit(
    name: string | null = null,
    note: string | null = null,
    patches: MetadataPatch[] = [],
    inversePatches: MetadataPatch[] = [],
  ): unknown {
    const { item, destination } = this
    // Keeps the item among the results, since the edit may replace the very change for which it is shown.
    if (item.searchResult.matches && isUpdatesView()) item.isCreatedForSearch = true
    if ((name === null && note === null) || !this.stamps)
      return item.applyLocalEdit(name, note, patches, inversePatches)

    const stamp = this.changesData()
    const newName = name && replaceAllInString(name, stamp)
    const newNote = note && replaceAllInString(note, stamp)
    addCurrentUserToParticipantsList(destination)
    const changes = new EntryPatches(destination, "changes").set("et", stamp)
    const mentions = mentionParser.parse(newName ?? item.name, newNote ?? item.note, destination.projectTree)
    if (Object.keys(mentions).length || changes.get("mn")) changes.set("mn", mentions)
    return item.applyLocalEdit(
      newName,
      newNote,
      [...patches, ...changes.patches],
      [...changes.inversePatches, ...inversePatches],
    )
  }

  moveUnder(items: Item[], priority?: number): Item[] {
    if (indentOutdentFlag || !this.stamps) return this.item.moveUnder(items, priority)
    // A mirror that moves leaves its original where it is.
    const sources = items.map(item => item.toSource()).filter(source => !isMirror(source))
    // Others have no business with the place outside their list.
    const formerParents = new Map(
      sources.map(source => [source, wouldShowToOthers(source, this.item) ? {} : { from: source.pa?.id }]),
    )
    const moved = this.item.moveUnder(items, priority)
    if (!moved.length) return moved
    const stamp = this.changesData()
    for (const [source, from] of formerParents)
      new EntryPatches(source, "changes").set("mv", { ...stamp, ...from }).apply()
    addCurrentUserToParticipantsList(moved[0]!.toSource())
    return moved
  }

  applyLocalComplete(): void {
    this.item.applyLocalComplete()
    if (!this.stamps) return
    addCurrentUserToParticipantsList(this.destination)
    new EntryPatches(this.destination, "changes").set("cp", { by: this.changesData().by }).apply()
  }

  applyLocalDelete(): void {
    if (!this.item.as && this.stamps) addCurrentUserToParticipantsList(this.destination)
    this.item.applyLocalDelete()
  }

  beforeDelete(): boolean {
    const skipsChildren = this.item.beforeDelete()
    const root = this.item.added_subtree?.getRootProject()
    if (root) leave(root)
    return skipsChildren
  }

  applyLocalShare(): Item {
    join(this.destination)
    return this.item.applyLocalShare()
  }

  duplicateProjectTree(deep = false): Item {
    return this.restamp(this.item.duplicateProjectTree(deep))
  }

  copyProjectTree(): Item {
    return this.restamp(this.item.copyProjectTree())
  }

  changesData(): Stamp {
    return { by: this.item.projectTreeOrThrow.userId, ts: featureTime.toFeatureTimestamp() }
  }

  // The feature

  get unreadAnnotations(): readonly Annotation[] {
    return unreadAnnotationsOf(this.item)
  }

  activeCounter(): UnreadCounter {
    return activeCounter(this.item)
  }

  updatesCountToShow(): number {
    return updatesCountToShow(this.item)
  }

  mentionsCountToShow(): number {
    return mentionsCountToShow(this.item)
  }

  hasUpdates(): boolean {
    return this.activeCounter().isItemUnread()
  }

  unreadIds(excludeSelf = false): string[] {
    return this.idsOf(this.activeCounter(), excludeSelf)
  }

  unreadIdsInAll(excludeSelf = false): string[] {
    return this.idsOf(counterOfAll(this.item), excludeSelf)
  }

  isInSharedSpace(): boolean {
    return !isPageOfLink() && isInSharedSpace(this.item)
  }

  markRead(): void {
    if (!isPageOfLink()) markRead([this.destination])
  }

  markSubtreeRead(): void {
    if (!isPageOfLink()) markSubtreesRead([this.destination])
  }

  markAllRead(): void {
    if (asksForMyMentions())
      markSubtreesRead(this.unreadIds().flatMap(id => findItemByProjectIdGlobally(id)?.toDestination() ?? []))
    else this.markSubtreeRead()
    this.item.toViewable().clearSearchResult()
  }

  private get destination(): Item {
    return this.item.identity.asHeld.toDestination()
  }

  private get stamps(): boolean {
    return isInSharedSpace(this.item) && (!isPageOfLink() || isUpdatesEnabled())
  }

  private idsOf(counter: UnreadCounter, excludeSelf: boolean): string[] {
    const { id } = this.destination
    return counter.allUnread().filter(each => !excludeSelf || each !== id)
  }

  /** No tree holds the copy yet, so it is changed in place. */
  private restamp(copy: Item): Item {
    if (!needsNewStamps(copy)) return copy
    const stamp = this.changesData()
    copy.nm &&= replaceAllInString(copy.nm, stamp)
    copy.no &&= replaceAllInString(copy.no, stamp)
    copy.identity.ownMetadata = new ItemMetadata(initialMetadata(copy, this.stamps))
    return copy
  }
}

/** The page shows somebody's list as its main tree: it stamps, but has no read marks and counts nothing. */
const isPageOfLink = () => getMainProjectTreeIfReady()?.isShared() ?? false

type Creatable = Pick<NewItem, "nm" | "no"> & { metadata?: object }

const needsNewStamps = ({ nm, no, metadata }: Creatable) =>
  (metadata !== undefined && "changes" in metadata) || hasMentions(nm) || hasMentions(no)

/** Stamps that came along from another item don't tell of the new one. */
function initialMetadata({ nm, no, metadata }: Creatable, isShared: boolean): Record<string, unknown> {
  const { changes: _, ...rest }: Record<string, unknown> = { ...metadata }
  const mn = isShared ? mentionParser.parse(nm, no) : {}
  return Object.keys(mn).length ? { ...rest, changes: { mn } } : rest
}

function withInitialMetadata(source: ItemRecord | NewItem | Item): ItemRecord | NewItem | Item {
  if (!needsNewStamps(source) || isMirror(source)) return source
  const record: NewItem = "identity" in source ? source.toJSON() : source
  return { ...record, metadata: initialMetadata(source, true) }
}
