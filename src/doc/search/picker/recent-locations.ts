import type { Item, NewItem } from "../../classes/item"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { escapeMarkupText } from "../../text/content-text"
import { changeOutline } from "../../undo/change-outline"

/** Item id → when it was used, in seconds since `EPOCH`. */
type Uses = Record<string, number>

declare module "../../classes/item" {
  interface Metadata {
    _recentlySavedTo?: Uses
    /** Where older outlines keep the same. */
    recentlySavedTo?: Uses
  }
}

const EPOCH = 1_668_297_600
const MOST_PLACES = 10

/** What the picker offers: an item, or the "Notes" that is made when it is chosen. */
export type PickerLocation = Item | NotesLocation

/** The places where items were last made. The list lives in the main root's metadata, so every device has it. */
class RecentlySavedToList {
  get metadata(): Uses {
    const { _recentlySavedTo, recentlySavedTo } = getMainProjectTree().rootProject.metadata
    return asUses(_recentlySavedTo) ?? asUses(recentlySavedTo) ?? {}
  }

  get entries(): [id: string, time: number][] {
    return Object.entries(this.metadata)
  }

  /** The most recent first. */
  get ids(): string[] {
    return this.entries
      .sort(([, a], [, b]) => a - b)
      .map(([id]) => id)
      .reverse()
  }

  /** Never empty. */
  get items(): PickerLocation[] {
    const items = this.ids.flatMap(id => findItemByProjectIdGlobally(id) ?? [])
    return items.length ? items : [notesLocation]
  }

  /** Where a new item goes unless the user says otherwise. A shared list may have become read-only since its use. */
  get recentLocationItem(): PickerLocation {
    return this.items.find(takesNewItems) ?? notesLocation
  }

  add(id: string): void {
    const { rootProject } = getMainProjectTree()
    if (rootProject.childrenAreInReadOnlyTree) return
    const { ids } = this
    const now = Math.floor(Date.now() / 1000) - EPOCH
    changeOutline(() =>
      rootProject.setMetadata(draft => {
        if (!asUses(draft._recentlySavedTo)) {
          draft._recentlySavedTo = Object.fromEntries(ids.map((older, place) => [older, now - place - 1]))
          delete draft.recentlySavedTo
        }
        const uses = draft._recentlySavedTo!
        uses[id] = now
        if (ids.length >= MOST_PLACES) delete uses[ids.findLast(other => other !== id)!]
      }),
    )
  }
}

const recentlySavedTo = new RecentlySavedToList()

export const getRecentlySavedToList = () => recentlySavedTo

const asUses = (value: unknown) => (typeof value === "object" && value !== null ? (value as Uses) : undefined)

/** Stands for a top-level item "Notes" while there is no recent place. */
export class NotesLocation {
  readonly id = "notes-location"
  readonly nameInPlainText = "Notes"

  /** Makes the item. It is recorded, so that it is offered from now on and no second one is made. */
  create(): Item | undefined {
    const { rootProject } = getMainProjectTree()
    if (rootProject.childrenAreInReadOnlyTree) return undefined
    const [notes] = rootProject.createUnder([{ nm: this.nameInPlainText }], rootProject.children.length)
    if (notes) recentlySavedTo.add(notes.id)
    return notes
  }
}

const notesLocation = new NotesLocation()

export const takesNewItems = (location: PickerLocation) =>
  location instanceof NotesLocation || !location.childrenAreInReadOnlyTree

/** The item of a chosen location. Call it inside an operation batch: it may have to be made. */
export const itemAt = (location: PickerLocation) => (location instanceof NotesLocation ? location.create() : location)

/** Makes a first child with a plain-text name, and records the place. Call it inside an operation batch. */
export function createItemAt(location: PickerLocation, name: string, children: NewItem[] = []): Item | undefined {
  const parent = itemAt(location)
  if (!parent) return undefined
  const [created] = parent.createUnder([{ nm: escapeMarkupText(name), ch: children }], 0)
  // An item "Notes" that was just made has recorded itself.
  if (parent === location) recentlySavedTo.add(parent.id)
  return created
}
