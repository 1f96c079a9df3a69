import { reactor } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import {
  type Annotation,
  type AnnotationAction,
  asksForMyMentions,
  type BaseChange,
  bitOf,
  CHANGE_GROUPS,
  type ChangeGroup,
  type ChangeKind,
  canHaveUpdates,
  type FeatureTs,
  featureTime,
  getReadThreshold,
  getSubtreeReadState,
  getSubtreeThreshold,
  hasOperator,
  maskOf,
  readStates,
  storedParent,
  type UnreadCounter,
} from "../../collaboration"
import { isFeatureOn } from "../../features/feature"
import { getMainProjectTreeIfReady, PROJECT_TREES } from "../../lookups/open-trees"
import type { UserId } from "../../model/item-record"
import type { ProjectTree } from "../../trees/project-tree"

export interface Cause {
  /** A read mark changed, not the item. */
  isReadMark?: boolean
  executedBy?: UserId | null
}

declare module "../../../metal/keys" {
  interface ReactorEvents {
    /** These items have other unread changes than before. Not fired when everything is counted anew. */
    "Updates/changed": Cause & { items: Item[] }
  }
}

/**
 * An item that is unread or has something unread below it. All other items have no node, and cost nothing. The nodes
 * form a tree of their own: a subtree is taken off the counts just as it was added, whatever has become of its items.
 */
interface Node {
  readonly id: string
  readonly tree: ProjectTree
  readonly parent: Node | undefined
  children?: Set<Node>
  annotations: readonly Annotation[]
  /** The bits of the item's own unread kinds. */
  mask: number
  /** By `tallies`: unread items in the subtree, the item included. */
  readonly sizes: number[]
}

const UPDATES = maskOf(CHANGE_GROUPS.updates)
const MENTIONS = maskOf(CHANGE_GROUPS.mentions)
const MENTIONS_OF_ME = maskOf(CHANGE_GROUPS.mentionsOfMe)

const Tally = { All: 0, MentionsOfMe: 1, UpdatesWithoutMentions: 2, Mentions: 3 } as const
type Tally = (typeof Tally)[keyof typeof Tally]

const tallies: ((mask: number) => boolean)[] = [
  mask => mask !== 0,
  mask => (mask & MENTIONS_OF_ME) !== 0,
  mask => (mask & UPDATES) !== 0 && (mask & MENTIONS_OF_ME) === 0,
  mask => (mask & MENTIONS) !== 0,
]

const nodes = new Map<ProjectTree, Map<string, Node>>()
const none: readonly Annotation[] = []

/** While this holds, operations are ignored: the next reader counts everything. */
let isStale = true
let countedTrees = 0
/** False until an item turns up that another person may have touched. A private outline is never walked. */
let hasMetOthers = false

export const updatesCountToShow = (item: Item): number => nodeOf(item)?.sizes[Tally.UpdatesWithoutMentions] ?? 0

export const mentionsCountToShow = (item: Item): number => nodeOf(item)?.sizes[Tally.MentionsOfMe] ?? 0

export const hasUnreadInSubtree = (item: Item): boolean => nodeOf(item) !== undefined

export const unreadAnnotationsOf = (item: Item): readonly Annotation[] => nodeOf(item)?.annotations ?? none

/** Counts every kind, also where the switch "mentions_updates_only" leaves only one. */
export const counterOfAll = (item: Item): UnreadCounter => new SubtreeCounter(nodeOf(item), Tally.All)

export function counterByChanges(item: Item, group: ChangeGroup): UnreadCounter {
  if (group === CHANGE_GROUPS.mentionsOfMe) return new SubtreeCounter(nodeOf(item), Tally.MentionsOfMe)
  if (group === CHANGE_GROUPS.mentions) return new SubtreeCounter(nodeOf(item), Tally.Mentions)
  return group === CHANGE_GROUPS.all && !isFeatureOn("mentions_updates_only") ? counterOfAll(item) : emptyCounter
}

/** Whole seconds, whatever the stamps hold: the service takes no other read mark. */
export const latestOf = (changes: readonly BaseChange[]): FeatureTs =>
  changes.reduce((latest, change) => Math.max(latest, Math.ceil(change.ts())), 0)

