import { reportLog } from "../../../org/errors/report"
import type { Item } from "../../classes/item"
import type { ProjectTree } from "../../trees/project-tree"

/** The live item that an operation names. Placeholders show another user's outline, so few operations may touch them. */
export function getItemByIdOrThrow(tree: ProjectTree, id: string, allowPlaceholder = false): Item {
  const item = tree.getItemById(id)
  if (!item) {
    reportLog(`No project tree object with projectid ${id}`)
    throw new Error("No project tree object matching projectid")
  }
  if (!allowPlaceholder && item.as) {
    throw new Error(`Tried to perform disallowed operation on placeholder with projectid ${id}`)
  }
  return item
}
