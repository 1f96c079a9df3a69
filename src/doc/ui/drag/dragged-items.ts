import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { nextOutside } from "../../commands/selection"
import { getCurrentItem } from "../../lookups/current-item"

/** The items around a place in the page's order, leaving out what is dragged. */
export interface Neighbours {
  predecessor: Item | undefined
  successor: Item | undefined
}

/**
 * What a drag carries: nothing for files. Each pointer move asks where it may go, and a selection can have thousands of
 * items, so the answers are kept until the outline changes.
 */
export class DraggedItems {
  readonly ids: ReadonlySet<string>
  private readonly validParents = new Map<string, boolean>()
  private readonly neighbours = new Map<string, Neighbours>()
  private page: { item: Item | null | undefined; version: number | undefined } | undefined

  constructor(private readonly all: Reference[]) {
    this.ids = new Set(all.map(reference => reference.projectid))
  }

  /** Without those that were deleted meanwhile. */
  get references(): Reference[] {
    return this.all.filter(reference => reference.isValid())
  }

  forgetAnswers(): void {
    this.validParents.clear()
    this.neighbours.clear()
  }

  mayMoveUnder(parent: Reference): boolean {
    const key = `${parent.treeId} ${parent.projectid}`
    return this.remembered(this.validParents, key, () => isValidDropPosition(this.references, parent))
  }

  /** The dragged item that is, or lies above, the given one. */
  covering(item: Item): Item | undefined {
    for (let above: Item | null = item; above; above = above.parent) if (this.ids.has(above.id)) return above
    return undefined
  }

  /** Of the place below an item's own row. */
  neighboursBelow(item: Item): Neighbours {
    return this.remembered(this.neighbours, item.id, () => {
      let predecessor: Item | undefined = item
      for (let dragged = this.covering(item); dragged; dragged = predecessor && this.covering(predecessor)) {
        predecessor = dragged.previousVisibleItem ?? undefined
      }
      let successor = predecessor?.nextVisibleItem ?? undefined
      while (successor && this.ids.has(successor.id)) successor = nextOutside(successor) ?? undefined
      return { predecessor, successor }
    })
  }

  private remembered<T>(answers: Map<string, T>, key: string, find: () => T): T {
    const item = getCurrentItem()
    if (this.page?.item !== item || this.page?.version !== item?.version) {
      this.page = { item, version: item?.version }
      this.forgetAnswers()
    }
    if (!answers.has(key)) answers.set(key, find())
    return answers.get(key)!
  }
}

export function isValidDropPosition(references: Reference[], parent: Reference): boolean {
  const item = parent.getItem()
  if (!item || item.isBacklinkRoot || !parent.canCreateChild()) return false
  return references.every(reference => reference.isValidMove(parent))
}
