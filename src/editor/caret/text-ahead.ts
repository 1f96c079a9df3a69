import { setCaretInContent } from "./place-caret"
import { GUARD, getCaretInContent, plainTextIn } from "./text-offsets"

/**
 * What the page has put behind the caret by itself: closing brackets, or a blank. It holds as long as nothing behind the
 * caret changes, however much is typed in front. With `isOwed` the blank comes only with the next word, and `passed` tells
 * where the caret has gone over one.
 */
let ahead: { content: Element; text: string; isOwed: boolean; rest: string; passed?: number } | undefined

const lengthOf = (text: string) => text.replaceAll(GUARD, "").length

const textBehindCaret = (content: Element) =>
  plainTextIn(content).slice(getCaretInContent(content).end).replaceAll(GUARD, "")

const holds = (content: Element) => ahead?.content === content && ahead.rest === textBehindCaret(content)

/** The text stands right behind the caret by now. */
export function noteTextAhead(content: Element, text: string): void {
  ahead = { content, text, isOwed: false, rest: textBehindCaret(content) }
}

/** What is left of it. */
export const getTextAhead = (content: Element): string => (ahead && !ahead.isOwed && holds(content) ? ahead.text : "")

/** Puts the caret behind the blank at the offset. A word typed there gets another one, or it would stick to the next word. */
export function passBlank(content: HTMLElement, offset: number): void {
  const isBlank = /^(?:[ \u00a0]|$)/.test(plainTextIn(content).slice(offset))
  const place = isBlank ? offset + 1 : offset
  setCaretInContent(content, place)
  // Brackets that the page has closed are still to be met.
  if (!isBlank || getTextAhead(content)) return
  const passed = lengthOf(plainTextIn(content).slice(0, place))
  ahead = { content, text: " ", isOwed: true, rest: textBehindCaret(content), passed }
}

/** The caret has moved. Letters typed later where it was belong to the word that is there. */
export function forgetOwedBlank(content: Element): void {
  if (ahead?.isOwed && !holds(content)) ahead = undefined
}

/**
 * What to replace, by plain-text offsets, after the user has typed something in front of `end`: what he types himself isn't
 * there twice, and a word gets the blank that it is owed.
 */
export function meetTextAhead(content: Element, typed: string, end: number) {
  if (!ahead || !holds(content)) return undefined
  const { text, isOwed, rest } = ahead
  const plain = plainTextIn(content)
  const start = end - typed.length
  if (isOwed) {
    const before = plain.slice(0, start)
    const hasPassed = /[ \u00a0]$/.test(before) && lengthOf(before) === ahead.passed
    // What is typed stays in its place, since a format may have been switched for it.
    const withoutPassed = { start: start - 1, end: start, text: "", caret: start }
    if (typed === " ") {
      ahead.passed = undefined
      return hasPassed ? withoutPassed : undefined
    }
    // Where no word follows, or Enter has made a line of the rest, what is typed stands alone.
    const isAlone = /^$|^[\s,.;:!?)\]}”»]/.test(rest) || /\n$|^$/.test(before)
    const blank = isAlone ? "" : text
    ahead = isAlone ? undefined : { content, text, isOwed: false, rest: text + rest }
    // A comma belongs to what was chosen.
    if (hasPassed && /^[,.;:!?)]$/.test(typed)) {
      return isAlone ? withoutPassed : { start: start - 1, end, text: typed + blank, caret: start }
    }
    return isAlone ? undefined : { start: end, end, text: blank, caret: end }
  }
  if (!text.startsWith(typed) || closesInnerBracket(plain.slice(0, start), typed, text.length)) {
    // Whoever goes on between the two closes the other one by himself, as in "f((a, b), c)".
    if (!/^[)\]]$/.test(text)) return undefined
    ahead = undefined
    return { start: end, end: end + 1, text: "", caret: end }
  }
  const left = typed === " " ? typed : text.slice(typed.length)
  ahead = left ? { content, text: left, isOwed: typed === " ", rest: rest.slice(typed.length) } : undefined
  return { start: end, end: end + typed.length, text: "", caret: end }
}

/** In "((see (x|))" the next bracket closes the inner one. */
function closesInnerBracket(before: string, closing: string, left: number): boolean {
  const opening = { ")": "(", "]": "[" }[closing]
  if (!opening) return false
  const inside = before.slice(Math.max(0, before.lastIndexOf(opening + opening)))
  return inside.split(opening).length - inside.split(closing).length > left
}
