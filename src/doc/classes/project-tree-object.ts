/*
 * Gives an object with an id access to its tree and its reference through two functions handed to
 * the constructor. The plain getters may find nothing; their `OrThrow` counterparts turn that into
 * an error. Looking for rows uses the throwing one, so it needs an object that has a reference.
 */
import type { ProjectTree } from "../trees/project-tree"
import type { Item } from "./item"
import type { Reference } from "./reference"

export type ReferenceGetter = (item: any) => Reference | undefined
export type TreeGetter = (item: any) => ProjectTree | undefined

/** What is found in a tree under an id. Tree and reference are asked for anew on every read. */
export abstract class ProjectTreeObject {
  id = ""

  constructor(
    protected readonly getProjectReference?: ReferenceGetter,
    protected readonly getProjectTree?: TreeGetter,
  ) {}

  get projectReference(): Reference {
    // The cast covers up undefined, which comes back when no function was passed or it finds
    // nothing.
    return this.getProjectReference?.(this) as Reference
  }

  get projectTree(): ProjectTree | undefined {
    return this.getProjectTree?.(this)
  }

  get projectTreeOrThrow(): ProjectTree {
    const tree = this.projectTree
    if (!tree) throw new Error("no project tree was found")
    return tree
  }

  get projectReferenceOrThrow(): Reference {
    const reference = this.projectReference
    if (!reference) throw new Error("no project reference was found")
    return reference
  }

  getMatchingDomProject(): HTMLElement[] {
    return this.projectReferenceOrThrow.getMatchingDomProject()
  }
}

export type ItemClass = new (record: any, getReference?: ReferenceGetter, getTree?: TreeGetter, parent?: Item) => Item
