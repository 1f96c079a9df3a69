import { hooks } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { shownInside } from "../../classes/mirrors/children"
import { isMirror, isMirrorRoot } from "../../classes/mirrors/is-mirror"
import { OriginalsOnce } from "../../classes/mirrors/originals-once"
import type { ProjectItem } from "../../classes/project-item"
import type { SearchQuery } from "../query/search-query"
import { branchTextOf, isPlain } from "./branch-texts"

interface Visit {
  item: Item
  searchQuery: SearchQuery
  withinCompleted: boolean
}

declare module "../../../metal/keys" {
  // Neither hook runs for most of an outline: plain items without children that a query of words or formats doesn't
  // match, and low branches of plain items that hold none of the words.
  interface HookValues {
    /** Answered false to leave out the item with all below it. Inside a mirror it is the original that is asked about. */
    "tree-search:is-searchable": Visit
    /**
     * Run right after an item matched, and again for every item once its subtree is done. Inside a mirror that is only
     * for matches and what leads to them: nothing else is made there.
     */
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
  readonly item: Item
  /** The item that shows this one on the page. Inside a mirror it is made only once something matches there. */
  place: Item | undefined
  /** The children show inside a mirror. */
  readonly isInMirror: boolean
  readonly withinCompleted: boolean
  readonly above: Level | undefined
  children: readonly Item[]
  next: number
}

/**
 * Finds the matches in a subtree, in the order of the page, and then those that only mirrors show there. After a run of
 * misses it makes an empty step.
 */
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

  /** What a mirror shows is searched in the original. */
  children(item: Item): readonly Item[] {
    return isPlain(item.identity) ? item.ch : item.toDestination().children
  }

  isSearchable(item: Item, withinCompleted = false): boolean {
    return hooks("tree-search:is-searchable", { item, searchQuery: this.searchQuery, withinCompleted }, askItem)
  }

  subtreeSearched(item: Item, withinCompleted: boolean): void {
    hooks("tree-search:subtree-searched", { item, searchQuery: this.searchQuery, withinCompleted }, undefined)
  }
}

/**
 * For words alone, plain items aren't asked whether they may be searched: features leave out items only for their own
 * operators, and asking costs more than reading the text. Marking a match asks anyway.
 */
const askItem = ({ item, searchQuery }: Visit) =>
  (searchQuery.hasOnlyWords && isPlain(item.identity)) || item.isSearchable()

/** For lists that offer items to choose from: it leaves out mirrors, and no feature hears of it. */
export class InlineTreeSearchIterator extends TreeSearchIterator {
  override isSearchable(item: Item): boolean {
    return !isMirror(item) && item.isSearchable()
  }

  override subtreeSearched(): void {}
}

type Start = Pick<Level, "item" | "above" | "withinCompleted">

/** One pass over the subtree. It keeps its own stack: outlines can be deeper than the engine's. */
export class TreeWalk {
  private readonly levels: Level[] = []
  /** The page's item, then the mirrors that were met. They come last: most originals stand on the page themselves. */
  private readonly starts: Start[]
  private started = 0
  private readonly originals = new OriginalsOnce()
  /** For each original that the walk has gone into, by its id: the place where it did. */
  private readonly entered = new Map<string, Level>()
  private misses = 0
  private visits = 0
  /** The match that was answered last. Its children come next. */
  private matched: Level | undefined

  constructor(private readonly search: TreeSearchIterator) {
    const { rootItem } = search
    this.starts = [{ item: rootItem, above: undefined, withinCompleted: rootItem.isCompleted }]
    this.originals.begin(rootItem, rootItem.isCompleted)
  }

  /** The next match, `undefined` for an empty step, and `null` at the end. `until` is a time of `performance.now`. */
  step(until = Number.POSITIVE_INFINITY): Item | undefined | typeof PAUSE | null {
    const { levels, matched } = this
    if (matched) {
      this.matched = undefined
      this.search.subtreeSearched(matched.place!, matched.withinCompleted)
      this.enter(matched)
    }
    for (;;) {
      if (this.misses >= this.search.emptyStepInterval) {
        this.misses = 0
        return undefined
      }
      if (++this.visits % STRIDE === 0 && performance.now() > until) return PAUSE
      const level = levels[levels.length - 1]
      let found: Item | undefined
      if (!level) {
        const start = this.starts[this.started++]
        if (!start) return null
        found = this.begin(start)
      } else if (level.next < level.children.length) {
        found = this.visit(level.children[level.next++]!, level)
      } else {
        levels.pop()
        if (level.place && level.above) this.search.subtreeSearched(level.place, level.above.withinCompleted)
      }
      if (found) return found
    }
  }

