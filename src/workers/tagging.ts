/*
 * Strips the markup from each name and note, counts the tags in what is left, and posts the whole
 * map back in one reply. The map outlives the single call, so name and note add to the same
 * record.
 */
import { plainText } from "../org/text/plain-text"
import { tagsByPattern } from "../org/text/tag-patterns"
import type { TaggingReply, TaggingRequest } from "./messages"

const data: TaggingReply["args"]["data"] = new Map()

// The tagging worker counts the tags of every item while the page builds its trees.
addEventListener("message", ({ data: { args } }: MessageEvent<TaggingRequest>) => {
  const started = performance.now()
  for (const [id, name, note] of args.items) {
    for (const markup of [name, note]) if (markup) countTags(id, plainText(markup), args.config.taggingRegExp)
  }
  console.debug(`tag parsing took ${Math.round(performance.now() - started)} milliseconds.`)
  postMessage({ cmd: "initialize", args: { data } } satisfies TaggingReply)
})

function countTags(id: string, text: string, pattern: RegExp) {
  for (const { tag } of tagsByPattern(text, pattern)) {
    // Continues from what the name gave: one #a there and two in the note make 3.
    const counts = data.get(id) ?? {}
    counts[tag] = (counts[tag] ?? 0) + 1
    data.set(id, counts)
  }
}
