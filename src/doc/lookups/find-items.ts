import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import {
  isTruncatedVirtualProjectId,
  projectIdMatchesTruncatedProjectId,
  truncateProjectId,
} from "../model/project-ids"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { ProjectTree } from "../trees/project-tree"
import { readRowIds } from "./item-rows"
import {
  getMainProjectTree,
  getMainProjectTreeIfReady,
  getProjectTrees,
  PROJECT_TREES,
  ROOT_PROJECTID,
} from "./open-trees"

export function getProjectTreeByRootProjectId(id: string): ProjectTree | null {
  return getProjectTrees().find(tree => tree.rootProject.id === id) ?? null
}

export function getSharedProjectTreeByShareId(
  shareId: string,
  registry: ReadonlyMap<string, ProjectTree> = PROJECT_TREES,
): ProjectTree | null {
  return getProjectTrees(registry).find(tree => tree.isShared() && tree.getShareId() === shareId) ?? null
}

export function getSharedProjectTreesIds(): string[] {
  return getProjectTrees()
    .filter(tree => tree.isShared() && !tree.isMainProjectTree)
    .map(tree => tree.getShareId()!)
}

/** The key under which the main tree keeps a value in the browser's storage. */
export function mainLocalStorageKey(key: string): string {
  return getMainProjectTree().localStorageKey(key)
}

export function findItemByProjectIdGlobally(id: string): Item | null {
  if (id === ROOT_PROJECTID) return getMainProjectTreeIfReady()?.rootProject ?? null
  return treeHolding(id)?.getItemById(id) ?? null
}

export function findProjectReferenceByProjectIdGlobally(id: string): Reference | null {
  const tree = id === ROOT_PROJECTID ? getMainProjectTreeIfReady() : treeHolding(id)
  return tree?.getProjectReferenceById(id) ?? null
}

/**
 * The user's own item comes first, also while it is deleted: in a list that he follows, others give their items what ids
 * they like, and his mirrors would show those.
 *
 * A list inside another one has copies of its items in both. An edit must go to the copy that the user sees: a list whose
 * place was removed may be gone before it is sent. And he may write in the inner one, but only read the outer.
 *
 * Every read of a mirror comes here, so the user's own items make no list of trees.
 */
function treeHolding(id: string): ProjectTree | undefined {
  const main = getMainProjectTreeIfReady()
  if (main?.idToItemMap.contains(id)) return main
  if (main?.getDeletedItemById(id)) return undefined
  const trees = getProjectTrees().filter(tree => tree.idToItemMap.contains(id))
  const shown = trees.filter(tree => tree.isInGlobalTree())
  return shown.find(tree => !tree.isReadOnly()) ?? shown[0] ?? trees[0]
}

/** The user's own items come first here, too. */
export function findProjectIdByTruncatedProjectIdGlobally(truncatedId: string): string | null {
  for (const tree of [getMainProjectTreeIfReady(), ...getProjectTrees()]) {
    const item = tree?.getNormalOrDeletedProjectTreeObjectByTruncatedProjectId(truncatedId)
    if (item) return item.id
  }
  return null
}

/** The full id of an item inside a mirror. The mirror makes its items down to it when they weren't shown yet. */
export function resolveTruncatedVirtualProjectId(text: string): string | null {
  const truncatedId = isVirtualProjectId(text) ? truncateProjectId(text) : text
  if (!isTruncatedVirtualProjectId(truncatedId)) return null

  const [, mirrorRoot = "", , path = ""] = truncatedId.split("_")
  const rootId = findProjectIdByTruncatedProjectIdGlobally(mirrorRoot)
  const item = rootId && findItemByProjectIdGlobally(rootId)
  if (!item) return null
  // The first piece of the path stands for the mirror root itself.
  const below = path.slice(4)
  if (below) item.identity.initChildrenIfNeeded(true, below)
  else item.initChildrenIfNeeded()
  return findProjectIdByTruncatedProjectIdGlobally(truncatedId)
}

/** Reads what a reference's `getUniqueIdentifierWithTruncatedProjectIds` wrote. */
export function getProjectReferenceFromUniqueIdentifierWithTruncatedProjectIds(text: string): Reference | null {
  const parts = text.split(":")
  if (parts.length > 2) return null
  if (parts.length === 1) return getMainProjectTree().getProjectReferenceByTruncatedProjectId(text)
  const [rootId, id] = parts as [string, string]
  const tree = getProjectTrees().find(each => projectIdMatchesTruncatedProjectId(each.rootProject.id, rootId))
  return tree?.getProjectReferenceByTruncatedProjectId(id) ?? null
}

export function getProjectReferenceFromDomProject(row: Element | null | undefined): Reference {
  const { projectid, treeId } = readRowIds(row)
  if (projectid === null) return getMainProjectTree().getProjectReferenceById(ROOT_PROJECTID)
  // A list inside another one shows its items twice, and each row acts on its own copy.
  const item = PROJECT_TREES.get(treeId)?.getItemById(projectid) ?? findItemByProjectIdGlobally(projectid)
  return item?.projectReference ?? getMainProjectTree().getProjectReferenceById(projectid, treeId)
}

export function getProjectReferencesFromDomProjects(rows: Iterable<Element>): Reference[] {
  return Array.from(rows, getProjectReferenceFromDomProject)
}

export function getMatchingDomProjectsForProjectReferences(references: Iterable<Reference>): HTMLElement[] {
  return [...new Set([...references].flatMap(reference => reference.getMatchingDomProject()))]
}

export function anyProjectTreeHasUnsavedData(): boolean {
  return getProjectTrees().some(tree => tree.hasUnsavedData())
}
