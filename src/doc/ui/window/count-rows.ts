import { hooks } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { getAppState, isAppStateInitialized } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { isItemVisible, shouldShowCompletedProjects } from "../../classes/item-visibility"
import { lacksOriginal, orphanedMirrors } from "../../classes/mirrors/watching"
import { getSearchMarksVersion } from "../../classes/search-marks"

declare module "../../../metal/keys" {
  interface HookValues {
    "item:is-scrollable-container:horizontal": { item: Item }
  }
  interface HookAnswers {
    "item:is-scrollable-container:horizontal": boolean
  }
}

interface Frame {
  item: Item
  next: number
  rows: number
}

/** Between two looks at the clock. */
const STRIDE = 256

/**
 * Counts the rows that items take with all that is open below them.
 *
 * Each number is kept on its item until the item or something below it changes, so a drawing counts only what did. The
 * count can stop and go on later: the first one of a large outline takes longer than a frame. It is a loop, since
 * outlines can be deeper than the engine's stack.
 */
export class RowCounter {
  private readonly filter = rowFilterId()
  private readonly known = countedRows(this.filter)
  private frames: Frame[] = []
  private place = 0
  private rows = 0

  constructor(private readonly items: readonly Item[]) {}

  /** The number of rows, or nothing when the time was up before. */
  run(until = Number.POSITIVE_INFINITY): number | undefined {
    for (let step = 1; ; step++) {
      if (step % STRIDE === 0 && performance.now() > until) return undefined
      const frame = this.frames.at(-1)
      const item = frame ? frame.item.children[frame.next++] : this.items[this.place++]
      if (item) {
        const rows = this.known(item) ?? this.ownRows(item)
        if (rows === undefined) this.frames.push({ item, next: 0, rows: 1 })
        else this.add(rows)
      } else if (frame) {
        this.frames.pop()
        this.add(this.keep(frame.item, frame.rows))
      } else {
        return this.rows
      }
    }
  }

  private add(rows: number) {
    const frame = this.frames.at(-1)
    if (frame) frame.rows += rows
    else this.rows += rows
  }

  /** The rows of an item that needs no look at its children; nothing when it is open. */
  private ownRows(item: Item): number | undefined {
    if (!isRowShown(item)) return this.keep(item, 0)
    return isScrollContainer(item) || !item.isVisuallyExpanded ? this.keep(item, 1) : undefined
  }

  private keep(item: Item, rows: number): number {
    item.cachedVisibleState = rows
    item.cachedShowCompleted = this.filter
    if (item.identity.mirroringMetadata) watchOriginal(item)
    return rows
  }
}

const watched = new WeakSet<Item>()

/** A mirror without a row doesn't follow its original: this drops its count when the original changes. */
function watchOriginal(mirror: Item) {
  if (lacksOriginal(mirror)) {
    orphanedMirrors.add(mirror)
    return
  }
  if (watched.has(mirror)) return
  watched.add(mirror)
  mirror.toDestination().subscribeOnce("markChanged", () => {
    watched.delete(mirror)
    if (!mirror.inDom) mirror.markChanged()
  })
}

const latest = { id: "", features: {}, featuresVersion: 0 }

/**
 * Stands for all that changes a count without changing an item: the search's marks, "show completed", and the zoom and
 * feature switches, which decide what scrolls in a box. Counts outside a zoomed item hold again after zooming out.
 */
export function rowFilterId(): string {
  const state = isAppStateInitialized() ? getAppState() : undefined
  if (state && state.settings.features !== latest.features) {
    latest.features = state.settings.features
    latest.featuresVersion += 1
  }
  const marks = search.isSearchActive() ? getSearchMarksVersion() : ""
  const id = `${marks} ${shouldShowCompletedProjects()} ${latest.featuresVersion} ${state?.currentItem?.id}`
  // Equal texts stay one string object: every counted item holds it, and comparing it with itself takes no time.
  if (id !== latest.id) latest.id = id
  return latest.id
}

/** Reads the numbers that earlier counts left on the items. */
export function countedRows(filter = rowFilterId()): (item: Item) => number | undefined {
  return item => (item.cachedShowCompleted === filter ? (item.cachedVisibleState as number) : undefined)
}

/** How many rows an item takes with all that is open below it; 0 when it isn't shown. */
export function countRows(item: Item): number {
  return new RowCounter([item]).run()!
}

/** Whether an item has a row where its parent is open. */
export function isRowShown(item: Item): boolean {
  const { identity } = item
  // What is inside a mirror is made only where it is open.
  if (identity.mirroringMetadata && item.isExpanded && (item.isMirror() || !identity.isCircular)) {
    item.initChildrenIfNeeded()
  }
  return item.isBacklinkRoot || isItemVisible(item)
}

/** Its children scroll inside a box of their own, which draws as many of them as it needs. */
export function isScrollContainer(item: Item): boolean {
  return (
    hooks("item:is-scrollable-container:horizontal", { item }, false) ||
    hooks("item:is-scrollable-container:vertical", { item }, false)
  )
}
