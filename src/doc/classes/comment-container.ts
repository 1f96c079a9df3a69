import { hasOwnContent } from "../rules/own-content"
import type { Item } from "./item"

/** A child of the commented item that holds its comments, the newest first. It shows as the header "Comments". */
export function isCommentContainer(item: Item): boolean {
  if (item.layoutMode !== "cmnt-c") return false
  const shown = item.toDestination()
  return !hasOwnContent(shown, shown.metadata)
}
