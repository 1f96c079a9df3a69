/*
 * Builds project trees from a short text such as "a(b c) d" and writes them back in the same form.
 * The text becomes records in outline, build makes the tree from them, and show prints its ids.
 * The statements at the top register what item creation looks up, so they have to run before the
 * first tree is built.
 */
import { ioc } from "../../metal/registries"
import { setPageGlobal } from "../../org/platform/page-globals"
import type { Item } from "../classes/item"
import { itemFactory, registerDependencies } from "../classes/item-factory"
import { ProjectItem } from "../classes/project-item"
import { ProjectReference } from "../classes/project-reference"
import { VirtualProjectReference } from "../classes/virtual-project-reference"
import { ProjectTree } from "../trees/project-tree"
import * as lookups from "../trees/lookups"

setPageGlobal("FULL_OFFLINE_ENABLED", false)
registerDependencies(lookups, ProjectReference, VirtualProjectReference, ProjectItem as any)
;(ioc as any).resolver("item:assign-type", () => (value: any, register = false) => {
  const item = itemFactory.create(ProjectItem as any, value.identity ?? value)
  if (register) item.projectTree!.setItemById(item.id, item)
  return item
})

export function outline(text: string, extra: any = {}): ProjectTree {
  const top: any[] = []
  let list = top
  const stack: any[][] = []
  for (const [token] of text.matchAll(/[()]|[^\s()]+/g)) {
    if (token === "(") {
      stack.push(list)
      // A parenthesis opens the children of the item just before it, so a text can't begin with
      // one.
      const last = list.at(-1)
      last.ch = []
      list = last.ch
    } else if (token === ")") list = stack.pop()!
    else list.push({ id: token, nm: token, lm: 5 })
  }
  return build(top, extra)
}

/**
 * Values in extra win over the defaults, because they are spread last.
 */
export function build(rootProjectChildren: any[], extra: any = {}): ProjectTree {
  return new ProjectTree(
    1,
    {
      rootProject: null,
      rootProjectChildren,
      initialMostRecentOperationTransactionId: "None",
      initialPollingIntervalInMs: 1000,
      serverExpandedProjectsList: [],
      isReadOnly: false,
      ownerId: 1,
      dateJoinedTimestampInSeconds: 1_700_000_000,
      shareType: null,
      ...extra,
    },
    "main",
  )
}

export function show(tree: ProjectTree): string {
  // Childless items get no parentheses, so "a()" comes back as "a".
  const list = (items: Item[]): string => items.map(item => item.id + (item.ch.length ? `(${list(item.ch)})` : "")).join(" ")
  return list(tree.rootProject.ch)
}
