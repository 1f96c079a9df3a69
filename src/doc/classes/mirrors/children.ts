import { ioc } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { getMainProjectTree } from "../../lookups/open-trees"
import { makeVirtualProjectId } from "../../model/virtual-ids"
import type { Item } from "../item"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"
import type { MirrorItem } from "../types/mirror-item"
import { isMirror } from "./is-mirror"

/** A path names the items on the way into a mirror by the first characters of their ids. */
export const PATH_PIECE_LENGTH = 4

/** The items that the mirror shows as its children. Those that it had stay the same objects. */
export function obtainMirrorChildren(mirror: MirrorItem): Item[] {
  const [root, path] = mirror.rootAndPathData()
  if (!root) return []
  const known = new Map(mirror.ch.map(child => [child.id, child]))
  return mirror
    .toDestination()
    .children.map(shown => childFor(mirror, shown, makeVirtualProjectId(shown.id, root.id, path), known))
}

export function createNewMirrorChildFrom(mirror: MirrorItem, shown: Item): Item {
  const [root, path] = mirror.rootAndPathData()
  if (!root) return DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT
  const id = makeVirtualProjectId(shown.id, root.id, path)
  return childFor(mirror, shown, id, new Map(mirror.ch.map(child => [child.id, child])))
}

function childFor(mirror: MirrorItem, shown: Item, id: string, known: ReadonlyMap<string, Item>): Item {
  // Items inside mirrors are registered in the main tree, whatever tree the mirror is in.
  const tree = getMainProjectTree()
  const child = known.get(id)
  if (child && child.pa?.id === mirror.id) {
    // The tree forgets these items when the service sends it anew.
    if (!tree.getItemById(id)) tree.setItemById(id, child)
    // While a merge had the mirror out of its tree, `asHeld` wasn't the wrapper, so the child may have another parent.
    child.pa = mirror.asHeld
    return child
  }
  const mirroring = isMirror(shown)
    ? { isMirrorRoot: true, isMirrorSubRoot: true, originalId: shown.id }
    : { originalId: shown.id }
  const made = ioc("item:assign-type")({
    id,
    nm: "",
    ch: [],
    pa: mirror.asHeld,
    searchCreation: mirror.inDom && search.isSearchActive(),
    metadata: { mirror: mirroring },
  })
  tree.setItemById(id, made)
  return made
}

/** Makes the items below the mirror: all, or only those on the branch that a path names. */
export function obtainMirrorItemsRecursively(mirror: MirrorItem, path?: string): void {
  const waiting = [{ item: mirror, path }]
  for (let step = waiting.pop(); step; step = waiting.pop()) {
    step.item.syncChildrenIfStalled()
    if (step.path === "" || (step.path === undefined && step.item.isCircular)) continue
    const piece = step.path?.slice(0, PATH_PIECE_LENGTH) ?? ""
    for (const child of step.item.ch) {
      if (!shownId(child).startsWith(piece)) continue
      waiting.push({ item: child.identity as MirrorItem, path: step.path?.slice(PATH_PIECE_LENGTH) })
    }
  }
}

/** The item inside a mirror that shows one of the originals there, given the one that shows its parent. */
export function shownInside(parent: Item, original: Item): Item | undefined {
  const children = parent.initChildrenIfNeeded()
  const shows = (child: Item | undefined) => child && shownId(child) === original.id
  const expected = children[original.priority]
  return shows(expected) ? expected : children.find(shows)
}

const shownId = (child: Item): string => child.identity.mirroringMetadata!.originalId!
