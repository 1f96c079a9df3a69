import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import type { Drawn, RenderBudgets } from "../item/layout-props"

/** What a list draws. The list of backlinks stands after all else; on paper everything is drawn. */
export function chooseChildren(item: Item, budgets: RenderBudgets, print: boolean): Drawn {
  const { value = 0, drawn } = budgets[item.id] ?? {}
  if (drawn && !print) return drawn
  const visible = item.children.filter(child => isItemVisible(child))
  return [
    ...visible.filter(child => !child.isBacklinkRoot).slice(0, print ? undefined : value),
    ...visible.filter(child => child.isBacklinkRoot && (print || budgets[child.id])),
  ]
}
