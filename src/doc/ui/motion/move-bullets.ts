/*
 * Walks from a root item down to the target of a zoom, starts a movement for each drawn row it
 * meets on the way, and resolves once all of them have ended.
 */
import type { Reference } from "../../classes/reference"
import { appear, disappear, move, moveFrom, type Offset } from "./moves"
import { timings } from "./transition"

/** On a zoom the rows that go fly away while those that stay move to their new place; `reverse` brings them back. */
export async function moveBullets(root: Reference, target: Reference, offset: Offset, reverse = false): Promise<void> {
  const leave = reverse ? appear : disappear
  const stay = reverse ? moveFrom : move
  const done: Promise<void>[] = []
  const roots = [root]
  for (let next = roots.pop(); next; next = roots.pop()) {
    const row = next.getElement()
    if (!row) continue
    const name = row.querySelector<HTMLElement>(":scope > .name")
    const note = row.classList.contains("noted") ? row.querySelector<HTMLElement>(":scope > .notes") : null
    // Here just the name and the note move, not the whole row, since an item on the path to the
    // target also holds the rows that stay.
    for (const element of [name, note]) if (element) done.push(leave(element, offset, timings.zoom))
    for (const child of next.getPotentiallyVisibleChildren()) {
      const childRow = child.getElement()
      if (!childRow) continue
      // A child that slides or fades takes its own rows along, so the walk goes deeper only
      // towards the target.
      if (child.isDescendantOf(target) || childRow.classList.contains("boardColumn")) {
        done.push(stay(childRow, offset, timings.zoom))
      } else if (child.equals(target) || target.isDescendantOf(child)) {
        roots.push(child)
      } else {
        done.push(leave(childRow, offset, timings.zoom))
      }
    }
  }
  await Promise.all(done)
}
