import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import type { RenderBudgets } from "../item/layout-props"
import { countedRows, isRowShown, isScrollContainer } from "./count-rows"

/** Shares a number of rows out: the first ones in document order are drawn. */
export function shareOutRows(root: Item, budget: number): RenderBudgets {
  const budgets: RenderBudgets = {}
  const counted = countedRows()
  let drawn = 0

  const record = (parent: Item, child: Item) => {
    const entry = (budgets[parent.id] ??= { value: 0, checkSum: 1 })
    entry.value += 1
    entry.checkSum = mix(entry.checkSum, hash(child.id))
    drawn += 1
  }
  const drawChild = (parent: Item, child: Item, rows: number | undefined) => {
    record(parent, child)
    const isOpen = rows === undefined ? !isScrollContainer(child) && child.isVisuallyExpanded : rows > 1
    if (!isOpen) return
    drawChildren(child)
    const inner = budgets[child.id]
    if (inner) budgets[parent.id]!.checkSum = mix(budgets[parent.id]!.checkSum, inner.checkSum)
  }
  // Never deeper than the rows drawn so far.
  const drawChildren = (parent: Item) => {
    let backlinks: Item | undefined
    for (const child of parent.children) {
      if (drawn >= budget) return
      const rows = counted(child)
      if (rows === 0) continue
      if (child.isBacklinkRoot) backlinks = child
      else if (rows || isRowShown(child)) drawChild(parent, child, rows)
    }
    if (backlinks && drawn < budget && isItemVisible(backlinks)) {
      // An entry of its own tells the list to draw it, after all others.
      budgets[backlinks.id] ??= { value: 0, checkSum: 1 }
      drawChild(parent, backlinks, undefined)
    }
  }
  drawChildren(root)
  return budgets
}

/** Equal sums mean the same rows inside, in the same order. */
export function sameBudgets(a: RenderBudgets, b: RenderBudgets): boolean {
  const ids = Object.keys(a)
  return ids.length === Object.keys(b).length && ids.every(id => a[id]!.checkSum === b[id]?.checkSum)
}

/** One entry, for a list that decides by itself how many children it draws. */
export function fixedRenderBudget(item: Item, value: number, checkSum = mix(value, item.version)): RenderBudgets {
  return { [item.id]: { value, checkSum } }
}

function mix(sum: number, value: number): number {
  return (Math.imul(sum, 31) + value) | 0
}

function hash(id: string): number {
  let sum = 0
  for (let index = Math.max(0, id.length - 12); index < id.length; index++) sum = mix(sum, id.charCodeAt(index))
  return sum
}
