import { hooks } from "../../metal/registries"
import type { InitialTags } from "../../org/ports/tagging"
import type { Item } from "../classes/item"
import type { PostInitVisit } from "./start-keys"

/** Shows every item below the root to the features, before its children and again after them. */
export function walkForPostInit(root: Item, initialTags: InitialTags): void {
  const path: { visit: PostInitVisit; children: Item[]; next: number }[] = []
  const enter = (item: Item, level: number) => {
    const visit = { item, initialTags, level }
    hooks("item:post-init", visit, undefined)
    const { children } = item
    // Most items have none, and the start waits for this walk.
    if (children.length) path.push({ visit, children, next: 0 })
    else hooks("item:post-init:backtrack", visit, undefined)
  }
  enter(root, 1)
  for (let step = path.at(-1); step; step = path.at(-1)) {
    const child = step.children[step.next++]
    if (child) {
      enter(child, step.visit.level + 1)
    } else {
      hooks("item:post-init:backtrack", step.visit, undefined)
      path.pop()
    }
  }
}
