import { computed, observable, runInAction } from "mobx"
import type { Provider } from "../../metal/app"
import { hooks, ioc, reactor, uiDecorators } from "../../metal/registries"
import { trackAppEvent } from "../../org/bookkeeper"
import { platformFlags } from "../../org/platform/flags"
import { pageStart } from "../../org/ports/page"
import { search } from "../../org/ports/search"
import { getAppState, watchAppState } from "../../org/state/store"
import { foldDiacritics } from "../../org/text/fold-diacritics"
import type { Item } from "../classes/item"
import { openWayTo } from "../classes/search-marks"
import { Location } from "../commands/location"
import { addGlobalKeyboardShortcut } from "../commands/shortcuts"
import { getMainProjectTree } from "../lookups/open-trees"
import { AttributeType } from "../text/attribute-registry"
import { highlightSearch } from "../text/kinds/search-match"
import {
  cancelScheduledSearch,
  dropSearchWhenWriting,
  enterSearchBox,
  exitSearch,
  focusSearchBox,
  runSearch,
  toggleSearchBoxFocus,
} from "./actions"
import { goOnAfterSearch, noteStateBeforeChange } from "./before-search"
import { SearchBox } from "./box/search-box"
import { SearchCounter, SearchCounterView } from "./counter"
import { SearchResultEntry } from "./jump/search-result-entry"
import { SearchQuery } from "./query/search-query"
import * as active from "./tree/active-search"
import { readBranchTexts } from "./tree/branch-texts"
import { emptySearchResult, SearchResult } from "./tree/search-result"
import { InlineTreeSearchIterator } from "./tree/tree-search-iterator"
import { treeSearchProgress } from "./tree/tree-search-run"

declare module "../../metal/keys" {
  interface Services {
    search: SearchService
    "search:ui:state": { readonly isSearchInProgress: boolean }
  }
}

/** How features read the page's query and change it. What they read of `query` is observable. */
export interface SearchService {
  readonly query: { readonly raw: string; readonly parsed: SearchQuery }
  readonly results: { readonly matched: boolean; readonly empty: boolean }
  search(text: string): void
}

/** Filters the page by the query of its location: the search box, the search itself and the count of its matches. */
const searchProvider: Provider = {
  name: "doc/search",

  register(app) {
    highlightSearch()
    app.resolver("search", () => searchService)
    const counter = new SearchCounter()
    app.resolver("search:counter", () => counter)
    hooks.before("operation:subtree:create", ({ subtree }) => {
      if (subtree.isCreatedForSearch) counter.addCreated(subtree)
    })
    reactor.plug({
      active: active.isSearchActive,
      reactor: {
        ItemOperation: {
          edited: ({ item }) => matchAnew(item),
          completed({ item }) {
            // Those below it count as completed with it.
            item.forEachItemInSubtree(matchAnew)
            counter.addSubtree(active.searchedPlaceOf(item))
          },
          subtreeCreated({ item }) {
            // The counter tests a new line itself, since it is still being written.
            const written = item.isCreatedForSearch ? item.children : [item]
            for (const each of written) each.forEachItemInSubtree(matchAnew)
          },
          moved({ item }) {
            // It may have left a completed item.
            item.forEachItemInSubtree(matchAnew)
            showInPlace(item, counter)
          },
          subtreeDeleted: ({ item }) => counter.deleteSubtree(active.searchedPlaceOf(item)),
          subtreeUndeleted: ({ item }) => showInPlace(item, counter),
        },
      },
    })
    app.resolver("search:toggle-focus", () => toggleSearchBoxFocus)
    app.resolver("search:ui:state", () => ({
      get isSearchInProgress() {
        return treeSearchProgress.isInProgress
      },
    }))
    bindPorts()
    dropSearchWhenWriting()
    // The browser's own search knows only the rows that are drawn.
    addGlobalKeyboardShortcut(enterSearchBox, [platformFlags.macOS ? "meta+f" : "ctrl+f"])

    uiDecorators.decorate("header:search", ({ currentItem }) => <SearchBox currentItem={currentItem} />)
    uiDecorators.decorate("page:search:counter", (props, next) => next() ?? <SearchCounterView {...props} />)

    // Else a text that was typed on one page would filter the next, up to a second later.
    hooks.before("location:change:before", ({ nextLocation }) => {
      cancelScheduledSearch()
      noteStateBeforeChange(nextLocation)
    })
    // Reads the branch texts again after a search, which raises the versions of the items that it marks.
    for (const hook of ["app:init", "tree-search:cancel"] as const) hooks.before(hook, readBranchesWhenIdle)
    // The index knows only words.
    hooks.middleware("inline-search:iterator", (text, next) =>
      foldDiacritics(text).includes('"') ? phraseSource(text) : next(),
    )
  },

  boot() {
    ioc("location:change:after").add(goOnAfterSearch)
    watchAppState(
      state => state.searchQuery,
      text => runInAction(() => raw.set(text)),
    )
    watchAppState(
      state => state.searchFocused,
      isFocused => isFocused && trackAppEvent("Search operators: Search bar opened"),
    )
  },
}

