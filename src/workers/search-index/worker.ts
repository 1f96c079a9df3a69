/*
 * Answers the page's messages from one search index and keeps an open iterator per search. The
 * index has to be initialized before items can be added. A query is ranked once, at its first
 * request, and each further request with the same iteratorId takes one more id.
 */
import type { SearchReply, SearchRequest } from "../messages"
import { SearchIndex } from "./search-index"

let index: SearchIndex | undefined
/** What is left of each running search. */
const searches = new Map<number, Iterator<string>>()

// The search-index worker keeps the words of all items, and hands out the ids for a query one by one, best first.
addEventListener("message", ({ data }: MessageEvent<SearchRequest>) => {
  // Cancelling, and adding items before there is an index, get no reply.
  const reply = answer(data)
  if (reply) postMessage(reply)
})

function answer({ cmd, args }: SearchRequest): SearchReply | undefined {
  switch (cmd) {
    case "initialize": {
      const started = performance.now()
      index = new SearchIndex(args.items, args.config)
      console.debug(`search index initialization took ${Math.round(performance.now() - started)} milliseconds.`)
      console.debug(`index contains ${args.items.length} items`)
      return { cmd }
    }
    case "addItems":
      if (!index) return void console.debug("index is not ready")
      index.addTree(args.items, args.config)
      return { cmd }
    case "retrieve.async.next":
      return args.words?.length ? next(args.words, args.iteratorId) : { cmd: "retrieve.async", args: { result: [] } }
    case "retrieve.async.cancel":
      return void searches.delete(args.iteratorId)
  }
}

function next(words: readonly string[], iteratorId: number): SearchReply {
  if (!index) console.debug("index is not ready")
  // Words count only when the iteratorId is new. A running search goes on through the ids it
  // found, even if items are added meanwhile.
  const search = searches.get(iteratorId) ?? (index?.retrieve(words) ?? []).values()
  searches.set(iteratorId, search)
  const { done, value } = search.next()
  return done
    ? { cmd: "retrieve.async.end", args: { iteratorId } }
    : { cmd: "retrieve.async.next", args: { result: value, iteratorId } }
}
