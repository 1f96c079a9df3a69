import { hooks } from "../../metal/registries"
import { getActiveSearchQuery } from "../search/tree/active-search"
import type { ChangeGroup } from "./changes"

declare module "../../metal/keys" {
  interface HookValues {
    "searchQuery:availableChanges": ChangeGroup
  }
  interface HookAnswers {
    "searchQuery:availableChanges": ChangeGroup
  }
}

export const UPDATES_QUERY = "is:unread"
export const MENTIONS_QUERY = "@:me is:unread"

/** The results show what was changed in them. */
export const isAnnotationSearch = (): boolean => getActiveSearchQuery()?.includesAnnotations() ?? false

/** Every result of the running search is unread. A negated "is:unread", or one beside "OR", doesn't count. */
export const isUpdatesView = (): boolean => isAnnotationSearch() && hasOperator("is:unread")

export const isMentionsView = (): boolean => isUpdatesView() && asksForMyMentions()

/** The group of changes that the running search is about; empty when it is about none. */
export const availableChanges = (): ChangeGroup => hooks("searchQuery:availableChanges", noChanges, asItIs)

export function hasOperator(pattern: string): boolean {
  return getActiveSearchQuery()?.queryNodes.some(node => node.pattern() === pattern) ?? false
}

export const asksForMyMentions = (): boolean => /(^|\s)@:me(\s|$)/i.test(getActiveSearchQuery()?.displayString ?? "")

const noChanges: ChangeGroup = []
const asItIs = (group: ChangeGroup) => group
