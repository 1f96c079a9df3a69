import type { Item } from "../item"

/** Whether an item shows its children. A feature that stands in for an item's own state offers these members too. */
export class ExpansionState {
  protected storedExpanded?: boolean
  protected storedHalfExpanded = false

  constructor(
    readonly item: Item,
    expanded?: boolean,
  ) {
    this.storedExpanded = expanded
  }

  get expanded(): boolean {
    return this.storedExpanded ?? false
  }

  set expanded(expanded: boolean) {
    this.storedExpanded = expanded
  }

  /** Only the children that a search found are shown, and the way to what it found below. */
  get halfExpanded(): boolean {
    return this.storedHalfExpanded
  }

  set halfExpanded(halfExpanded: boolean) {
    this.storedHalfExpanded = halfExpanded
  }

  reset(): void {}

  syncWith(other: ExpansionState): void {
    this.storedExpanded = other.storedExpanded
    this.storedHalfExpanded = other.storedHalfExpanded
  }

  toJSON(): { expanded?: boolean } {
    return { expanded: this.storedExpanded }
  }
}
