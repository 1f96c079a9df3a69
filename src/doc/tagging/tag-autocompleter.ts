import { getCaretCoordinates, getCaretInContent, passBlank, setCaretInContent } from "../../editor/caret"
import { getCurrentlyFocusedContentOrInput, saveContent, setContentText } from "../../editor/content"
import type { TagAutocomplete } from "../../org/state/app-state"
import { getAppState, updateState } from "../../org/state/store"
import { findTags, getTagRegexps } from "../../org/text/find-tags"
import { isFeatureOn } from "../features/feature"
import type { ContentElement } from "../screen/rows"
import { type ContentText, contentTextFromElement } from "../text/content-text"
import { getGlobalTagCounts, mayHoldTags, TagCounts, type TagEntry, tagCountsForItem } from "./tag-counts"

/** What a merge of others' changes keeps of an open list. */
export interface TagAutocompleterState {
  isAttachedToSearchBox: boolean
  /** How far the caret stood behind the sigil: others may have written in front of it. */
  typedLength: number
  cachedTagCountsPrimary: TagCounts
  cachedTagCountsSecondary: TagCounts | undefined
}

/** Follows a tag while it is typed into a name, a note or the search box, and offers the known tags that begin so. */
export class TagAutocompleter {
  /** The name, note or search box that is served. */
  private element: HTMLElement | undefined
  /** Where the sigil stands. */
  private tagStartCaretPos = 0
  /** Copies: the half-typed tag is saved meanwhile, and must not be offered. Those of the zoomed item come first. */
  private cachedTagCountsPrimary: TagCounts | undefined
  private cachedTagCountsSecondary: TagCounts | undefined
  private lastPrefixSearched: string | undefined

  isAttached(): boolean {
    return this.element !== undefined
  }

  /** Begins with the tag before the caret. Without `show` the caller draws a list of its own. */
  attach(element: HTMLElement, tagText: string, show = true, contentText?: ContentText): void {
    this.detach()
    const { start } = selectionIn(element)
    this.element = element
    this.tagStartCaretPos = start - (getTagPrefixAtEnd(textIn(element, contentText).slice(0, start))?.length ?? 0)
    this.fillCaches(element, start)
    if (show) this.updateDisplay(element, tagText, contentText)
  }

  detach(clear = true): void {
    if (!this.element) return
    this.element = this.lastPrefixSearched = undefined
    this.cachedTagCountsPrimary = this.cachedTagCountsSecondary = undefined
    if (clear && getAppState().tagAutocomplete) updateState({ tagAutocomplete: null })
  }

  /** For callers of `getAutocompleteTags` that attach to nothing. The element is where a tag is being typed. */
  prepareCaches(element?: HTMLElement): void {
    this.detach()
    this.fillCaches(element, element && selectionIn(element).start)
  }

  getAutocompleteTags(prefix: string, pageSize = 8): TagEntry[] {
    const primary = this.cachedTagCountsPrimary
    const tags = primary?.getTagList(prefix, pageSize) ?? []
    if (tags.length >= pageSize || !this.cachedTagCountsSecondary) return tags
    return [
      ...tags,
      ...this.cachedTagCountsSecondary.getTagList(prefix, pageSize - tags.length, 0, primary?.tagInfoMap),
    ]
  }

  /** Enter and Tab aren't for a list then: the text is a known tag, or none at all, such as "#1". */
  isComplete(typed: string): boolean {
    const counts = [this.cachedTagCountsPrimary, this.cachedTagCountsSecondary]
    return /^.\d{1,3}$/.test(typed) || counts.some(each => each?.tagInfoMap.has(typed.toLowerCase()))
  }

  /** Opens, narrows or closes the list after an input. `contentText` is the element's text, where it is read already. */
  updateDisplay(element: HTMLElement, tagText?: string | null, contentText?: ContentText): void {
    const text = textIn(element, contentText)
    // This runs for every letter, and finding the caret costs more than all else here.
    if (!this.element && !mayHoldTags(text)) return
    const { start, end } = selectionIn(element)
    if (!this.element) {
      const prefix = start === end && getTagPrefixAtEnd(text.slice(0, end))
      if (prefix) this.attach(element, prefix[0]!, true, contentText)
      return
    }

    const typed = text.slice(this.tagStartCaretPos, end)
    const isInTag = element === this.element && (Boolean(tagText) || start === end) && isTagBeginning(typed)
    const shown = getAppState().tagAutocomplete
    const isShown = typed === this.lastPrefixSearched && shown !== null && "tags" in shown
    const tags = !isInTag || this.isComplete(typed) ? [] : isShown ? shown.tags : this.getAutocompleteTags(typed)
    if (tags.length === 0) {
      this.detach()
      return
    }
    this.lastPrefixSearched = typed
    const list = { tags, ...this.placeOf(element) }
    if (!isSameList(list, shown)) updateState({ tagAutocomplete: list })
  }

  /** The caret has moved, maybe without an input: out of the tag, or over a selection. */
  followCaret(): void {
    if (!this.element || this.lastPrefixSearched === undefined) return
    const { start, end } = selectionIn(this.element)
    const isBehindTyped = start === end && end === this.tagStartCaretPos + this.lastPrefixSearched.length
    if (!isBehindTyped) this.updateDisplay(this.element)
  }

  /** Writes the chosen tag in the place of what was typed of it. */
  autocompleteTagText(tag: string, element = this.element): true {
    if (element && getCurrentlyFocusedContentOrInput() === element) this.write(tag, element)
    this.detach()
    return true
  }

  saveState(): TagAutocompleterState {
    return {
      isAttachedToSearchBox: isSearchBox(this.element),
      typedLength: this.element ? selectionIn(this.element).end - this.tagStartCaretPos : 0,
      cachedTagCountsPrimary: this.cachedTagCountsPrimary ?? new TagCounts(),
      cachedTagCountsSecondary: this.cachedTagCountsSecondary,
    }
  }

