import type { Reference } from "../../classes/reference"
import { appear, disappear, move, moveFrom, type Offset } from "./moves"
import { timings } from "./transition"

/** On a zoom the rows that go fly away while those that stay move to their new place; `reverse` brings them back. */
export async function moveBullets(root: Reference, target: Reference, offset: Offset, reverse = false): Promise<void> {
  const leaving: HTMLElement[] = []
  const staying: HTMLElement[] = []
  const roots = [root]
  for (let next = roots.pop(); next; next = roots.pop()) {
    const row = next.getElement()
    if (!row) continue
    const name = row.querySelector<HTMLElement>(":scope > .name")
    const note = row.classList.contains("noted") ? row.querySelector<HTMLElement>(":scope > .notes") : null
    for (const element of [name, note]) if (element) leaving.push(element)
    for (const child of next.getPotentiallyVisibleChildren()) {
      const childRow = child.getElement()
      if (!childRow) continue
      if (child.isDescendantOf(target) || childRow.classList.contains("boardColumn")) staying.push(childRow)
      else if (child.equals(target) || target.isDescendantOf(child)) roots.push(child)
      else leaving.push(childRow)
    }
  }
  // All are looked at before the first one moves, or the browser would lay the page out for each.
  const [going, moving] = [leaving.filter(isNearby), staying.filter(isNearby)]
  await Promise.all([
    ...going.map(element => (reverse ? appear : disappear)(element, offset, timings.zoom)),
    ...moving.map(element => (reverse ? moveFrom : move)(element, offset, timings.zoom)),
  ])
}

/** After a long scroll thousands of rows stand in the page. Only those that come into sight need to move. */
function isNearby(element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > -window.innerHeight && top < 2 * window.innerHeight
}
