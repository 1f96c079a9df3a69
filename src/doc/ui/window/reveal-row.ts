import type { Item } from "../../classes/item"
import { getProject, getProjectReferenceFromElement } from "../../screen/rows"

/** By item id: the page, the boards and the scrolling boxes. Each decides by itself which of its rows it draws. */
const lists = new Map<string, (item: Item) => void>()

/** `draw` must at once draw the row of an item below `root`, or of the box that holds it. Answers what ends the offer. */
export function offerRows(root: Item, draw: (item: Item) => void): () => void {
  lists.set(root.id, draw)
  return () => {
    if (lists.get(root.id) === draw) lists.delete(root.id)
  }
}

/** Gives an item a row wherever it stands, for the caller to scroll to. Closed parents stay closed. */
export function revealRow(item: Item): void {
  if (item.projectElement) return
  // From the outside in: an inner list may only just have come into the page.
  for (const above of item.getAncestors().reverse()) lists.get(above.id)?.(item)
}

export const itemOf = (element: Element): Item | undefined => getProjectReferenceFromElement(element).getItem()

export function itemWithCaret(): Item | undefined {
  const content = document.activeElement
  return content?.classList.contains("content") && getProject(content) ? itemOf(content) : undefined
}