  restoreState(element: HTMLElement, state: TagAutocompleterState): void {
    // A list that stays open keeps its highlighted entry.
    this.detach(false)
    this.element = element
    this.tagStartCaretPos = selectionIn(element).end - state.typedLength
    this.cachedTagCountsPrimary = state.cachedTagCountsPrimary
    this.cachedTagCountsSecondary = state.cachedTagCountsSecondary
    this.updateDisplay(element)
  }

  private fillCaches(element?: ContentElement, caret = 0) {
    const zoomed = getAppState().currentItem
    const isWhole = !zoomed || zoomed.isMainDocumentRoot
    this.cachedTagCountsPrimary = zoomed ? tagCountsForItem(zoomed) : new TagCounts()
    this.cachedTagCountsSecondary = isWhole || isSearchBox(element) ? undefined : new TagCounts(getGlobalTagCounts())
    // The tag at the caret was saved in a pause, maybe misspelt: Enter must not bring back what is being corrected.
    const saved = findTags(element?.shownText?.getPlainText() ?? "")
    const corrected = saved.find(({ index, tag }) => index < caret && caret <= index + tag.length)?.tag ?? ""
    for (const counts of [this.cachedTagCountsPrimary, this.cachedTagCountsSecondary]) {
      if (counts?.tagInfoMap.has(corrected.toLowerCase())) counts.applyTagDelta(corrected, -1)
    }
  }

  /** Below the sigil, or below the search box, measured from the sheet's corner. */
  private placeOf(element: HTMLElement): Pick<TagAutocomplete, "position" | "lineHeight"> {
    const page = (element.closest(".page") ?? document.querySelector(".page"))?.getBoundingClientRect()
    const below = (left: number, top: number, lineHeight: number) => ({
      position: [Math.round(left - (page?.left ?? 0)), Math.round(top + lineHeight - (page?.top ?? 0))] as const,
      lineHeight,
    })
    if (isSearchBox(element)) {
      const { left, top, height } = element.getBoundingClientRect()
      return below(left, top, height + 7)
    }
    const { left, top, height } = getCaretCoordinates(element, this.tagStartCaretPos + 1)
    return below(left, top - window.scrollY, height)
  }

  private write(tag: string, element: HTMLElement) {
    const start = this.tagStartCaretPos
    const caret = selectionIn(element).end
    if (caret <= start || caret - start > tag.length) return

    const text = textIn(element)
    let end = start
    while (end < caret && text[end]?.toLowerCase() === tag[end - start]?.toLowerCase()) end++
    const isPart = tag.endsWith(":")
    const isParted = / |\u00a0/.test(text[end] ?? "")
    const insert = isParted || isPart ? tag : `${tag} `
    const behind = start + insert.length
    if (isSearchBox(element)) {
      element.setRangeText(insert, start, end, "end")
      if (isParted && !isPart) element.setSelectionRange(behind + 1, behind + 1)
      // The box's owner learns of its new text as if it had been typed.
      element.dispatchEvent(new Event("input", { bubbles: true }))
      return
    }
    const written = contentTextFromElement([element]).insertAtCaret(insert, { start, end })
    // The choice is a step of its own: undo brings back what was typed.
    saveContent(element)
    setContentText(element as ContentElement, written.getText())
    if (isPart) setCaretInContent(element, behind)
    else passBlank(element, start + tag.length)
    saveContent(element)
  }
}

const autocompleter = new TagAutocompleter()

export const getTagAutocompleter = (): TagAutocompleter => autocompleter

export const autocompleteTag = (tag: string): true => autocompleter.autocompleteTagText(tag)

/** The tag that is being typed at the end of the text: its sigil, and what there is of its body. */
export function getTagPrefixAtEnd(text: string): string | undefined {
  const [match] = text.matchAll(getTagRegexps().TAG_AT_END_REGEXP)
  // None begins right behind a letter, as in "C#".
  const prefix = match?.[2] ?? /(?<![\p{L}\p{Nd}])[#@]$/u.exec(text.slice(-3))?.[0]
  // With mentions on, "@" opens their list.
  return prefix?.startsWith("#") || (prefix?.startsWith("@") && !isFeatureOn("update_notifications"))
    ? prefix
    : undefined
}

function isTagBeginning(typed: string): boolean {
  const { TAG_START_CHARS, TAG_AUTOCOMPLETE_TEXT_REGEXP } = getTagRegexps()
  if (!typed || !TAG_START_CHARS.includes(typed[0]!)) return false
  return typed.length === 1 || TAG_AUTOCOMPLETE_TEXT_REGEXP.test(typed.slice(1))
}

/** A letter often leaves the list as it is, and then nothing needs drawing. */
function isSameList(list: TagAutocomplete | null, shown: TagAutocomplete | unknown[] | null): boolean {
  if (!list || !shown || !("tags" in shown)) return list === shown
  const { tags, position } = list
  if (String(shown.position) !== String(position)) return false
  return shown.tags.length === tags.length && tags.every(({ tag }, place) => tag === shown.tags[place]!.tag)
}

const isSearchBox = (element: Element | undefined): element is HTMLInputElement =>
  element?.classList.contains("searchBoxInput") ?? false

function textIn(element: HTMLElement, contentText?: ContentText): string {
  return isSearchBox(element) ? element.value : (contentText ?? contentTextFromElement([element])).getPlainText()
}

function selectionIn(element: HTMLElement): { start: number; end: number } {
  if (!isSearchBox(element)) return getCaretInContent(element)
  return { start: element.selectionStart ?? 0, end: element.selectionEnd ?? 0 }
}
