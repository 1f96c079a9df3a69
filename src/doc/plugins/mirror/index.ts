import type { Provider } from "../../../metal/app"
import { hooks, ioc } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { copyMirrorCodeOf } from "../../commands/items"
import { copyMirrorsOfSelectedItems } from "../../commands/keys"
import { clearItemSelection } from "../../commands/selection"
import { SHORTCUT_COPY_MIRROR } from "../../commands/shortcuts"
import type { SearchQuery } from "../../search/query/search-query"

/** Offers copying an item as a mirror, and keeps a search from finding the same item in each of its mirrors. */
const mirrorProvider: Provider = {
  name: "doc/plugins/mirror",

  register(app) {
    app.resolver("slash.commands:mirror", () => ({
      group: "Actions",
      label: "Mirror",
      clarifyingText: "(Live copy)",
      icon: "diamond",
      execute: ({ items: [item] }) => void setTimeout(() => copyMirrorCodeOf(item)),
    }))
    app.resolver("item-selection-menu:mirror", () => ({
      label: "Mirror",
      shortcut: SHORTCUT_COPY_MIRROR,
      onSelect() {
        copyMirrorsOfSelectedItems()
        clearItemSelection()
      },
    }))
    searchMirroredItemsOnce()
  },
}

export default mirrorProvider

function searchMirroredItemsOnce() {
  /** That of the page's search, unless it asks for mirrors. Features walk the tree with queries of their own. */
  let query: SearchQuery | undefined
  // An item's id → the id of the place in which it was searched. That place is asked again when its text changes.
  const searched = new Map<string, string>()
  const searchedWithinCompleted = new Map<string, string>()
  const begin = (next: SearchQuery | undefined) => {
    query = next
    searched.clear()
    searchedWithinCompleted.clear()
  }

  hooks.plug({
    "tree-search:start"({ searchQuery }, next) {
      begin(searchQuery.includesMirrors() ? undefined : searchQuery)
      return next()
    },
    "tree-search:cancel"(_run, next) {
      begin(undefined)
      return next()
    },
    "tree-search:is-searchable"({ item, searchQuery, withinCompleted }, next) {
      if (searchQuery !== query || searched.size + searchedWithinCompleted.size === 0) return next()
      const { id } = item.toDestination()
      // What was found within a completed item may be hidden, so it doesn't stand for the other places.
      const place = searched.get(id) ?? (withinCompleted ? searchedWithinCompleted.get(id) : undefined)
      return (place === undefined || place === item.id) && next()
    },
    "tree-search:subtree-searched"({ item, searchQuery, withinCompleted }, next) {
      if (searchQuery === query && hasSeveralPlaces(item)) {
        const places = withinCompleted ? searchedWithinCompleted : searched
        const { id } = item.toDestination()
        if (!places.has(id)) places.set(id, item.id)
      }
      return next()
    },
  })
}

const hasSeveralPlaces = (item: Item) => isMirror(item) || ioc("mirrors-of")(item).length > 0