/** The counter that the running search is about. */
export function activeCounter(item: Item): UnreadCounter {
  if (hasOperator("@:")) {
    return counterByChanges(item, asksForMyMentions() ? CHANGE_GROUPS.mentionsOfMe : CHANGE_GROUPS.mentions)
  }
  return hasOperator("is:unread") ? counterByChanges(item, CHANGE_GROUPS.all) : emptyCounter
}

class SubtreeCounter implements UnreadCounter {
  constructor(
    private readonly node: Node | undefined,
    private readonly tally: Tally,
    readonly isValid = true,
  ) {}

  unreadSize(): number {
    return this.node?.sizes[this.tally] ?? 0
  }

  allUnread(): string[] {
    const counts = tallies[this.tally]!
    return this.node ? nodesFrom(this.node).flatMap(({ id, mask }) => (counts(mask) ? id : [])) : []
  }

  isItemUnread(): boolean {
    return tallies[this.tally]!(this.node?.mask ?? 0)
  }

  availableAnnotations(): readonly Annotation[] {
    return this.node?.annotations.filter(annotation => tallies[this.tally]!(bitOfAnnotation(annotation))) ?? none
  }
}

const emptyCounter = new SubtreeCounter(undefined, Tally.All, false)

// Keeping the counts

/** For changes that may touch any item: a new or replaced tree, a switch, the start of tracking. */
export function invalidateCounts(): void {
  isStale = true
}

/** To be told of every item as it is made, when a look at it costs a fraction of what a later walk would. */
export function noteItem(item: Item): void {
  hasMetOthers ||= mayHaveChanges(item)
}

/** After a change of the item itself, or of its own read mark. */
export function refreshUnreadState(item: Item, cause: Cause): void {
  noteItem(item)
  if (!hasMetOthers || item.as || !isCounted(item)) return
  const annotations = mayHaveChanges(item) ? collectUnreadAnnotations(item, getSubtreeThreshold(item)) : none
  if (setAnnotations(item, annotations)) announce([item], cause)
}

/** After the subtree has come, or a read mark above it has changed. */
export function countSubtree(item: Item, cause: Cause = {}): void {
  if (hasMetOthers && isCounted(item)) announce(count(item), cause)
}

export function subtreeMoved(item: Item, staysInTree: boolean): void {
  subtreeDeleted(item)
  if (staysInTree) countSubtree(item)
}

export function subtreeDeleted(item: Item): void {
  const node = isLeftOut(item) ? undefined : findNode(item.toDestination())
  if (!node) return
  const lost = node.sizes.map(size => -size)
  for (const { tree, id } of nodesFrom(node)) nodes.get(tree)!.delete(id)
  node.parent?.children?.delete(node)
  addToSizes(node.parent, lost)
}

function nodeOf(item: Item): Node | undefined {
  // No event tells of a list that was closed.
  if (isStale || countedTrees !== PROJECT_TREES.size) countEverything()
  return nodes.size ? findNode(item.toDestination()) : undefined
}

function countEverything() {
  const main = getMainProjectTreeIfReady()
  if (!main) return
  nodes.clear()
  isStale = false
  countedTrees = PROJECT_TREES.size
  // The page of a link has no read marks.
  if (hasMetOthers && !main.isShared()) count(main.rootProject)
}

function isCounted(item: Item): boolean {
  if (countedTrees !== PROJECT_TREES.size) isStale = true
  const tree = item.projectTree
  if (isStale || !tree || getMainProjectTreeIfReady()?.isShared()) return false
  for (let each: Item | undefined = item; each; each = each.pa) if (isLeftOut(each)) return false
  return tree.isInGlobalTree()
}

/** The updates of a mirror are those of its original, and lists of backlinks are nobody's work. */
const isLeftOut = ({ identity }: Item) => identity.mirroringMetadata !== undefined || identity.isBacklinkRoot

/** Answers the items whose state has changed. A loop, since outlines can be thousands of levels deep. */
function count(top: Item): Item[] {
  const changed: Item[] = []
  // Each item would add itself to all above it, and others may put ten thousands into each other.
  const isFirst = !findNode(top.toDestination())
  const levels = [{ items: [top], next: 0, threshold: getSubtreeThreshold(storedParent(top)) }]
  for (let level = levels.at(-1); level; level = levels.at(-1)) {
    const next = level.items[level.next++]
    if (!next) {
      levels.pop()
      continue
    }
    const item = next.identity.as ? next.added_subtree?.getRootProject() : next
    if (!item) continue
    const { ch } = item.identity
    const isCandidate = mayHaveChanges(item)
    if ((!isCandidate && !ch.length) || isLeftOut(item)) continue
    const threshold = readStates.size ? Math.max(level.threshold, getSubtreeReadState(item)) : 0
    if (isCandidate && setAnnotations(item, collectUnreadAnnotations(item, threshold), !isFirst)) changed.push(item)
    if (ch.length) levels.push({ items: ch, next: 0, threshold })
  }
  const counted = isFirst && findNode(top.toDestination())
  if (counted) {
    for (const { parent, sizes } of nodesFrom(counted).slice(1).reverse()) addToSizes(parent, sizes, false)
    addToSizes(counted.parent, counted.sizes)
  }
  return changed
}