export default searchProvider

/** Shows an item that matches now. One that no longer does only leaves the count: the user may be editing it. */
function matchAnew(item: Item): boolean {
  // The views of changes keep their results themselves.
  if (!active.getActiveSearchQuery()?.includesAnnotations()) active.searchedPlaceOf(item).refresh()
  // Mirrors that lie in each other have no end.
  return item.identity.mirroringMetadata !== undefined
}

function showInPlace(item: Item, counter: SearchCounter) {
  const place = active.searchedPlaceOf(item)
  counter.addSubtree(place)
  if (place.search_result || place.isCreatedForSearch) openWayTo(place)
}

function bindPorts() {
  pageStart.bind({ initSearchState: active.initSearchState })
  search.bind({
    isSearchActive: active.isSearchActive,
    isTreeSearchInProgress: active.isTreeSearchInProgress,
    getActiveSearchQuery: active.getActiveSearchQuery,
    getSearchGeneration: active.getSearchGeneration,
    isSearchableInCurrentSearch: active.isSearchableInCurrentSearch,
    markSearchCreation: active.markSearchCreation,
    rerunSearch: active.rerunSearch,
    getBatchSizeForScroll: active.getBatchSizeForScroll,
    startTreeSearch: active.startTreeSearch,
    resetTreeSearch: active.resetTreeSearch,
    exitSearch,
    focusSearchBox,
    emptySearchResult: () => emptySearchResult,
    createSearchResult: SearchResult.createByItem,
    getAdditionalClasses: item => SearchResult.of(item).getAdditionalClassesForSearch(item),
    isNeverVisibleForSearch: (item, showCompleted) =>
      SearchResult.of(item).isNeverVisibleForSearch(item, showCompleted),
  })
}

/** In milliseconds: a key that comes meanwhile has to wait so long. */
const IDLE_SLICE = 4
let reading: number | undefined

function readBranchesWhenIdle() {
  let steps: Generator | undefined
  const goOn = () => {
    if (active.isSearchActive()) return
    steps ??= readBranchTexts(getMainProjectTree().getRootProject())
    const until = performance.now() + IDLE_SLICE
    while (performance.now() < until) if (steps.next().done) return
    reading = requestIdleCallback(goOn)
  }
  if (reading !== undefined) cancelIdleCallback(reading)
  reading = requestIdleCallback(goOn)
}

const raw = observable.box("")
const parsed = computed(() => new SearchQuery(raw.get()))

const searchService: SearchService = {
  query: {
    get raw() {
      return raw.get()
    },
    get parsed() {
      return parsed.get()
    },
  },
  results: {
    get matched() {
      const result = getAppState().currentItem?.searchResult ?? emptySearchResult
      return result.matches || result.hasDescendantMatches(true)
    },
    get empty() {
      return !searchService.results.matched
    },
  },
  search: text => runSearch(text),
}

/** Searches the outline itself for a phrase. Its empty steps let the caller give the page a turn. */
function phraseSource(text: string) {
  const query = new SearchQuery(text)
  return {
    iterator: new InlineTreeSearchIterator(getMainProjectTree().getRootProject(), query, 1000),
    toSearchResult: (_text: string, item: Item | undefined) => item && toInlineSearchResult(query, item),
  }
}

function toInlineSearchResult(query: SearchQuery, item: Item): SearchResultEntry | undefined {
  if (item.isMainDocumentRoot || !query.matches(item).matches) return undefined
  const name = item.nameContentText.copy()
  for (const { start, end } of query.getMatchingRanges(name.string)) {
    name.string.setAttribute(start, end, AttributeType.Bold)
    name.string.setAttribute(start, end, AttributeType.Underline)
  }
  return new SearchResultEntry(name.getText(), item.nameInPlainText, Location.of(item.projectReference))
}
