import { defaultTagPatterns, type FoundTag, richTagPatterns, type TagPatterns, tagsByPattern } from "./tag-patterns"

let active = defaultTagPatterns

export const getTagRegexps = (): TagPatterns => active

/** Rich tags hold any characters. Chosen once, at start, before the first text is read. */
export function useRichTags(on: boolean): void {
  active = on ? richTagPatterns : defaultTagPatterns
}

export const findTags = (text: string, skipLinks = true): FoundTag[] =>
  tagsByPattern(text, active.TAG_WITH_BOUNDARY_REGEXP, skipLinks)
