import type { ProjectTree } from "../trees/project-tree"
import type { Item } from "./item"
import { ItemWrapper } from "./item-wrapper"
import { isMirror } from "./mirrors/is-mirror"
import type { ItemClass, ReferenceGetter, TreeGetter } from "./project-tree-object"
import type { Reference } from "./reference"

interface ReferenceClass {
  createByItem(item: Item): Reference
}

let trees: { getMainProjectTreeIfReady(): ProjectTree | undefined } | undefined
let ProjectReference: ReferenceClass | undefined
let VirtualProjectReference: ReferenceClass | undefined
let DefaultItem: ItemClass | undefined

/** Hands over the classes that items are built with. Importing them here would be an import cycle. */
export function registerDependencies(
  projectTrees: { getMainProjectTreeIfReady(): ProjectTree | undefined },
  referenceClass: ReferenceClass,
  virtualReferenceClass: ReferenceClass,
  defaultItemClass?: ItemClass,
): void {
  trees = projectTrees
  ProjectReference = referenceClass
  VirtualProjectReference = virtualReferenceClass
  DefaultItem = defaultItemClass ?? DefaultItem
}

const findTree = (item: Item): ProjectTree | undefined => item.pt ?? trees!.getMainProjectTreeIfReady()

const makeReference = (item: Item): Reference =>
  (isMirror(item) ? VirtualProjectReference! : ProjectReference!).createByItem(item)

export const itemFactory = {
  /** The class of items that show no other one. */
  get defaultClass(): ItemClass {
    if (!DefaultItem) throw missingDependencies()
    return DefaultItem
  },

  /** Makes an item from a record, or a new one from an item. `parent` comes apart, which keeps the records smaller. */
  create(
    itemClass: ItemClass,
    data: object = { id: "undefined" },
    getProjectTree: TreeGetter = findTree,
    getProjectReference: ReferenceGetter = makeReference,
    parent?: Item,
  ): Item {
    if (!trees || !ProjectReference || !VirtualProjectReference) throw missingDependencies()
    return new ItemWrapper(new itemClass(data, getProjectReference, getProjectTree, parent))
  },
}

const missingDependencies = () =>
  new Error(
    "ProjectTree, ProjectReference, and VirtualProjectReference must be registered, " +
      "please call related registerDependencies method in the module",
  )
