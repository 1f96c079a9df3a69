import type { Provider } from "../../../metal/app"
import { hooks, reactor } from "../../../metal/registries"
import { pageStart } from "../../../org/ports/page"
import { whenIdle } from "../../../org/util/when-idle"
import type { Item } from "../../classes/item"
import { initSearchIndex, iterableSearch, markSearchIndexItemStale } from "./search-index-manager"
import type { SearchOptions, SearchResultIterator } from "./search-result-iterator"

declare module "../../../metal/keys" {
  interface Services {
    /** Finds pages by the beginnings of their words. It is there once the start has the outline. */
    "global-search": { iterator(query: string, options?: SearchOptions): SearchResultIterator }
  }
}

/** The word index behind jump-to, move-to and "[[": it is fed at the start and follows every change of the outline. */
const searchIndexProvider: Provider = {
  name: "doc/search/index",

  register(app) {
    const whenStarted = new Promise<void>(resolve => reactor.plug({ reactor: { App: { start: () => resolve() } } }))
    pageStart.bind({
      initSearchIndex() {
        initSearchIndex(whenStarted.then(() => whenIdle(200)))
        app.resolver("global-search", () => globalSearch)
      },
    })
    followChanges()
  },
}

export default searchIndexProvider

const globalSearch = { iterator: (query: string, options?: SearchOptions) => iterableSearch(query, options)! }

function followChanges() {
  const markItem = ({ item }: { item: Item }) => markSearchIndexItemStale(item)
  const markSubtree = ({ item }: { item: Item }) => markSearchIndexItemStale(item, { ignoreChildren: false })
  reactor.plug({
    reactor: {
      ItemOperation: {
        edited: markItem,
        completed: markItem,
        subtreeCreated: markSubtree,
        subtreeUndeleted: markSubtree,
        moved: markSubtree,
        starred({ location }) {
          const item = location.toItem()
          if (item) markItem({ item })
        },
      },
    },
  })

  // The trees of the start are in the index already.
  let hasTrees = false
  hooks.before("app:trees-created", () => {
    hasTrees = true
  })
  hooks.before("project-tree:created", ({ projectTree }) => {
    if (hasTrees) markSubtree({ item: projectTree.rootProject })
  })
  hooks.before("project-tree:refresh", ({ projectTree }) => markSubtree({ item: projectTree.rootProject }))
  hooks.before("item:children-changed", item => markItem({ item }))
}
