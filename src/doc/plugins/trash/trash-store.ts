import dayjs from "dayjs"
import { action, makeObservable, observable, observableRef, runInAction } from "mobx"
import { reactor } from "../../../metal/registries"
import { type AjaxOptions, ajax } from "../../../org/envoy/ajax"
import { reportLog } from "../../../org/errors/report"
import { escapeMarkupText } from "../../text/markup/escape-text"

/** A deleted item as the service describes it. All names are markup. */
export interface DeletedItemRecord {
  projectid: string
  name: string
  ancestors: string[]
  /** The names of its first children. */
  children: string[]
  has_more_children: boolean
  metadata?: { s3File?: { fileName?: string } }
  status?: TrashItemStatus
}

export const TrashItemStatus = { Deleted: 0, Restoring: 1, Restored: 2, Error: 3, DeletingPermanently: 4 } as const
export type TrashItemStatus = (typeof TrashItemStatus)[keyof typeof TrashItemStatus]

export const TrashLoadState = { Loading: 0, Loaded: 1, Error: 2 } as const
export type TrashLoadState = (typeof TrashLoadState)[keyof typeof TrashLoadState]

/** A span of deletion times, in milliseconds since 1970. */
interface TimeInterval {
  later: number
  earlier: number
}

export interface TrashOptions {
  request?: (path: string, options?: AjaxOptions) => Promise<unknown>
  /** Whether an item with this id stands in the outline. */
  hasItemLoadedInClientFn(id: string): boolean
  /** An item that was restored here stands in the outline again. */
  onRestored?: (id: string) => void
  getUserJoinDate?: () => number
}

class LoadMoreBeforeInitialError extends Error {
  constructor() {
    super("TrashStore.loadMore() should never be called before TrashStore.loadInitial()")
  }
}

/** What has been loaded of the user's deleted items: the newest first, and older ones a week at a time. */
export class TrashStore {
  contents: TrashItem[] = []
  status: TrashLoadState = TrashLoadState.Loading
  /** It grows only with a reply, so a span that failed is asked for again. */
  timeIntervalLoaded: TimeInterval | undefined = undefined
  isEmptying = false

  readonly request
  readonly hasItemLoadedInClientFn
  private readonly onRestored
  private readonly getUserJoinDate
  /** Items with nothing to show for themselves. They may hold a note, so emptying deletes them too. */
  private readonly unlisted = new Set<TrashItem>()
  /** Loads run one after another: each asks for what borders on the span before it. */
  private loading = Promise.resolve()

  constructor({ request = ajax, hasItemLoadedInClientFn, onRestored, getUserJoinDate = Date.now }: TrashOptions) {
    this.request = request
    this.hasItemLoadedInClientFn = hasItemLoadedInClientFn
    this.onRestored = onRestored
    this.getUserJoinDate = getUserJoinDate
    makeObservable(this, {
      contents: observableRef,
      status: observable,
      timeIntervalLoaded: observableRef,
      isEmptying: observable,
      loadInitial: action,
      deleteFromStore: action,
    })
  }

  /** The last week at first, and from then on what was deleted since the last load. */
  loadInitial(now = Date.now()): Promise<void> {
    // Undo may have brought items back meanwhile, and what failed deserves another try.
    this.contents = this.contents.filter(item => item.status === TrashItemStatus.Restoring || !item.hasLoadedInClient())
    for (const item of this.contents) if (item.status === TrashItemStatus.Error) item.setStatus(TrashItemStatus.Deleted)
    return this.load("newer", () => {
      const last = this.timeIntervalLoaded?.later
      return { later: now, earlier: last === undefined ? weekBefore(now) : Math.min(last, now) - CLOCK_ERROR }
    })
  }

  async loadMore(): Promise<void> {
    if (!this.timeIntervalLoaded) throw new LoadMoreBeforeInitialError()
    if (this.status === TrashLoadState.Loading || this.isAllHistoryLoaded()) return
    await this.load("older", () => {
      const { earlier } = this.timeIntervalLoaded!
      return { later: earlier, earlier: weekBefore(earlier) }
    })
  }

  isAllHistoryLoaded(): boolean {
    return this.timeIntervalLoaded !== undefined && this.timeIntervalLoaded.earlier < this.getUserJoinDate()
  }

  loadedSinceMessage(): string {
    if (!this.timeIntervalLoaded) return "…"
    if (this.isAllHistoryLoaded()) return "That's everything you've ever deleted!"
    return `Viewing items deleted since ${dayjs(this.timeIntervalLoaded.earlier).format("MMM D, YYYY")}`
  }

  /** Deletes everything for good, back to the day the user joined. Each item is tried once; a failed load ends it. */
  async empty(): Promise<void> {
    if (this.isEmptying) return
    runInAction(() => (this.isEmptying = true))
    const tried = new Set<TrashItem>()
    await this.loading
    do {
      for (const item of [...this.contents, ...this.unlisted]) {
        if (tried.has(item) || item.status === TrashItemStatus.Restoring) continue
        tried.add(item)
        if (item.hasLoadedInClient()) item.removeFromTrash()
        else await item.delete()
      }
      if (this.isAllHistoryLoaded()) break
      await this.loadMore()
      await this.loading
    } while (this.status !== TrashLoadState.Error)
    runInAction(() => (this.isEmptying = false))
  }

