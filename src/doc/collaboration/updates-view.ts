import { hooks } from "../../metal/registries"
import type { SearchQuery } from "../search/query/search-query"
import { getActiveSearchQuery } from "../search/tree/active-search"
import type { ChangeGroup } from "./changes"

declare module "../../metal/keys" {
  interface HookValues {
    "searchQuery:availableChanges": ChangeGroup
    /** The row of the result that the user has stepped to. */
    "search-results-navigator:selected": HTMLElement
  }
  interface HookAnswers {
    "searchQuery:availableChanges": ChangeGroup
  }
}

export const UPDATES_QUERY = "is:unread"
export const MENTIONS_QUERY = "@:me is:unread"

/** The results show what was changed in them. */
export const isAnnotationSearch = (): boolean => activeView().hasAnnotations

/** Every result of the running search is unread. A negated "is:unread", or one beside "OR", doesn't count. */
export const isUpdatesView = (): boolean => isAnnotationSearch() && hasOperator("is:unread")

export const isMentionsView = (): boolean => isUpdatesView() && asksForMyMentions()

export const hasOperator = (pattern: "is:unread" | "@:"): boolean => activeView().patterns.has(pattern)

export const asksForMyMentions = (): boolean => activeView().namesMe

/** The group of changes that the running search is about; empty when it is about none. */
export const availableChanges = (): ChangeGroup => hooks("searchQuery:availableChanges", noChanges, asItIs)

const noChanges: ChangeGroup = []
const asItIs = (group: ChangeGroup) => group

let latest = viewOf(undefined)

/** Asked for every item that a search visits, and for every row. */
function activeView() {
  const query = getActiveSearchQuery()
  if (query !== latest.query) latest = viewOf(query)
  return latest
}

function viewOf(query: SearchQuery | undefined) {
  return {
    query,
    hasAnnotations: query?.includesAnnotations() ?? false,
    patterns: new Set(query?.queryNodes.map(node => node.pattern())),
    namesMe: /(^|\s)@:me(\s|$)/i.test(query?.displayString ?? ""),
  }
}
