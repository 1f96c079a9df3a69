/** One item as the workers see it. A list is copied to another thread much faster than a record. */
export type SearchIndexItem = [
  id: string,
  name?: string,
  note?: string,
  completed?: number,
  lastModified?: number,
  treeKey?: TreeKey,
  level?: number,
  childCount?: number,
  layoutMode?: string,
]

/** -1 for the main tree, else the shared tree's id. */
export type TreeKey = number | string

export interface SearchIndexConfig {
  dataWordRegExp: RegExp
  /** In seconds since 1970. The times of a tree's items count from there. */
  dateJoinedByTreeId: Record<TreeKey, number>
  starredIds: string[]
}

export interface IndexedItems {
  items: SearchIndexItem[]
  config: SearchIndexConfig
}

export type SearchRequest =
  | { cmd: "initialize" | "addItems"; args: IndexedItems }
  | { cmd: "retrieve.async.next"; args: { words?: readonly string[]; iteratorId: number } }
  | { cmd: "retrieve.async.cancel"; args: { iteratorId: number } }

export type SearchReply =
  | { cmd: "initialize" | "addItems" }
  | { cmd: "retrieve.async.next"; args: { result: string; iteratorId: number } }
  | { cmd: "retrieve.async.end"; args: { iteratorId: number } }
  /** To a request without words. */
  | { cmd: "retrieve.async"; args: { result: [] } }

export interface TaggingRequest {
  cmd: "initialize"
  args: { items: SearchIndexItem[]; config: { taggingRegExp: RegExp } }
}

export interface TaggingReply {
  cmd: "initialize"
  /** Item id → tag as written → how often it stands in name and note. Items without tags are left out. */
  args: { data: Map<string, Record<string, number>> }
}
