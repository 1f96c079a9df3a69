import { hooks } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import type { ProjectItem } from "../../classes/project-item"
import type { SearchQuery } from "../query/search-query"
import { branchTextOf, isPlain } from "./branch-texts"

interface Visit {
  item: Item
  searchQuery: SearchQuery
  withinCompleted: boolean
}

declare module "../../../metal/keys" {
  // Neither runs for a plain item without children that a query of words or formats doesn't match, nor in a low branch
  // of plain items that holds none of the words: those are most of an outline.
  interface HookValues {
    /** Answered false to leave out the item with all below it. */
    "tree-search:is-searchable": Visit
    /** Run right after an item matched, and again for every item once its subtree is done. */
    "tree-search:subtree-searched": Visit
  }
  interface HookAnswers {
    "tree-search:is-searchable": boolean
  }
}

/** The walk has used up its time. */
export const PAUSE = Symbol("pause")

/** Items between two looks at the clock. */
const STRIDE = 64

/** An item whose children are being walked. */
interface Level {
  item: Item
  withinCompleted: boolean
  children: readonly Item[]
  next: number
}

/** Finds the matches in a subtree, in the order of the page. After a run of misses it makes an empty step. */
export class TreeSearchIterator {
  private own: Generator<Item | undefined, void> | undefined

  constructor(
    readonly rootItem: Item,
    readonly searchQuery: SearchQuery,
    readonly emptyStepInterval = Number.POSITIVE_INFINITY,
  ) {}

  *iterator(): Generator<Item | undefined, void> {
    const walk = new TreeWalk(this)
    for (let step = walk.step(); step !== null; step = walk.step()) if (step !== PAUSE) yield step
  }

  next(): IteratorResult<Item | undefined, void> {
    this.own ??= this.iterator()
    return this.own.next()
  }

  first(count: number): Item[] {
    const found: Item[] = []
    if (count <= 0) return found
    for (const item of this.iterator()) if (item && found.push(item) >= count) break
    return found
  }

  all(): Item[] {
    return this.first(Number.POSITIVE_INFINITY)
  }

  cancel(): void {}

  children(item: Item): readonly Item[] {
    return isPlain(item.identity) ? item.ch : item.initChildrenIfNeeded()
  }

  isSearchable(item: Item, withinCompleted = false): boolean {
    return hooks("tree-search:is-searchable", { item, searchQuery: this.searchQuery, withinCompleted }, askItem)
  }

  subtreeSearched(item: Item, withinCompleted: boolean): void {
    hooks("tree-search:subtree-searched", { item, searchQuery: this.searchQuery, withinCompleted }, undefined)
  }
}

/**
 * Features prune the walk only for their own operators. For words a plain item would just look itself up in its tree,
 * which costs more than reading its text, and marking it does that anyway.
 */
const askItem = ({ item, searchQuery }: Visit) =>
  (searchQuery.hasOnlyWords && isPlain(item.identity)) || item.isSearchable()

/** For lists that offer items to choose from: it leaves out mirrors, and no feature hears of it. */
export class InlineTreeSearchIterator extends TreeSearchIterator {
  override children(item: Item): readonly Item[] {
    return item.children
  }

  override isSearchable(item: Item): boolean {
    return !isMirror(item) && item.isSearchable()
  }

  override subtreeSearched(): void {}
}

/** One pass over the subtree. It keeps its own stack: outlines can be deeper than the engine's. */
export class TreeWalk {
  private readonly levels: Level[]
  private misses = 0
  private visits = 0
  /** The match that was answered last. Its children come next. */
  private matched: Item | undefined

  constructor(private readonly search: TreeSearchIterator) {
    this.levels = [{ item: search.rootItem, withinCompleted: false, children: [search.rootItem], next: 0 }]
  }

  /** The next match, `undefined` for an empty step, and `null` at the end. `until` is a time of `performance.now`. */
  step(until = Number.POSITIVE_INFINITY): Item | undefined | typeof PAUSE | null {
    const { search, levels, matched } = this
    const { searchQuery, emptyStepInterval } = search
    const { sieve, wordSieve } = searchQuery
    if (matched) {
      this.matched = undefined
      const withinCompleted = levels.at(-1)!.withinCompleted || matched.isCompleted
      search.subtreeSearched(matched, withinCompleted)
      levels.push({ item: matched, withinCompleted, children: search.children(matched), next: 0 })
    }
    for (;;) {
      if (this.misses >= emptyStepInterval) {
        this.misses = 0
        return undefined
      }
      if (++this.visits % STRIDE === 0 && performance.now() > until) return PAUSE
      const level = levels[levels.length - 1]!
      if (level.next >= level.children.length) {
        if (levels.length === 1) return null
        levels.pop()
        this.leave(level.item)
        continue
      }

      const item = level.children[level.next++]!
      const { identity } = item
      const branch = wordSieve && identity.ch.length > 0 && branchTextOf(item)
      if (branch && !wordSieve.test(branch.text)) {
        this.misses += branch.items
        continue
      }
      const isSifted = sieve !== undefined && isPlain(identity)
      const isHit = isSifted && isCaught(sieve, identity) && searchQuery.matches(item).matches
      if (isSifted && !isHit && identity.ch.length === 0) {
        this.misses += 1
        continue
      }
      const withinCompleted = level.withinCompleted || item.isCompleted
      if (!search.isSearchable(item, withinCompleted)) {
        this.leave(item)
      } else if (isSifted ? isHit : searchQuery.matches(item).matches) {
        this.misses = 0
        this.matched = item
        return item
      } else {
        this.misses += 1
        levels.push({ item, withinCompleted, children: search.children(item), next: 0 })
      }
    }
  }

  private leave(item: Item) {
    const { levels } = this
    if (levels.length > 1) this.search.subtreeSearched(item, levels[levels.length - 1]!.withinCompleted)
  }
}

function isCaught(sieve: RegExp, { nm, no }: ProjectItem): boolean {
  return (nm !== undefined && sieve.test(nm)) || (no !== undefined && sieve.test(no))
}
