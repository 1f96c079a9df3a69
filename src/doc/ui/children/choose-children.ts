import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import type { RenderBudgets } from "../item/layout-props"

/** The first visible children that fit the budget, and the list of backlinks, which stands after all others. */
export function chooseChildren(
  item: Item,
  budget: number,
  budgets: RenderBudgets,
): { children: Item[]; backlinks: Item | undefined } {
  const children: Item[] = []
  let backlinks: Item | undefined
  for (const child of item.children) {
    if (child.isBacklinkRoot) {
      if (budgets[child.id] && isItemVisible(child)) backlinks = child
    } else if (children.length < budget && isItemVisible(child)) {
      children.push(child)
    }
  }
  return { children, backlinks }
}
