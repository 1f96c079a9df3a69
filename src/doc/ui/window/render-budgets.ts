import type { Item } from "../../classes/item"
import { rowKey } from "../../lookups/item-rows"
import type { Drawn, RenderBudgets } from "../item/layout-props"
import { countedRows, countRows, isRowShown, isScrollContainer } from "./count-rows"
import { inPageOrder } from "./row-numbers"

/** Rows by their numbers, without `to` itself. */
export interface RowRange {
  from: number
  to: number
}

/** Says for each list what it draws: the rows of the ranges with their ancestors, and gaps for those before them. */
export function shareOutRows(root: Item, ...given: RowRange[]): RenderBudgets {
  const budgets: RenderBudgets = {}
  const counted = countedRows()
  const ranges = given.sort((a, b) => a.from - b.from)
  let row = 0

  // May call itself: it goes no deeper than the rows that are drawn.
  const drawChildren = (parent: Item): number => {
    const drawn: Drawn = []
    let value = 0
    let checkSum = 1
    for (const child of inPageOrder(parent)) {
      while (ranges[0] && ranges[0].to <= row) ranges.shift()
      if (!ranges[0]) break
      const { from } = ranges[0]
      const rows = counted(child) ?? (row < from ? countRows(child) : undefined)
      if (rows === 0 || (!rows && !isRowShown(child))) continue
      if (rows && row + rows <= from) {
        const gap = drawn.at(-1)
        if (gap && "firstRow" in gap) gap.rows += rows
        else drawn.push({ firstRow: row, rows })
        row += rows
        checkSum = mix(mix(checkSum, row), rows)
        continue
      }
      drawn.push(child)
      value += 1
      row += 1
      // A count of 1 may be that of a box that has since been moved to where it is a plain list.
      const isOpen = (rows ?? 0) > 1 || (child.isVisuallyExpanded && !isScrollContainer(child))
      checkSum = mix(mix(checkSum, hash(child.id)), isOpen ? drawChildren(child) : 0)
    }
    if (drawn.length) budgets[rowKey(parent)] = { value, checkSum, drawn }
    return checkSum
  }
  drawChildren(root)
  return budgets
}

/** One entry, for a list that decides by itself how many children it draws. */
export function fixedRenderBudget(item: Item, value: number, checkSum = mix(value, item.version)): RenderBudgets {
  return { [rowKey(item)]: { value, checkSum } }
}

function mix(sum: number, value: number): number {
  return (Math.imul(sum, 31) + value) | 0
}

function hash(id: string): number {
  let sum = 0
  for (let index = Math.max(0, id.length - 12); index < id.length; index++) sum = mix(sum, id.charCodeAt(index))
  return sum
}
