import { makeObservable, observable, observableRef, runInAction } from "mobx"
import { pageGlobals } from "../../../org/platform/page-globals"
import type { Item } from "../../classes/item"
import { rowKey } from "../../lookups/item-rows"
import type { Row } from "../../screen/rows"

export interface ItemSelectionEntry {
  item: Item
  /** No two entries share a time. The greatest is the most recent entry's. */
  addedTime: number
  /** When the entry was last the fixed end of a Shift-click; 0 when never. */
  lastShiftClickPivotTime: number
  lastShiftClickSelectedItems: Item[]
  /** What was selected below the item before it was added. */
  subsumedItems: ItemSelectionEntry[]
}

/** What menus show of the selection. One leaf alone brings up no menu. */
export class ItemSelectionUIState {
  isInReadOnlyTree = false
  isReadOnly = false
  itemCount = 0
  lastSelectedProject: Row | null = null

  constructor() {
    makeObservable(this, {
      isInReadOnlyTree: observable,
      isReadOnly: observable,
      itemCount: observable,
      lastSelectedProject: observableRef,
    })
  }

  updateByItems(entries: readonly ItemSelectionEntry[]): void {
    const rowOfLast = entries.at(-1)?.item.projectElement ?? null
    const showsMenu =
      entries.length > 1 || (entries.length === 1 && /(^| )(selected|open)( |$)/.test(rowOfLast?.className ?? ""))
    const items = showsMenu ? entries.map(entry => entry.item) : []
    runInAction(() => {
      this.itemCount = items.length
      this.isReadOnly = items.length > 0 && items.every(item => item.isReadOnly())
      this.isInReadOnlyTree =
        items.length > 0 &&
        (pageGlobals.READ_ONLY_MAIN_TREE || items.every(item => item.projectTree?.isReadOnly() ?? false))
      this.lastSelectedProject = showsMenu ? (rowOfLast ?? lastDrawnSelectedRow()) : null
    })
  }
}

/** On a long page the last selected item may have no row. */
const lastDrawnSelectedRow = () => [...document.querySelectorAll<Row>(".project.addedToSelection")].at(-1) ?? null

declare module "../../../metal/keys" {
  interface Services {
    "item-selection:ui:state": ItemSelectionUIState
  }
}

/** The selected items, in the order in which they were added. No entry lies below another. */
class ItemSelectionStore {
  readonly uiState = new ItemSelectionUIState()
  entries: readonly ItemSelectionEntry[] = []
  private isMenuLocked = false
  // Every drawn row asks whether it is selected.
  private keys = new Set<string>()

  constructor() {
    makeObservable(this, { entries: observableRef })
  }

  get selectedItems(): readonly ItemSelectionEntry[] {
    return this.entries
  }

  has(item: Item): boolean {
    return this.keys.size > 0 && this.keys.has(rowKey(item))
  }

  selectItems(entries: readonly ItemSelectionEntry[]): void {
    if (!entries.length && !this.entries.length) return
    runInAction(() => {
      this.entries = entries
    })
    this.keys = new Set(entries.map(entry => rowKey(entry.item)))
    if (!this.isMenuLocked) this.uiState.updateByItems(entries)
  }

  addToSelection(entry: ItemSelectionEntry): void {
    this.selectItems([...this.entries, entry])
  }

  removeFromSelectionByIndex(index: number): void {
    this.selectItems(this.entries.filter((_, at) => at !== index))
  }

  /** While a selection is being dragged, menus stand still. */
  lockItemSelectionMenu(): void {
    this.isMenuLocked = true
  }

  unLockItemSelectionMenu(): void {
    this.isMenuLocked = false
    this.uiState.updateByItems(this.entries)
  }
}

export const itemSelection = new ItemSelectionStore()
