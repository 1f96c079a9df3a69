import type { Provider } from "../../metal/app"
import type { Item } from "../classes/item"
import { getMainProjectTree, getProjectTrees } from "../lookups/open-trees"
import type { ProjectTree } from "../trees/project-tree"

declare module "../../metal/keys" {
  interface Services {
    "items:collaborative": CollaborativeItems
  }
}

/** The items on which the user works with other people, in all trees that are in use. */
export class CollaborativeItems {
  forEachValidProjectTree(action: (tree: ProjectTree) => void): void {
    for (const tree of validTrees()) action(tree)
  }

  shared(): Item[] {
    return validTrees().flatMap(tree => tree.getSharedProjects().filter(item => !item.isAddedSubtreePlaceholder()))
  }

  /** Where other people's lists are shown. */
  addedSubtreePlaceholders(): Item[] {
    return validTrees()
      .flatMap(tree => tree.getSharedSubtreePlaceholders())
      .filter(({ added_subtree: list }) => list && getMainProjectTree().getSharedSubtreePlaceholder(list.getShareId()!))
  }

  all(): Item[] {
    return [...new Set([...this.shared(), ...this.addedSubtreePlaceholders()])]
  }
}

const collaborativeItemsProvider: Provider = {
  name: "doc/collaboration/items",
  register: app => app.resolver("items:collaborative", () => new CollaborativeItems()),
}

export default collaborativeItemsProvider

/** A list stays open for a while after its place was deleted, since that can be undone. */
const validTrees = () => getProjectTrees().filter(tree => !tree.isDefunct && tree.isInGlobalTree())
