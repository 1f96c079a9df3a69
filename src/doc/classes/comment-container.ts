import { hasOwnContent } from "../rules/own-content"
import type { Item } from "./item"

/**
 * A child of the commented item that holds its comments, the newest first. It shows as the header "Comments", which may
 * have a note.
 */
export function isCommentContainer(item: Item): boolean {
  if (item.layoutMode !== "cmnt-c") return false
  const { nm, metadata } = item.toDestination()
  return !hasOwnContent({ nm }, metadata)
}

/** The header of comments that are gone. It has no row, and goes with the last of them. */
export const isEmptyCommentContainer = (item: Item): boolean => !item.ch.length && isCommentContainer(item) && !item.no
