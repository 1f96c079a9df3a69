/** A list of suggestions at the caret. It takes Enter, Tab and the arrows while it is open. */
export interface OpenSuggestion {
  choose(): void
  close(): void
}

const open = new Map<"tag" | "date", OpenSuggestion>()

export function setOpenSuggestion(kind: "tag" | "date", suggestion: OpenSuggestion | null): void {
  if (suggestion) open.set(kind, suggestion)
  else open.delete(kind)
}

export const isTagAutocompleteOpen = () => open.has("tag")
export const selectTagAutocompleteItem = () => open.get("tag")?.choose()
export const closeTagAutocomplete = () => open.get("tag")?.close()
export const isDateAutocompleteOpen = () => open.has("date")
export const acceptDateAutocomplete = () => open.get("date")?.choose()
export const closeDateAutocomplete = () => open.get("date")?.close()
