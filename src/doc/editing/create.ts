/*
 * Creates items below a parent by way of a hook, then tells every item in the new subtrees that it
 * has been made.
 */
import { hooks } from "../../metal/registries"
import type { Item, NewItem } from "../classes/item"
import type { ProjectItem } from "../classes/project-item"
import type { ItemRecord } from "../model/item-record"

declare module "../../metal/keys" {
  interface HookValues {
    /** Creates children. Steps may change what is made, or act on the items that come back. */
    "item:create-under": { item: Item; newItems: (ItemRecord | NewItem | Item)[]; newPriority: number }
  }
  interface HookAnswers {
    "item:create-under": Item[]
  }
}

export function createUnder(
  parent: ProjectItem,
  newItems: (ItemRecord | NewItem | Item)[],
  newPriority: number,
): Item[] {
  const item = parent.asHeld.toDestination()
  // Works from `request`, not from the arguments, so that changes made by hook steps take effect.
  // References that yield no item are dropped from the answer.
  const created = hooks("item:create-under", { item, newItems, newPriority }, request =>
    request.item.projectTreeOrThrow
      .applyLocalBulkCreateChildren(request.item, request.newPriority, request.newItems)
      .flatMap(reference => reference.getItem() ?? []),
  ) as Item[]
  for (const each of created) each.forEachItemInSubtree(made => made.afterCreate())
  return created
}
