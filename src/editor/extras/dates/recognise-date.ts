import { type DateCaretMatch, findDateAtCaret } from "../../../doc/dates/date-at-caret"
import { isFeatureOn } from "../../../doc/features/feature"
import { AttributeType, isAtomic } from "../../../doc/text/attribute-registry"
import { type ContentText, contentTextFromElement } from "../../../doc/text/content-text"
import { type DateAttributes, dateAttributesText, defaultDateFormat } from "../../../doc/text/kinds/date-text"
import type { Span } from "../../../doc/text/span-set"
import { hooks, ioc } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { getAppState, updateState } from "../../../org/state/store"
import {
  type CaretOffsets,
  GUARD,
  getCaretCoordinates,
  getCaretInContent,
  offsetBefore,
  passBlank,
  plainTextIn,
  setCaretInContent,
  textBeforeContainer,
} from "../../caret"
import { getCurrentlyFocusedContent, isComposing, saveContent, setContentText } from "../../content"

/** The date that Tab would put in place of the typed words. */
export interface DateOffer {
  result: DateCaretMatch
  /** Of the words' beginning: left in the window, top on the page. */
  offset: { left: number; top: number }
  element: HTMLElement
  /** The whole text in which `result.range` counts. */
  plainText: string
}

/** `edited` is the text as the last edit left it. */
export function updateDateAutocomplete(element: HTMLElement, edited: ContentText): void {
  if (!isFeatureOn("dates") || getAppState().popup || ioc.maybe("suggest")?.ui) return
  // Android's keyboards compose every word, also "tomorrow".
  if (getCurrentlyFocusedContent() !== element || (isComposing() && !platformFlags.android)) return
  // An undo since then may have put the caret at a date that nobody touched.
  const text = textOf(element)
  const isAsEdited = visibleText(text) === visibleText(edited)
  const result = isAsEdited ? detectDateAtCaret(element, text) : undefined
  if (!result) {
    closeDateOffer()
    return
  }
  const { left, top } = getCaretCoordinates(element, result.range.start)
  const plainText = textOf(element).getPlainText()
  updateState({ dateAutocompleteValue: { result, offset: { left, top }, element, plainText } })
}

export function closeDateOffer(): void {
  if (getAppState().dateAutocompleteValue) updateState({ dateAutocompleteValue: null })
}

/** Closes the offer when the text loses the focus, unless the offer itself gets it. */
export function closeDateOfferAtBlur(): void {
  const next = (window.event as FocusEvent | undefined)?.relatedTarget
  if (!(next instanceof Element && next.closest(".dateAutocomplete"))) closeDateOffer()
}

/** Moves the focus from the text into its offer. */
export function enterDateOffer(control: HTMLElement): void {
  const { element } = getAppState().dateAutocompleteValue!
  // Losing the focus saves the text, and drawing the saved text may move the offsets that the offer keeps.
  saveContent(element)
  shell.drawNow()
  updateDateAutocomplete(element, textOf(element))
  control.focus({ preventScroll: true })
}

/** Inserts the offered date, or in its place a day that was picked. */
export function acceptDateOffer(picked?: Pick<DateCaretMatch, "text" | "attributes">): void {
  const offer = getAppState().dateAutocompleteValue
  if (!offer) return
  const { element } = offer
  const text = textOf(element)
  // The offer follows the typing with a delay, and its range would now cover other words.
  const result =
    text.getPlainText() === offer.plainText ? offer.result : findDateAtCaret(text, getCaretInContent(element))
  closeDateOffer()
  if (result) writeDate(element, text, { ...result, ...picked })
}

type DateToInsert = Pick<DateCaretMatch, "range" | "text" | "attributes">

/** Puts a date in place of the selection, set off by blanks. */
export function insertDateAtCaret(element: HTMLElement, date: Omit<DateToInsert, "range">): void {
  const caret = getCaretInContent(element)
  const text = textOf(element)
  const blank = /[^ \t\n\u00a0]/.test(text.getPlainText().charAt(caret.start - 1)) ? " " : ""
  const start = caret.start + blank.length
  writeDate(element, text.insertPlainAtCaret(blank, caret), { ...date, range: { start, end: start } })
}

