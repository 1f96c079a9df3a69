import type { Item } from "./item"

/**
 * A child of the commented item that holds its comments, the newest first. It shows as the header "Comments", which would
 * hide a name: in a shared list others can give any item this layout.
 */
export const isCommentContainer = (item: Item): boolean => item.layoutMode === "cmnt-c" && !item.toDestination().nm
