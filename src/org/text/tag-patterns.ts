import { findUrls } from "./find-urls"

export interface TagPatterns {
  TAG_START_CHARS: string
  /** A character class. */
  TEXT_ENTITY_BOUNDARY_CHARS: string
  /** Group 1: what stands before the tag; 2: sigil and body; 3: the body. */
  TAG_WITH_BOUNDARY_REGEXP: RegExp
  TAG_AT_END_REGEXP: RegExp
  TAG_AUTOCOMPLETE_TEXT_REGEXP: RegExp
}

function tagPatterns(boundary: string, word: string): TagPatterns {
  const start = "#@"
  const before = `(^|\\s|${boundary})`
  const body = `${word}(?::${word})*`
  // While it is typed, a tag may end in ":" or hold "::". Without a limit, "#a:#a:…" is read again from each "#".
  const typed = `${word}(?::(?:${word})?){0,50}`
  return {
    TAG_START_CHARS: start,
    TEXT_ENTITY_BOUNDARY_CHARS: boundary,
    TAG_WITH_BOUNDARY_REGEXP: new RegExp(`${before}([${start}](${body}))(?=$|\\s|${boundary})`, "giu"),
    TAG_AT_END_REGEXP: new RegExp(`${before}([${start}]${typed})$`, "giu"),
    TAG_AUTOCOMPLETE_TEXT_REGEXP: new RegExp(`^${typed}$`, "iu"),
  }
}

export const defaultTagPatterns = tagPatterns(String.raw`[(),.!?;:\/\[\]]`, String.raw`[\p{L}\p{Nd}][\p{L}\p{Nd}\-_']*`)

/** Tags of any characters, emoji included. */
export const richTagPatterns = tagPatterns(String.raw`[(),.!?;:\/\[\]\s]`, String.raw`[^(),.!?;:\/\[\]\s]+`)

export interface FoundTag {
  /** Where the sigil stands. */
  index: number
  /** Sigil and body as written. */
  tag: string
}

/** The tags of a text, in order. What looks like one inside a web address is none, and neither is "#1". */
export function tagsByPattern(text: string, pattern: RegExp, skipLinks = true): FoundTag[] {
  if (!text.includes("#") && !text.includes("@")) return []
  const tags: FoundTag[] = []
  let links: { start: number; end: number }[] | undefined
  let next = 0
  for (const match of text.matchAll(pattern)) {
    const [, before = "", tag = ""] = match
    const index = match.index + before.length
    if (/^.\d{1,3}$/.test(tag)) continue
    if (skipLinks) {
      links ??= findUrls(text)
      while (next < links.length && links[next]!.end <= index) next++
      if (next < links.length && links[next]!.start <= index) continue
    }
    tags.push({ index, tag })
  }
  return tags
}