/** Replaces the range by a date. The caret goes behind the blank that follows it. */
function writeDate(element: HTMLElement, current: ContentText, date: DateToInsert) {
  const { range, text, attributes } = date
  const isParted = / |\u00a0/.test(current.getPlainText().charAt(range.end))
  const into = isParted ? current : current.insertPlainAtCaret(" ", { start: range.end, end: range.end })
  const place = dateSpans(into).filter(span => span.start < range.start).length
  // A guard keeps the date apart from an object beside it, which would turn into plain words.
  const touches = (side: "start" | "end", offset: number) =>
    into.spans.all.some(span => span[side] === offset && isAtomic(span.attribute))
  const before = touches("end", range.start) ? GUARD : ""
  const after = touches("start", range.end) ? GUARD : ""
  const changed = into.insertAtCaret(before + text + after, range)
  const start = range.start + before.length
  changed.string.setAttribute(start, start + text.length, AttributeType.Date, attributes)
  // What was typed is a step of its own: undo brings the words back.
  saveContent(element)
  setContentText(element, changed.getText())

  const timeElement = () => element.querySelectorAll("time")[place]
  const written = timeElement()
  if (written) hooks("monolith:inject", { node: ioc("dom")(written) }, undefined)
  else reportLog("time node wasn't found when autocompleting the date")

  // By the element, since a chip shows the date in another format, and has guards.
  const placeCaret = () => {
    const time = timeElement()
    if (!time) return
    const shown = plainTextIn(element)
    let next = textBeforeContainer(element, time, time.childNodes.length).text.length
    while (shown[next] === GUARD) next++
    passBlank(element, next)
  }
  placeCaret()
  saveContent(element)
  // The saved text is drawn with only the guards that it needs, which moves the offsets once more.
  shell.drawNow()
  placeCaret()
}

/** A text with hundreds of links takes milliseconds to read: it is read again only where a date was dissolved. */
function detectDateAtCaret(element: HTMLElement, text: ContentText): DateCaretMatch | undefined {
  const date = dateBeforeCaret(text, getCaretInContent(element))
  if (date) return date
  const current = dissolveDateAtCaret(element, text) ? textOf(element) : text
  return findDateAtCaret(current, getCaretInContent(element))
}

/**
 * The date that the caret stands behind after an edit. It is offered, but stays a date meanwhile: the user may have
 * taken away just the blank behind it, and goes on typing.
 */
function dateBeforeCaret(text: ContentText, caret: CaretOffsets): DateCaretMatch | undefined {
  const span = dateSpans(text).find(({ end }) => end === caret.start && end === caret.end)
  if (!span) return undefined
  const attributes = span.value as DateAttributes
  const shown = text.getPlainText().slice(span.start, span.end)
  const written = dateAttributesText(attributes, defaultDateFormat)
  if (!written || !(shown.startsWith(GUARD) || shown.replace(" to ", " - ") === written)) return undefined
  const formattedText = shown.replaceAll(GUARD, "")
  return { isCertain: true, attributes, text: written, formattedText, originalText: written, range: span }
}

/**
 * A date whose words were changed becomes plain words again, which are read anew with what follows. So does one that is
 * about to lose its last letter. Typing in front of a date leaves it alone. Answers whether there was one.
 */
export function dissolveDateAtCaret(element: HTMLElement, text = textOf(element)): boolean {
  const caret = getCaretInContent(element)
  const span = text.spanForAttributeAt(caret.start, AttributeType.Date)
  if (!span || caret.start === span.start) return false
  const shown = text.getPlainText().slice(span.start, span.end)
  if (shown.startsWith(GUARD)) {
    dissolveChip(element, text, span)
    return true
  }
  const kept = shown.replace(/(?<![ \t])[ \t]+$/, "").length
  text.string.removeAttribute(span.start + (kept < shown.length ? kept : 0), span.end, AttributeType.Date)
  setContentText(element, text.getText())
  setCaretInContent(element, caret.start, caret.end)
  return true
}

/** The words are those of the default format: the user's may lack the year, or put the day before the month. */
function dissolveChip(element: HTMLElement, text: ContentText, chip: Span) {
  const words = dateAttributesText(chip.value as DateAttributes, defaultDateFormat) ?? ""
  setContentText(element, text.insertPlainAtCaret(words, chip).getText())
  const plain = textOf(element).getPlainText()
  let offset = offsetBefore(text.getPlainText().slice(chip.end), plain)
  // Right behind the words, not behind the guards that may follow them.
  while (plain[offset - 1] === GUARD) offset--
  setCaretInContent(element, offset)
}

const visibleText = (text: ContentText) => text.getPlainText().replaceAll(GUARD, "")

export const textOf = (element: HTMLElement): ContentText => contentTextFromElement([element])

export const dateSpans = (text: ContentText) =>
  text.string.getAttributeSpans().filter(span => span.attribute === AttributeType.Date)
