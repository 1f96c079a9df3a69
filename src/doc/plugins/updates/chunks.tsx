import type { Provider } from "../../../metal/app"
import { appConfig, hooks, ioc, uiDecorators } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { units } from "../../../org/kit/style/units"
import { ExpansionState } from "../../classes/expansion/expansion-state"
import type { Item } from "../../classes/item"
import { isMirrorRoot } from "../../classes/mirrors/is-mirror"
import { hasOperator, isUpdatesView, updatesOf, updatesServices } from "../../collaboration"
import { isFeatureOn } from "../../features/feature"
import type { SearchQuery } from "../../search/query/search-query"
import { changeOutline } from "../../undo/change-outline"
import { lineAboveName } from "./annotations"
import { activeCounter, hasUnreadInSubtree } from "./counters"
import { hideCreatedForSearch } from "./search-view"

/** In the updates view, an item with many unread items below it stays closed, behind a bar that counts them. */
const chunksProvider: Provider = {
  name: "doc/plugins/updates/chunks",

  register() {
    updatesServices.resolver("is:chunk", () => item => chunks.has(item))
    hooks.group(
      () => isUpdatesView() && !hasOperator("@:") && isFeatureOn("updates_chunk_and_collapse"),
      group =>
        group.plug({
          "tree-search:subtree-searched"({ item, searchQuery }, next) {
            if (hasUnreadInSubtree(item)) collapseIfLarge(item, searchQuery)
            next()
          },
          "tree-search:results-batch"({ done }, next) {
            if (done) for (const item of chunks.keys()) item.isExpanded = false
            next()
          },
        }),
    )
    // Not only a new location ends a search: it is also run again after a tree was replaced.
    hooks.middleware("tree-search:cancel", (_, next) => {
      forgetChunks()
      next()
    })
    uiDecorators.decorate("item:name:before", ({ item, pieces }, next) => {
      if (chunks.size && chunks.has(item)) pieces.push(() => <ChunkBar item={item} />)
      return next()
    })
  },
}

export default chunksProvider

const chunks = new Map<Item, CollapsedExpansionState>()
/** How many of the unread items below an item lie in chunks already. */
const chunkedBelow = new Map<Item, number>()
/** Matches whose children are being searched. */
const entered = new Set<Item>()

function collapseIfLarge(item: Item, query: SearchQuery) {
  const { parent } = item
  const counter = activeCounter(item)
  const below = counter.unreadSize() - Number(counter.isItemUnread())
  if (!parent || !below) return
  // A match is also reported before its children, when the chunks among them aren't known yet.
  if (!entered.has(item) && query.matches(item).matches) {
    entered.add(item)
    return
  }
  const chunked = chunkedBelow.get(item) ?? 0
  const isLarge = below - chunked >= (appConfig("updates:unread-descendants-count-to-collapse") ?? 20)
  if (isLarge && !chunks.has(item)) {
    const state = new CollapsedExpansionState(item)
    chunks.set(item, state)
    item.expansionState.decorate(state)
  }
  // What a mirror shows isn't counted above it.
  if (!isMirrorRoot(item)) chunkedBelow.set(parent, (chunkedBelow.get(parent) ?? 0) + (isLarge ? below : chunked))
}

function forgetChunks() {
  for (const item of chunks.keys()) item.expansionState.purify()
  for (const collection of [chunks, chunkedBelow, entered]) collection.clear()
}

/** The search opens the way to every match; only the user opens a chunk. */
class CollapsedExpansionState extends ExpansionState {
  isViewed = false

  override get expanded(): boolean {
    return false
  }

  override set expanded(expanded: boolean) {
    if (expanded) this.item.expansionState.purify()
    else this.isViewed = false
  }

  override get halfExpanded(): boolean {
    return this.isViewed
  }

  override set halfExpanded(_: boolean) {}

  override syncWith(): void {}
}

function ChunkBar({ item }: { item: Item }) {
  const theme = useTheme()
  const isOpen = item.isExpanded || item.isHalfExpanded
  const toggle = () => {
    if (isOpen) return void ioc("ui:item:collapse")(item).performWithAnimation()
    const state = chunks.get(item)!
    // Put back, since the item's arrow may have taken the state away.
    item.expansionState.purify()
    item.expansionState.decorate(state)
    state.isViewed = true
    item.markChanged()
    void ioc("ui:item:expand")(item).animate()
  }
  const ignore = () =>
    changeOutline(() => {
      updatesOf(item)?.markSubtreeRead()
      hideCreatedForSearch(item)
    })
  return (
    <div className={barClass} style={{ color: theme.gray3 }}>
      <span onClick={toggle}>{activeCounter(item).unreadSize()} unread</span>
      <Button buttonStyle={ButtonStyle.Primary} onClick={toggle}>
        {isOpen ? "Hide" : "View"}
      </Button>
      <Button buttonStyle={ButtonStyle.Secondary} onClick={ignore}>
        Ignore
      </Button>
    </div>
  )
}

const barClass = cssClass(
  {
    ...lineAboveName,
    gap: units(1),
    "& > span": { cursor: "pointer" },
    "& > span:hover": { textDecoration: "underline" },
  },
  "chunkBar",
)
