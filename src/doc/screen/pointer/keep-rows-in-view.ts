import type { Reference } from "../../classes/reference"
import { Rect, WindowViewport } from "./rect"

const MARGIN = 100

/** Scrolls so that moved rows stay in sight with some room around them. */
export function keepRowsInView(references: Reference[]): void {
  const rows = references.flatMap(reference => reference.getElement() ?? [])
  WindowViewport.current.adjustTo(Rect.from(rows).stretchY(MARGIN))
}
