import { schedulerPort } from "../../org/ports/scheduler"
import { search } from "../../org/ports/search"
import { localStore } from "../../org/storage/local-store"
import type { Item } from "../classes/item"
import { expansionKey, formatExpansions, parseExpansions } from "./expansion-keys"
import type { ProjectTree } from "./project-tree"

const MANY_CHANGES = 1000

/**
 * Which items of a tree show their children. The service's list comes first; what the user changed on this machine
 * overrides it, and every change travels to the service with the next exchange.
 */
export class TreeExpansion {
  /** Expansion key → in force now. */
  readonly expandedProjects = new Map<string, boolean>()
  /** The part that was changed on this machine, as the browser's storage keeps it. */
  private localStorageExpandedProjects = new Map<string, boolean>()
  private storedText = ""
  private storedEntries = 0
  private readonly setExpandedQueue = new SetExpandedQueue(requests => {
    const changes = new Map<string, boolean>()
    for (const { id, expanded, context } of requests) this.collect(changes, id, expanded, context)
    this.apply(changes)
  })

  constructor(private readonly tree: ProjectTree) {}

  isExpanded(id: string, context?: string[]): boolean {
    return this.expandedProjects.get(expansionKey(id, context)) ?? false
  }

  set(ids: readonly string[], expanded: boolean, context?: string[]): void {
    const changes = new Map<string, boolean>()
    for (const id of ids) this.collect(changes, id, expanded, context)
    this.apply(changes)
  }

  setInQueue(id: string, expanded: boolean, context?: string[]): void {
    this.setExpandedQueue.add({ id, expanded, context })
  }

  /** Overlays the service's list by the stored one. */
  initialize(): void {
    this.readStored()
    for (const [key, expanded] of this.localStorageExpandedProjects) this.expandedProjects.set(key, expanded)
  }

  readStored(): void {
    if (!localStore.localStorageSupported()) return
    this.storedText = localStore.read(this.storageKey) ?? ""
    this.localStorageExpandedProjects = parseExpansions(this.storedText)
    this.storedEntries = this.localStorageExpandedProjects.size
  }

  /** Of a key's entries the last one counts: changes are added at the end, since the list may name the whole outline. */
  private writeStored(changes: ReadonlyMap<string, boolean>): void {
    if (!localStore.localStorageSupported()) return
    this.storedEntries += changes.size
    if (this.storedText && this.storedEntries <= 2 * this.localStorageExpandedProjects.size) {
      this.storedText += `,${formatExpansions(changes)}`
    } else {
      this.storedText = formatExpansions(this.localStorageExpandedProjects)
      this.storedEntries = this.localStorageExpandedProjects.size
    }
    localStore.write(this.storageKey, this.storedText)
  }

  /** Tells the service how a subtree looks here, before others see it. */
  addSubtreeToDelta(item: Item): void {
    const delta: Record<string, boolean> = {}
    for (const { id, as, ch } of this.tree.subtreeOf(item))
      if (!as && ch.length) delta[expansionKey(id)] = this.isExpanded(id)
    this.tree.pendingExpandedProjectsDelta.setMulti(delta)
  }

  private get storageKey() {
    return this.tree.localStorageKey("expanded")
  }

  /** A search opens what it finds by itself: only items made in it keep what the user does meanwhile. */
  private collect(changes: Map<string, boolean>, id: string, expanded: boolean, context?: string[]) {
    if (!context && search.isSearchActive() && !this.tree.getItemById(id)?.isCreatedForSearch) return
    changes.set(expansionKey(id, context), expanded)
  }

  private apply(changes: ReadonlyMap<string, boolean>) {
    if (!changes.size) return
    for (const [key, expanded] of changes) {
      this.expandedProjects.set(key, expanded)
      this.localStorageExpandedProjects.set(key, expanded)
    }
    this.tree.pendingExpandedProjectsDelta.setMulti(Object.fromEntries(changes))
    this.writeStored(changes)
    // What isn't sent is written again with every further change.
    if (changes.size > MANY_CHANGES) schedulerPort.schedule(1)
  }
}

interface Request {
  id: string
  expanded: boolean
  context?: string[]
}

/** Gathers what is expanded and collapsed within one tick, so that "expand all" is one change. */
class SetExpandedQueue {
  private requests: Request[] = []

  constructor(private readonly flush: (requests: Request[]) => void) {}

  add(request: Request): void {
    if (!this.requests.length) setTimeout(() => this.run(), 0)
    this.requests.push(request)
  }

  private run() {
    // Collapsing comes last, and wins over expanding.
    const requests = this.requests.toSorted((a, b) => Number(b.expanded) - Number(a.expanded))
    this.requests = []
    this.flush(requests)
  }
}
