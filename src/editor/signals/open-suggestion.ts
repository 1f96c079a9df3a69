/*
 * Holds the suggestions now offered at the caret, one at most for tags and one for dates, so that
 * other code can ask about, accept or close them by kind alone.
 */
import type { MenuKey } from "../../org/kit/menus/menu-list"

/** What is offered at the caret. */
export interface OpenSuggestion {
  /** Whether the key is for the list, not for the text. */
  takes?(key: MenuKey): boolean
  choose(): void
  close(): void
}

const open = new Map<"tag" | "date", OpenSuggestion>()

/**
 * Null removes the entry, which counts as closed; a second suggestion of the same kind replaces
 * the first.
 */
export function setOpenSuggestion(kind: "tag" | "date", suggestion: OpenSuggestion | null): void {
  if (suggestion) open.set(kind, suggestion)
  else open.delete(kind)
}

export const isTagAutocompleteOpen = () => open.has("tag")
/**
 * False too when the open list has no `takes`: the key then stays with the text.
 */
export const isForTagMenu = (key: MenuKey) => open.get("tag")?.takes?.(key) ?? false
export const selectTagAutocompleteItem = () => open.get("tag")?.choose()
export const closeTagAutocomplete = () => open.get("tag")?.close()
export const isDateAutocompleteOpen = () => open.has("date")
export const acceptDateAutocomplete = () => open.get("date")?.choose()
export const closeDateAutocomplete = () => open.get("date")?.close()
