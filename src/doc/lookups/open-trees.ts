import { reportLog, reportWarn } from "../../org/errors/report"
import type { ProjectTree } from "../trees/project-tree"

/**
 * The open trees. Everything that needs a tree finds it here: this file knows the class by its type alone, so items,
 * references and the runner may import it.
 */
export const PROJECT_TREES = new Map<string, ProjectTree>()

/** Trees whose share is gone. They are kept so that the same share isn't added again. */
export const DEFUNCT_PROJECT_TREES = new Map<string, ProjectTree>()

export const MAIN_PROJECT_TREE_ID = "main"

/** Names a tree's root in operations, references and addresses. */
export const ROOT_PROJECTID = "None"

/** The auxiliary trees in the order in which they were numbered, then the main tree. */
export function getProjectTrees(registry: ReadonlyMap<string, ProjectTree> = PROJECT_TREES): ProjectTree[] {
  const place = (tree: ProjectTree) => (tree.treeId === MAIN_PROJECT_TREE_ID ? Number.POSITIVE_INFINITY : +tree.treeId)
  return [...registry.values()].sort((a, b) => (place(a) < place(b) ? -1 : 1))
}

export function forEachProjectTree(action: (tree: ProjectTree) => void): void {
  for (const tree of getProjectTrees()) action(tree)
}

export function getMainProjectTree(): ProjectTree {
  const tree = PROJECT_TREES.get(MAIN_PROJECT_TREE_ID)
  if (!tree) throw new Error("Main project tree not found")
  return tree
}

/** For code that may run before the start has made the tree. */
export function getMainProjectTreeIfReady(): ProjectTree | undefined {
  return PROJECT_TREES.get(MAIN_PROJECT_TREE_ID)
}

export function getProjectTreeById(treeId: string): ProjectTree | null {
  const tree = PROJECT_TREES.get(treeId)
  if (tree) return tree
  reportLog(`Project tree with ID ${treeId} not found`)
  reportWarn("Project tree not found")
  return null
}

/** Names a tree by its id alone, so that an undo step doesn't keep a tree alive. */
export class ProjectTreeReference {
  constructor(readonly treeId: string) {}

  getProjectTree(): ProjectTree | null {
    return getProjectTreeById(this.treeId)
  }
}
