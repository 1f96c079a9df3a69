/*
 * Stands in front of several expansion states and passes reads and writes on to one of them.
 * `expanded` and `halfExpanded` go through `validateCurrent`, which picks the state at the moment
 * of use, so nobody has to tell an item that a search began or ended. A state put in by `decorate`
 * takes precedence until `purify`.
 */
import { search } from "../../../org/ports/search"
import type { Item } from "../item"
import { ExpansionState } from "./expansion-state"
import { SearchExpansionState } from "./search-expansion-state"
import { TreeExpansionState } from "./tree-expansion-state"

/** Chooses the state in use: the permanent one, that of the running search, or one that a feature put in front. */
export class ExpansionSwitch extends ExpansionState {
  private readonly permanent: TreeExpansionState
  private current: ExpansionState
  private prevSearchId = search.getSearchGeneration()
  private pure?: ExpansionState

  constructor(item: Item, initial?: boolean) {
    super(item)
    this.permanent = new TreeExpansionState(item, initial)
    this.current = search.isSearchActive() ? new SearchExpansionState(item) : this.permanent
  }

  override get expanded(): boolean {
    return this.validateCurrent().expanded
  }

  override set expanded(expanded: boolean) {
    this.validateCurrent().expanded = expanded
  }

  override get halfExpanded(): boolean {
    return this.validateCurrent().halfExpanded
  }

  override set halfExpanded(halfExpanded: boolean) {
    this.validateCurrent().halfExpanded = halfExpanded
  }

  get expandedOutsideSearch(): boolean {
    // Reads the permanent state directly, so neither a search nor a decoration stands in between.
    return this.permanent.expanded
  }

  get isExpanded(): boolean {
    return this.expanded
  }

  get isHalfExpanded(): boolean {
    return this.halfExpanded
  }

  get isVisuallyExpanded(): boolean {
    return this.item.isVisuallyExpanded
  }

  override syncWith(other: ExpansionSwitch): void {
    // Called for its effect: `current` may still belong to a search that is over.
    this.validateCurrent()
    this.prevSearchId = other.prevSearchId
    this.current.syncWith(other.validateCurrent())
  }

  override reset(): void {
    this.current.reset()
  }

  /** Puts a feature's state in front of the item's own, until `purify`. */
  decorate(state: ExpansionState): void {
    if (this.pure) throw new Error("expansion is already decorated, can't apply multiple decorators")
    this.pure = this.current
    this.current = state
  }

  purify(): void {
    if (!this.pure) return
    // The state put back may be out of date; the next `validateCurrent` replaces it if a search
    // began or ended meanwhile.
    this.current = this.pure
    this.pure = undefined
  }

  private validateCurrent(): ExpansionState {
    if (this.pure) return this.current
    if (search.isSearchActive()) {
      const searchId = search.getSearchGeneration()
      // A new generation gets a fresh state, so what was opened in search 4 doesn't carry over to
      // search 5.
      if (searchId !== this.prevSearchId || this.current === this.permanent) {
        this.current = new SearchExpansionState(this.item)
      }
      this.prevSearchId = searchId
    } else this.current = this.permanent
    return this.current
  }
}
