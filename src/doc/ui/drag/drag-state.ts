import { observable, observableRef } from "mobx"
import type { Item } from "../../classes/item"

/** What lists and boards show of a drag. */
export const dndUIState = observable<{ movingItem: Item | null }>({ movingItem: null }, { movingItem: observableRef })

const MOVING_CLASS = "moving"

/** The ids of the items being dragged, and of those that have just been moved. */
const marks = new Set<ReadonlySet<string>>()

/** Asked by every row that is drawn. */
export function isMarkedAsMoving(id: string): boolean {
  if (marks.size) for (const ids of marks) if (ids.has(id)) return true
  return false
}

/** Lights up the items' rows, also those that are drawn only later. Answers what ends that. */
export function markAsMoving(ids: ReadonlySet<string>): () => void {
  marks.add(ids)
  updateRows(".page .project")
  return () => {
    marks.delete(ids)
    updateRows(`.project.${MOVING_CLASS}`)
  }
}

function updateRows(selector: string) {
  for (const row of document.querySelectorAll(selector)) {
    row.classList.toggle(MOVING_CLASS, isMarkedAsMoving(row.getAttribute("projectid")!))
  }
}