  /** Whether the walk searches the item in this very place, and not in another one that shows the same. */
  covers(item: Item): boolean {
    const { rootItem, searchQuery } = this.search
    for (let each: Item | null = item; each; each = each.parent) {
      if (each.id === rootItem.id) return true
      if (!isMirror(each)) continue
      if (searchQuery.includesMirrors() && each === item) continue
      const entrance = this.entered.get(each.toDestination().id)
      if (isMirrorRoot(each) ? entrance?.item.id !== each.toSource().id : entrance) return false
    }
    return false
  }

  /** The item that shows an original on the page: itself or, if it has no place there, one inside a mirror. */
  placeOf(item: Item): Item | undefined {
    if (this.covers(item)) return item
    const path: Item[] = []
    for (let above: Item | null = item.toDestination(); above; above = above.parent) {
      const entrance = this.entered.get(above.id)
      if (entrance && !entrance.isInMirror) return item
      if (entrance) return path.reduceRight((place, each) => place && shownInside(place, each), this.show(entrance))
      path.push(above)
    }
    return undefined
  }

  private begin({ item, above, withinCompleted }: Start): Item | undefined {
    if (above && !this.originals.entersMirror(item, withinCompleted)) return undefined
    const isInMirror = isMirror(item)
    const level = { item, place: undefined, isInMirror, withinCompleted, above, children: [], next: 0 }
    this.entered.set(item.toDestination().id, level)
    return this.test(level)
  }

  private visit(item: Item, above: Level): Item | undefined {
    const { searchQuery } = this.search
    const { sieve, wordSieve } = searchQuery
    const { identity } = item
    const branch = wordSieve && identity.ch.length > 0 && branchTextOf(item)
    if (branch && !wordSieve.test(branch.text)) {
      this.misses += branch.items
      return undefined
    }
    const isSifted = sieve !== undefined && isPlain(identity)
    const isHit = isSifted && isCaught(sieve, identity) && searchQuery.matches(item).matches
    if (isSifted && !isHit && identity.ch.length === 0) {
      this.misses += 1
      return undefined
    }
    const withinCompleted = above.withinCompleted || item.isCompleted
    const { isInMirror } = above
    if (identity.mirroringMetadata && !searchQuery.includesMirrors()) {
      this.starts.push({ item, above, withinCompleted })
      return undefined
    }
    if (isInMirror && !this.originals.entersItem(item, withinCompleted)) return undefined
    return this.test(
      { item, place: undefined, isInMirror, withinCompleted, above, children: [], next: 0 },
      isSifted ? isHit : undefined,
    )
  }

  private test(level: Level, isHit?: boolean): Item | undefined {
    const { search } = this
    const { item, withinCompleted } = level
    if (!search.isSearchable(item, withinCompleted)) return undefined
    if (!level.above?.isInMirror) level.place = item
    if ((isHit ?? search.searchQuery.matches(item).matches) && this.show(level)) {
      this.misses = 0
      this.matched = level
      return level.place
    }
    this.misses += 1
    this.enter(level)
    return undefined
  }

  private enter(level: Level) {
    const { item, above } = level
    // A query for mirrors means those that have a place of their own, not what lies inside them.
    const isClosed = above && item.identity.mirroringMetadata && this.search.searchQuery.includesMirrors()
    if (!isClosed) level.children = this.search.children(item)
    this.levels.push(level)
  }

  /** Makes what shows the level's item, unless the outline has changed meanwhile and nothing does. */
  private show(level: Level): Item | undefined {
    const unmade: Level[] = []
    for (let each = level; !each.place; each = each.above!) unmade.push(each)
    for (const each of unmade.reverse()) {
      each.place = shownInside(each.above!.place!, each.item)
      if (!each.place) return undefined
    }
    return level.place
  }
}

function isCaught(sieve: RegExp, { nm, no }: ProjectItem): boolean {
  return (nm !== undefined && sieve.test(nm)) || (no !== undefined && sieve.test(no))
}
