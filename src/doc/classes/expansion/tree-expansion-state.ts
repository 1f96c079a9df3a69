/*
 * Keeps an item's expansion beyond a search: a value set here wins, otherwise the item's tree is
 * asked. A new value is also queued in the tree, if the item has one and an id.
 */
import { reportLog } from "../../../org/errors/report"
import { ExpansionState } from "./expansion-state"

/** The state that outlives searches and the page: the item's tree keeps it. */
export class TreeExpansionState extends ExpansionState {
  override get expanded(): boolean {
    const { projectTree, id } = this.item
    if (!projectTree) return false
    return this.storedExpanded ?? projectTree.projectIdIsExpanded(id)
  }

  override set expanded(expanded: boolean) {
    this.storedExpanded = expanded
    const { projectTree, id } = this.item
    if (projectTree && id) projectTree.setExpandedForProjectIdInQueue(id, expanded)
    else reportLog("Called setExpanded() on an invalid item")
  }

  override get halfExpanded(): boolean {
    return false
  }

  override set halfExpanded(halfExpanded: boolean) {
    this.storedHalfExpanded = halfExpanded
  }

  override syncWith(other: ExpansionState): void {
    // Goes through the setter, so the tree learns of the value too.
    this.expanded = other.expanded
  }
}
