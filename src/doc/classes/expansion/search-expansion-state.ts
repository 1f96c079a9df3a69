import { shouldShowCompletedProjects } from "../item-visibility"
import { ExpansionState } from "./expansion-state"

/** The state during one search: open where something below matches. */
export class SearchExpansionState extends ExpansionState {
  override get expanded(): boolean {
    this.storedExpanded ??= this.item.searchResult.hasDescendantMatches(shouldShowCompletedProjects())
    return this.storedExpanded
  }

  override set expanded(expanded: boolean) {
    this.storedHalfExpanded = false
    this.storedExpanded = expanded
    if (!expanded) return
    // Opened by the user during a search, an item shows all its children, whether they match or not.
    for (const child of this.item.children) if (!child.searchResult.matches) child.isCreatedForSearch = true
  }

  override reset(): void {
    this.storedExpanded = undefined
    this.storedHalfExpanded = false
  }
}
