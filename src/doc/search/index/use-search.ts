import { useCallback, useEffect, useRef, useState } from "react"
import { reportLog } from "../../../org/errors/report"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { SearchResultEntry } from "../jump/search-result-entry"
import { iterableSearch } from "./search-index-manager"
import type { SearchOptions } from "./search-result-iterator"

/**
 * The pages that match a query, as far as they are loaded. The entries of the query before stay until the first batch
 * of the new one is there; `isCurrent` is false meanwhile.
 */
export function useSearch(
  query: string,
  { batchSize = 10, includeStarred = false }: SearchOptions = {},
): [entries: SearchResultEntry[], loadMore: () => void, isCurrent: boolean] {
  const indexState = useAppStateSelector(state => state?.searchIndexInitializationState)
  const [found, setFound] = useState<{ query?: string; entries: SearchResultEntry[] }>({ entries: [] })
  const fetchBatch = useRef<() => void>(undefined)

  useEffect(() => {
    const search = iterableSearch(query, { batchSize, includeStarred })
    if (!search) return console.debug("search index is not initialized")

    let entries: SearchResultEntry[] | undefined
    let isReplaced = false
    let fetching = Promise.resolve()
    const fetchNext = async () => {
      const { value } = await search.next().catch(error => {
        reportLog(error)
        return { value: [] }
      })
      if (isReplaced || (entries && !value.length)) return
      entries = [...(entries ?? []), ...value]
      setFound({ query, entries })
    }
    fetchBatch.current = () => {
      fetching = fetching.then(fetchNext)
    }
    fetchBatch.current()
    return () => {
      isReplaced = true
      search.cancel()
    }
  }, [query, batchSize, includeStarred, indexState])

  // Whoever scrolls asks again and again until the next batch shows.
  const extended = useRef<SearchResultEntry[]>(undefined)
  const loadMore = useCallback(() => {
    if (extended.current === found.entries) return
    extended.current = found.entries
    fetchBatch.current?.()
  }, [found.entries])
  return [found.entries, loadMore, found.query === query]
}