  /** To be called when changes of the outline have arrived. What was restored here may be among them. */
  noteArrivals(): void {
    for (const item of this.contents) {
      if (item.status !== TrashItemStatus.Restoring || !item.hasLoadedInClient()) continue
      item.setStatus(TrashItemStatus.Restored)
      this.onRestored?.(item.data.projectid)
    }
  }

  deleteFromStore(item: TrashItem): void {
    if (!this.unlisted.delete(item)) this.contents = this.contents.filter(other => other !== item)
  }

  private load(which: "newer" | "older", nextInterval: () => TimeInterval): Promise<void> {
    const setStatus = (status: TrashLoadState) => runInAction(() => (this.status = status))
    setStatus(TrashLoadState.Loading)
    this.loading = this.loading.then(async () => {
      try {
        setStatus(TrashLoadState.Loading)
        const interval = nextInterval()
        // Deletions have the time of the service. The clock of an old machine may be years behind it.
        const later = which === "newer" ? Number.MAX_SAFE_INTEGER : interval.later
        const records = await this.fetchDeletedItems({ ...interval, later })
        runInAction(() => {
          this.add(which, records, interval)
          this.status = TrashLoadState.Loaded
        })
      } catch (error) {
        reportLog(error)
        setStatus(TrashLoadState.Error)
      }
    })
    return this.loading
  }

  private async fetchDeletedItems({ later, earlier }: TimeInterval): Promise<DeletedItemRecord[]> {
    const reply = await this.request(`/trash/contents/${later}/${earlier}/`)
    return (reply as { deleted_nodes: DeletedItemRecord[] }).deleted_nodes
  }

  private add(which: "newer" | "older", records: DeletedItemRecord[], { later, earlier }: TimeInterval): void {
    // Spans overlap, and an item that was restored may be deleted again.
    const ids = new Set(records.map(record => record.projectid))
    for (const item of this.unlisted) if (ids.has(item.data.projectid)) this.unlisted.delete(item)
    const listed: TrashItem[] = []
    const busy = new Set(this.contents.filter(item => item.isBusy).map(item => item.data.projectid))
    for (const record of records) {
      // The service may not have heard yet that undo brought it back.
      if (busy.has(record.projectid) || this.hasItemLoadedInClientFn(record.projectid)) continue
      const file = record.metadata?.s3File
      const name = record.name || (file ? escapeMarkupText(file.fileName || "Uploaded file") : "")
      const item = new TrashItem({ ...record, name }, this)
      if (name || record.children.length) listed.push(item)
      else this.unlisted.add(item)
    }
    const known = this.contents.filter(item => item.isBusy || !ids.has(item.data.projectid))
    this.contents = which === "newer" ? [...listed, ...known] : [...known, ...listed]
    const loaded = this.timeIntervalLoaded ?? { later, earlier }
    this.timeIntervalLoaded = which === "newer" ? { ...loaded, later } : { ...loaded, earlier }
  }
}

/** How far this machine's clock may be ahead of the service's, without hiding what was deleted since the last load. */
const CLOCK_ERROR = 86_400_000

const weekBefore = (time: number) => dayjs(time).subtract(1, "week").valueOf()

export class TrashItem {
  status: TrashItemStatus

  constructor(
    readonly data: DeletedItemRecord,
    private readonly store: TrashStore,
  ) {
    this.status = data.status ?? TrashItemStatus.Deleted
    makeObservable(this, { status: observable, setStatus: action })
  }

  get isBusy(): boolean {
    return this.status === TrashItemStatus.Restoring || this.status === TrashItemStatus.DeletingPermanently
  }

  /** The item comes back with the next poll; until then it stays "restoring". */
  async restore(): Promise<void> {
    if (await this.ask("restore", TrashItemStatus.Restoring)) {
      reactor.fire("PushPoll", "scheduleImmediatePollOnNextTick", undefined)
    }
  }

  async delete(): Promise<void> {
    if (await this.ask("delete_permanently", TrashItemStatus.DeletingPermanently)) this.removeFromTrash()
  }

  hasLoadedInClient(): boolean {
    return this.store.hasItemLoadedInClientFn(this.data.projectid)
  }

  setStatus(status: TrashItemStatus): void {
    this.status = status
  }

  removeFromTrash(): void {
    this.store.deleteFromStore(this)
  }

  private async ask(verb: string, meanwhile: TrashItemStatus): Promise<boolean> {
    this.setStatus(meanwhile)
    try {
      const reply = await this.store.request(`/trash/${verb}/${this.data.projectid}/`, { method: "POST" })
      if ((reply as { succeeded?: boolean }).succeeded) return true
    } catch (error) {
      reportLog(error)
    }
    this.setStatus(TrashItemStatus.Error)
    return false
  }
}
