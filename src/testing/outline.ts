import type { Item } from "../doc/classes/item"
import itemTypesProvider from "../doc/classes/types/provider"
import sentinelsProvider from "../doc/classes/types/sentinels-provider"
import { PROJECT_TREES } from "../doc/lookups/open-trees"
import type { ItemRecord, ProjectTreeInfo } from "../doc/model/item-record"
import { addAuxiliaryProjectTree } from "../doc/trees/build-trees"
import { ProjectTree } from "../doc/trees/project-tree"
import undoProvider from "../doc/undo/provider"
import type { App } from "../metal/app"
import { ioc } from "../metal/registries"
import { setPageGlobal } from "../org/platform/page-globals"

const ownerId = 1

setPageGlobal("FULL_OFFLINE_ENABLED", false)
for (const provider of [itemTypesProvider, sentinelsProvider, undoProvider]) provider.register!(ioc as unknown as App)

/**
 * Builds the user's own document from names, which are the items' ids too: "a(b c) d" is a with the children b and c,
 * then d. "m>a" is m, a mirror of a; items with mirrors need ids of four characters or more.
 */
export function outline(text: string, info: Partial<ProjectTreeInfo> = {}): ProjectTree {
  return treeOf(readRecords(text), info)
}

export function treeOf(rootProjectChildren: ItemRecord[], info: Partial<ProjectTreeInfo> = {}): ProjectTree {
  PROJECT_TREES.clear()
  return new ProjectTree(ownerId, treeInfo({ rootProjectChildren, ...info }), "main")
}

/** Builds a list that another user shares; the one item at the top of the text is its root. */
export function sharedOutline(text: string, shareId: string, info: Partial<ProjectTreeInfo> = {}): ProjectTree {
  const [{ ch: rootProjectChildren = [], ...rootProject }] = readRecords(text) as [ItemRecord]
  const shared = { rootProject, rootProjectChildren, shareId, ownerId: 2, shareType: "email" as const }
  return addAuxiliaryProjectTree(ownerId, treeInfo({ ...shared, ...info }))
}

/** Writes a tree, or what is below an item, the way `outline` reads it. Items inside a mirror are left out. */
export function show(top: ProjectTree | Item): string {
  const write = (items: Item[]): string =>
    items
      .map(item => {
        const { originalId } = item.identity.mirroringMetadata ?? {}
        if (originalId) return `${item.id}>${originalId}`
        return item.id + (item.ch.length ? `(${write(item.ch)})` : "")
      })
      .join(" ")
  return write(("rootProject" in top ? top.rootProject : top).ch)
}

function treeInfo(info: Partial<ProjectTreeInfo>): ProjectTreeInfo {
  return {
    rootProject: null,
    rootProjectChildren: [],
    initialMostRecentOperationTransactionId: "None",
    initialPollingIntervalInMs: 1000,
    serverExpandedProjectsList: [],
    isReadOnly: false,
    ownerId,
    dateJoinedTimestampInSeconds: 1_700_000_000,
    shareType: null,
    ...info,
  }
}

export function readRecords(text: string): ItemRecord[] {
  const top: ItemRecord[] = []
  const lists = [top]
  const records = new Map<string, ItemRecord>()
  for (const [token] of text.matchAll(/[()]|[^\s()]+/g)) {
    const list = lists.at(-1)!
    if (token === "(") {
      const parent = list.at(-1)!
      parent.ch = []
      lists.push(parent.ch)
    } else if (token === ")") lists.pop()
    else {
      const [id, originalId] = token.split(">") as [string, string?]
      const record: ItemRecord = { id, nm: originalId ? "" : id, lm: 5 }
      if (originalId) record.metadata = { mirror: { originalId, isMirrorRoot: true } }
      records.set(id, record)
      list.push(record)
    }
  }
  for (const { id, metadata } of records.values()) {
    const original = records.get((metadata?.mirror as { originalId?: string })?.originalId ?? "")
    if (!original) continue
    original.metadata ??= { mirror: {} }
    const mirror = original.metadata.mirror as { mirrorRootIds?: Record<string, boolean> }
    mirror.mirrorRootIds = { ...mirror.mirrorRootIds, [id]: true }
  }
  return top
}
