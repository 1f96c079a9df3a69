import type { Provider } from "../../../metal/app"
import { hooks, reactor, uiDecorators } from "../../../metal/registries"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { units } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { search } from "../../../org/ports/search"
import { watchRender } from "../../../org/state/render-watchers"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { asksForMyMentions, isAnnotationSearch, isUpdatesView } from "../../collaboration"
import { getCurrentItem } from "../../lookups/current-item"
import { getMainProjectTree } from "../../lookups/open-trees"
import { AnnotationRow, annotationNameClasses, installNameTints } from "./annotations"
import { CaughtUpPage } from "./caught-up-page"
import chunksProvider from "./chunks"
import { activeCounter, counterOfAll, mentionsCountToShow, updatesCountToShow } from "./counters"
import { HeaderButton, LeftBarEntry, MentionsMark, mentionsView, updatesView, WithMentionsDot } from "./entries"
import updatesModelProvider from "./model"
import { CurrentItemReadButton, resultHoverButton } from "./read-buttons"
import searchViewProvider from "./search-view"

/** Shows what other people did in shared lists, and lets the user mark it read. */
const updatesProvider: Provider = {
  name: "doc/plugins/updates",

  provide: () => [updatesModelProvider, searchViewProvider, chunksProvider],

  register() {
    registerEntries()
    registerRows()
    registerPage()
  },
}

export default updatesProvider

function registerEntries() {
  uiDecorators.decorate("header:controls", ({ currentItem, pieces }, next) => {
    // Both always take their place, so that the pieces after them keep their keys.
    for (const view of [mentionsView, updatesView]) {
      pieces.push(() => <HeaderButton view={view} item={currentItem} />)
    }
    return next()
  })
  uiDecorators.decorate("header:left-bar-toggle", (_, next) => <WithMentionsDot>{next()}</WithMentionsDot>)
  uiDecorators.decorate("left-bar:top-section", ({ pieces }, next) => {
    for (const view of [updatesView, mentionsView]) {
      const count = view.countOf(getMainProjectTree().rootProject)
      if (count) pieces.push(() => <LeftBarEntry key={view.name} view={view} count={count} />)
    }
    return next()
  })
  uiDecorators.decorate("left-bar:location:before", ({ location, pieces }, next) => {
    if (!location.hasSearch() && location.isStarred()) pieces.push(() => <MentionsMark location={location} />)
    return next()
  })
}

function registerRows() {
  hooks.guard("updates:display-annotations")
  reactor.plug({
    active: isAnnotationSearch,
    reactor: { ItemRender: { nameClasses: ({ item, classes }) => classes.push(...annotationNameClasses(item)) } },
  })
  uiDecorators.decorate("item:name:before", ({ item, pieces }, next) => {
    if (!isAnnotationSearch()) return next()
    if (item.isCurrentItem && !platformFlags.mobileLayout && updatesCountToShow(item)) {
      pieces.push(() => <CurrentItemReadButton item={item} />)
    }
    if (item.searchResult.matches && activeCounter(item).isItemUnread())
      pieces.push(() => <AnnotationRow item={item} />)
    return next()
  })
  uiDecorators.decorate("item:name:hoverButtons", ({ item, buttons }, next) => {
    if (isAnnotationSearch() && !item.isCurrentItem && !platformFlags.mobileLayout) {
      buttons.push(() => resultHoverButton(item))
    }
    return next()
  })
}

function registerPage() {
  uiDecorators.decorate("page:extras:top", ({ item, extras }, next) => {
    if (isUpdatesView() && isCaughtUp(item)) extras.push(CaughtUpPage)
    return next()
  })
  // Else "0 matching nodes." would stand below the praise. `null` leaves the place to the search's own counter.
  uiDecorators.decorate("page:search:counter", (_, next) => {
    const page = isUpdatesView() && getCurrentItem()
    return page && isCaughtUp(page) ? false : next()
  })
  watchRender(
    () => document.body.classList.toggle("isInVewUpdatesMode", isUpdatesView()),
    state => [state.searchQuery],
  )
  watchRender(
    () => installNameTints(getAppState().settings.theme),
    state => [state.settings.theme],
  )
  watchRender(installViewStyles)
}

function isCaughtUp(page: Item): boolean {
  const { searchResult } = page
  if (search.isTreeSearchInProgress() || searchResult.matches || searchResult.hasDescendantMatches(true)) return false
  // A search for more than "is:unread" may find nothing while unread items wait.
  return !(asksForMyMentions() ? mentionsCountToShow(page) : counterOfAll(page).unreadSize())
}

function installViewStyles() {
  if (!platformFlags.mobileLayout) {
    putGlobalStyle(".isInVewUpdatesMode .project.boardColumn", { marginLeft: units(4) })
    return
  }
  const results = ".isInVewUpdatesMode .page.searching .project.selected"
  const grandchildren = `${results} > .children > .project > .children`
  putGlobalStyle(grandchildren, { borderLeft: "2px solid rgba(128, 128, 128, .3)" })
  putGlobalStyle(`${grandchildren} > .project > .name > .bullet`, { opacity: 1 })
  putGlobalStyle(`${results} .addSiblingButton`, { display: "none" })
}
