import { hooks } from "../../../metal/registries"
import { getStarredLocations } from "../../starred/starred-locations"
import { SearchResultEntry } from "../jump/search-result-entry"
import type { IdIterator } from "./search-worker-messenger"

/** Candidates for a query, and what makes an entry of one that really matches. */
export interface ResultSource {
  iterator: { next(): IteratorResult<unknown> | Promise<IteratorResult<unknown>>; cancel?(): void }
  toSearchResult(query: string, value: unknown): SearchResultEntry | undefined
}

declare module "../../../metal/keys" {
  interface HookValues {
    /** The query of a jump-to, move-to or "[[" search. A step may answer it in the place of the word index. */
    "inline-search:iterator": string
  }
  interface HookAnswers {
    "inline-search:iterator": ResultSource
  }
}

export interface SearchOptions {
  batchSize?: number
  /** The starred pages that match come first. An empty query lists them all. */
  includeStarred?: boolean
}

export interface ResultBatch {
  /** No batch follows. */
  done: boolean
  value: SearchResultEntry[]
}

/** In milliseconds. */
const LONGEST_STRETCH = 16

/** The results of one query in batches, each page once. A caller awaits each batch before it asks for the next. */
export class SearchResultIterator {
  /** Those that aren't used up yet. */
  private sources: ResultSource[] = []
  private readonly processedIdsSet = new Set<string>()
  private readonly batchSize: number

  constructor(
    private readonly query: string,
    ids: IdIterator,
    { batchSize = 20, includeStarred = false }: SearchOptions = {},
  ) {
    this.batchSize = batchSize
    if (includeStarred) {
      const iterator = getStarredLocations().values()
      this.sources.push({ iterator, toSearchResult: SearchResultEntry.byStarredLocation })
    }
    const index: ResultSource = { iterator: ids, toSearchResult: SearchResultEntry.byId }
    if (query) this.sources.push(hooks("inline-search:iterator", query, index))
  }

  async next(): Promise<ResultBatch> {
    const value: SearchResultEntry[] = []
    let since = performance.now()
    while (value.length < this.batchSize) {
      // A source that walks the outline itself never waits, and would hold the page.
      if (performance.now() - since > LONGEST_STRETCH) {
        await new Promise(resolve => setTimeout(resolve))
        since = performance.now()
      }
      const [source] = this.sources
      if (!source) return { done: true, value }
      const candidate = await source.iterator.next()
      if (candidate.done) {
        this.sources.shift()
        continue
      }
      const entry = source.toSearchResult(this.query, candidate.value)
      if (!entry || this.processedIdsSet.has(entry.location.uniqueId)) continue
      this.processedIdsSet.add(entry.location.uniqueId)
      value.push(entry)
    }
    return { done: false, value }
  }

  /** The worker keeps a search's list until its end, or until this is called. */
  cancel(): void {
    for (const { iterator } of this.sources) iterator.cancel?.()
    this.sources = []
  }
}
