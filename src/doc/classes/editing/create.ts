import { hooks, reactor } from "../../../metal/registries"
import type { ItemRecord } from "../../model/item-record"
import { guarded } from "../../operations/runner/notify"
import type { Item, NewItem } from "../item"
import { tellOriginalsOnce } from "../mirrors/attach"
import type { ProjectItem } from "../project-item"

declare module "../../../metal/keys" {
  interface HookValues {
    /** Creates children. Steps may change what is made, or act on the items that come back. */
    "item:create-under": { item: Item; newItems: (ItemRecord | NewItem | Item)[]; newPriority: number }
  }
  interface HookAnswers {
    "item:create-under": Item[]
  }
  interface ReactorEvents {
    /** The user has added items where he works. What features make by themselves, such as backlinks, isn't told of. */
    "Items/added": { items: Item[] }
  }
}

export function createUnder(
  parent: ProjectItem,
  newItems: (ItemRecord | NewItem | Item)[],
  newPriority: number,
): Item[] {
  const item = parent.asHeld.toDestination()
  const created = hooks("item:create-under", { item, newItems, newPriority }, request =>
    request.item.projectTreeOrThrow
      .applyLocalBulkCreateChildren(request.item, request.newPriority, request.newItems)
      .flatMap(reference => reference.getItem() ?? []),
  ) as Item[]
  tieToOthers(created)
  return created
}

/** Lets the items that others mirror or link to know of them, for all that stands below the given ones, too. */
export function tieToOthers(items: Item[]): void {
  tellOriginalsOnce(() => {
    for (const item of items) item.forEachItemInSubtree(each => each.afterCreate())
  })
}

export const tellAdded = (items: Item[]): void => guarded(() => reactor.fire("Items", "added", { items }))