function mayHaveChanges({ identity }: Item): boolean {
  const tree = identity.projectTree
  return !!tree && ((identity.cb ?? tree.ownerId) !== tree.userId || identity.ownMetadata.changes !== undefined)
}

const actions: Record<string, AnnotationAction> = {
  CreateChange: "added",
  EditChange: "edited",
  MoveChange: "moved",
  CompleteChange: "completed",
  MentionChange: "mentioned",
  MentionOfMeChange: "mentioned",
}

function collectUnreadAnnotations(item: Item, subtreeThreshold: number): readonly Annotation[] {
  const threshold = getReadThreshold(item, subtreeThreshold)
  // Most items of a shared list are old and have no stamps.
  if (!item.metadata.changes && featureTime.convertClientToFeature(item, item.ct ?? 0) <= threshold) return none
  const kinds = isFeatureOn("mentions_updates_only") ? CHANGE_GROUPS.mentionsOfMe : CHANGE_GROUPS.all
  const annotations: Annotation[] = []
  for (const kind of kinds) {
    for (const change of kind.changesFromItem(item)) {
      if (change.ts() <= threshold || !change.madeBySomeoneElse()) continue
      const action = actions[kind.textName()]!
      const [first] = annotations
      // Writing the text of a new item is part of adding it.
      if (action === "edited" && first?.action === "added" && first.change.by() === change.by()) continue
      annotations.push({ change, action })
    }
  }
  return annotations.length && canHaveUpdates(item) ? annotations : none
}

/** False when the item was read and stays so. */
function setAnnotations(item: Item, annotations: readonly Annotation[], countsAbove = true): boolean {
  const node = annotations.length ? makeNode(item) : findNode(item)
  if (!node || (!annotations.length && !node.mask)) return false
  const before = node.mask
  const mask = annotations.reduce((bits, annotation) => bits | bitOfAnnotation(annotation), 0)
  node.annotations = annotations
  node.mask = mask
  if (mask !== before)
    addToSizes(
      node,
      tallies.map(counts => Number(counts(mask)) - Number(counts(before))),
      countsAbove,
    )
  return true
}

function announce(items: Item[], cause: Cause) {
  if (items.length) reactor.fire("Updates", "changed", { ...cause, items })
}

const bitOfAnnotation = ({ change }: Annotation) => bitOf(change.constructor as ChangeKind)

function findNode({ projectTree, id }: Item): Node | undefined {
  return projectTree && nodes.get(projectTree)?.get(id)
}

function makeNode(item: Item): Node {
  const missing: Item[] = []
  let node: Node | undefined
  for (let each: Item | undefined = item; each; each = storedParent(each)) {
    node = findNode(each)
    if (node) break
    missing.push(each)
  }
  for (const { id, projectTreeOrThrow: tree } of missing.reverse()) {
    const parent = node
    node = { id, tree, parent, annotations: none, mask: 0, sizes: tallies.map(() => 0) }
    if (parent) (parent.children ??= new Set()).add(node)
    if (!nodes.has(tree)) nodes.set(tree, new Map())
    nodes.get(tree)!.set(id, node)
  }
  return node!
}

/** Nodes that are left with nothing unread go. */
function addToSizes(from: Node | undefined, differences: number[], countsAbove = true) {
  for (let node = from; node; node = countsAbove ? node.parent : undefined) {
    for (let tally = 0; tally < differences.length; tally++) node.sizes[tally]! += differences[tally]!
    if (node.sizes[Tally.All]) continue
    nodes.get(node.tree)!.delete(node.id)
    node.parent?.children?.delete(node)
  }
}

function nodesFrom(top: Node): Node[] {
  const found = [top]
  for (const { children } of found) if (children) for (const child of children) found.push(child)
  return found
}
