import { observable, runInAction } from "mobx"
import { hooks } from "../../../metal/registries"
import { reportWarn } from "../../../org/errors/report"
import type { Item } from "../../classes/item"
import type { SearchQuery } from "../query/search-query"
import { PAUSE, TreeSearchIterator, TreeWalk } from "./tree-search-iterator"

declare module "../../../metal/keys" {
  interface HookValues {
    "tree-search:start": { rootItem: Item; searchQuery: SearchQuery }
    /** Run after items were marked as matches. */
    "tree-search:results-batch": { matches: [Item, SearchQuery][]; done: boolean }
    /** Run when a search is left or replaced, whether it had finished or not. */
    "tree-search:cancel": { rootItem: Item; searchQuery: SearchQuery }
  }
}

/** Matches are marked when there are so many, or after so many misses in a row. */
const FLUSH_SIZE = 1000
/** The milliseconds for which a stretch of the walk may keep keys and frames waiting. */
const STRETCH = 8

const inProgress = observable.box(false)

export const treeSearchProgress = {
  get isInProgress(): boolean {
    return inProgress.get()
  },
  start: () => runInAction(() => inProgress.set(true)),
  finish: () => runInAction(() => inProgress.set(false)),
}

/** One search of a subtree. It marks what it finds in batches, and lets the page work between its stretches. */
export class TreeSearchRun {
  readonly search: TreeSearchIterator
  readonly walk: TreeWalk
  private state: "running" | "done" | "cancelled" = "running"
  private pending: [Item, SearchQuery][] = []
  private count = 0
  private flushSize: number
  /** The user comes back to a place among the results: the page isn't drawn before the matches reach down to it. */
  private readonly isRestoring: boolean

  /** `onFlush` hears how many matches were marked so far, and whether these are all. It answers whether it draws. */
  constructor(
    searchQuery: SearchQuery,
    rootItem: Item,
    firstFlushSize: number | null | undefined,
    private readonly onFlush: (count: number, done: boolean) => boolean,
  ) {
    treeSearchProgress.start()
    this.search = new TreeSearchIterator(rootItem, searchQuery, FLUSH_SIZE)
    this.walk = new TreeWalk(this.search)
    this.flushSize = Math.max(FLUSH_SIZE, Math.ceil(firstFlushSize ?? 0))
    this.isRestoring = Boolean(firstFlushSize) && firstFlushSize !== FLUSH_SIZE
    hooks("tree-search:start", { rootItem, searchQuery }, undefined)
  }

  isInProgress(): boolean {
    return this.state === "running"
  }

  /** Walks one stretch, and has the next one follow by itself. */
  markNextMatchingProject(): void {
    try {
      this.walkStretch()
    } catch (error) {
      // What was found so far shows, and the counter stops saying that the search goes on.
      this.finish()
      this.onFlush(this.count, true)
      reportWarn(error)
    }
    if (this.isInProgress()) soon(() => this.markNextMatchingProject())
  }

  cancelSearch(): void {
    const { rootItem, searchQuery } = this.search
    this.state = "cancelled"
    this.pending = []
    treeSearchProgress.finish()
    hooks("tree-search:cancel", { rootItem, searchQuery }, undefined)
  }

  private walkStretch() {
    const mustGoOn = this.isRestoring && this.count === 0
    const until = mustGoOn ? Number.POSITIVE_INFINITY : performance.now() + STRETCH
    while (this.isInProgress()) {
      const found = this.walk.step(until)
      if (found === PAUSE) return
      if (found === null) {
        this.finish()
        this.flush()
      } else if (found) {
        this.pending.push([found, this.search.searchQuery])
        if (++this.count % this.flushSize) continue
        this.flushSize = FLUSH_SIZE
        this.flush()
        return
      } else if (!this.isRestoring && this.flush()) {
        // Ends the stretch here, so that the first rows can be drawn.
        return
      }
    }
  }

  private finish() {
    this.state = "done"
    treeSearchProgress.finish()
  }

  private flush(): boolean {
    const matches = this.pending
    const done = this.state === "done"
    this.pending = []
    for (const [item, query] of matches) item.markSearchMatch(query)
    const draws = this.onFlush(this.count, done)
    hooks("tree-search:results-batch", { matches, done }, undefined)
    return draws
  }
}

/** In a task of its own. Browsers stretch timers that follow each other to 4 ms, and to a second in the background. */
function soon(action: () => void) {
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    port1.close()
    action()
  }
  port2.postMessage(null)
}
