import { reportLog } from "../../../org/errors/report"
import type { IndexedItems, SearchReply, SearchRequest } from "../../../workers/messages"

/** The ids of one search, best first. A caller awaits each before it asks for the next. */
export interface IdIterator {
  next(): Promise<IteratorResult<string, undefined>>
  cancel(): void
}

const END = { done: true, value: undefined } as const

/** Starts a search-index worker and talks to it. Once the worker has failed, every call ends at once with nothing. */
export class SearchWorkerMessenger {
  private worker: Worker | undefined
  /** "initialize" and "addItems" are answered in the order in which they were sent. */
  private readonly indexing: (() => void)[] = []
  private readonly onRetrieveListenerMap = new Map<number, (result: IteratorResult<string, undefined>) => void>()
  private iteratorIdCounter = 0

  constructor(private readonly onFailure: () => void) {
    try {
      this.worker = new Worker(new URL("../../../workers/search-index/worker.ts", import.meta.url), { type: "module" })
    } catch (error) {
      reportLog(error)
      return
    }
    this.worker.addEventListener("message", event => this.receive(event.data))
    this.worker.addEventListener("error", event => {
      // Else the page would take it for an error of its own.
      event.preventDefault()
      reportLog(event.error ?? event.message ?? "The search-index worker could not be loaded")
      this.fail()
    })
  }

  /** Builds a new index of the items. */
  initialize(args: IndexedItems): Promise<void> {
    return this.index({ cmd: "initialize", args })
  }

  addItems(args: IndexedItems): Promise<void> {
    return this.index({ cmd: "addItems", args })
  }

  searchIterator({ words }: { words: readonly string[] }): IdIterator {
    const iteratorId = ++this.iteratorIdCounter
    // The worker would begin the search anew when it is asked after its end.
    let isOver = words.length === 0
    const cancel = () => {
      if (!isOver) this.cancelIteration(iteratorId)
      isOver = true
    }
    const next = async () => {
      if (isOver || !this.worker) return END
      const result = await new Promise<IteratorResult<string, undefined>>(resolve => {
        this.onRetrieveListenerMap.set(iteratorId, resolve)
        this.post({ cmd: "retrieve.async.next", args: { words, iteratorId } })
      })
      if (result.done) cancel()
      return result
    }
    return { next, cancel }
  }

  private cancelIteration(iteratorId: number) {
    this.onRetrieveListenerMap.get(iteratorId)?.(END)
    this.onRetrieveListenerMap.delete(iteratorId)
    this.post({ cmd: "retrieve.async.cancel", args: { iteratorId } })
  }

  private async index(request: SearchRequest): Promise<void> {
    if (!this.worker) return
    this.post(request)
    await new Promise<void>(resolve => this.indexing.push(resolve))
  }

  private post(request: SearchRequest) {
    this.worker?.postMessage(request)
  }

  private receive(reply: SearchReply) {
    switch (reply.cmd) {
      case "initialize":
      case "addItems":
        return this.indexing.shift()?.()
      case "retrieve.async.next":
        return this.onRetrieveListenerMap.get(reply.args.iteratorId)?.({ done: false, value: reply.args.result })
      case "retrieve.async.end":
        return this.onRetrieveListenerMap.get(reply.args.iteratorId)?.(END)
    }
  }

  private fail() {
    if (!this.worker) return
    this.worker.terminate()
    this.worker = undefined
    this.onFailure()
    for (const settle of this.indexing.splice(0)) settle()
    for (const listener of this.onRetrieveListenerMap.values()) listener(END)
  }
}
