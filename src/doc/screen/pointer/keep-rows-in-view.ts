import type { Reference } from "../../classes/reference"
import { BOX_SELECTOR, rowToEdit } from "../rows/row-contract"
import { Rect, WindowViewport } from "./rect"

const MARGIN = 100

/** Scrolls so that moved rows stay in sight with some room around them. */
export function keepRowsInView(references: Reference[]): void {
  // Draws the first row if the items have moved to where the page has none.
  const item = references[0]?.getItem()
  const first = item && rowToEdit(item)
  if (first?.closest(BOX_SELECTOR)) {
    first.scrollIntoView({ block: "nearest" })
    return
  }
  const rows = references.flatMap(reference => reference.getElement() ?? [])
  WindowViewport.current.adjustTo(Rect.from(rows).stretchY(MARGIN))
}
