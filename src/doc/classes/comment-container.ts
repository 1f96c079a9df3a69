import type { Item } from "./item"

/** A child of the commented item that holds its comments, the newest first. It shows as the header "Comments". */
export const isCommentContainer = (item: Item): boolean => item.layoutMode === "cmnt-c"
