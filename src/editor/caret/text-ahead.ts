import { setCaretInContent } from "./place-caret"
import { GUARD, getCaretInContent, plainTextIn } from "./text-offsets"

/**
 * What the page has put behind the caret by itself: closing brackets, or a blank. It holds as long as nothing behind the
 * caret changes, however much is typed in front. With `isOwed` the blank comes only with the next word, and `passed` tells
 * where the caret has gone over one.
 */
interface Ahead {
  content: Element
  text: string
  isOwed: boolean
  rest: string
  passed?: number
}

/** Pairs may stand in each other: the inner one comes first. */
let aheads: Ahead[] = []

const lengthOf = (text: string) => text.replaceAll(GUARD, "").length

const textBehindCaret = (content: Element) =>
  plainTextIn(content).slice(getCaretInContent(content).end).replaceAll(GUARD, "")

function findAhead(content: Element): Ahead | undefined {
  // Asked for each letter, and most texts have none.
  if (aheads[0]?.content !== content) return undefined
  const behind = textBehindCaret(content)
  return aheads.find(({ rest }) => rest === behind)
}

function note(ahead: Ahead) {
  const isBehind = ({ content, rest }: Ahead) =>
    content === ahead.content && rest !== ahead.rest && ahead.rest.endsWith(rest)
  aheads = [ahead, ...aheads.filter(isBehind)]
}

const forget = (ahead: Ahead) => {
  aheads = aheads.filter(each => each !== ahead)
}

/** The text stands right behind the caret by now. */
export const noteTextAhead = (content: Element, text: string): void =>
  note({ content, text, isOwed: false, rest: textBehindCaret(content) })

/** What is left of it. */
export function getTextAhead(content: Element): string {
  const ahead = findAhead(content)
  return ahead && !ahead.isOwed ? ahead.text : ""
}

/** Only one of the two brackets is typed. Whoever goes on there closes the other one by himself, as in "f((a, b), c)". */
export const isHalfTyped = (ahead: string): boolean => /^[)\]]$/.test(ahead)

/** Puts the caret behind the blank at the offset. A word typed there gets another one, or it would stick to the next word. */
export function passBlank(content: HTMLElement, offset: number): void {
  const isBlank = /^(?:[ \u00a0]|$)/.test(plainTextIn(content).slice(offset))
  const place = isBlank ? offset + 1 : offset
  setCaretInContent(content, place)
  // Brackets that the page has closed are still to be met.
  if (!isBlank || getTextAhead(content)) return
  const passed = lengthOf(plainTextIn(content).slice(0, place))
  note({ content, text: " ", isOwed: true, rest: textBehindCaret(content), passed })
}

/** The caret has moved. Letters typed later where it was belong to the word that is there. */
export function forgetOwedBlank(content: Element): void {
  if (aheads[0]?.isOwed && findAhead(content) !== aheads[0]) aheads.shift()
}

/**
 * What to replace, by plain-text offsets, after the user has typed something in front of `end`: what he types himself isn't
 * there twice, and a word gets the blank that it is owed.
 */
export function meetTextAhead(content: Element, typed: string, end: number) {
  const ahead = findAhead(content)
  if (!ahead) return undefined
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
    forget(ahead)
    if (!isAlone) note({ content, text, isOwed: false, rest: text + rest })
    // A comma belongs to what was chosen.
    if (hasPassed && /^[,.;:!?)]$/.test(typed)) {
      return isAlone ? withoutPassed : { start: start - 1, end, text: typed + blank, caret: start }
    }
    return isAlone ? undefined : { start: end, end, text: blank, caret: end }
  }
  if (!text.startsWith(typed) || closesInnerBracket(plain.slice(0, start), typed, text.length)) {
    if (!isHalfTyped(text)) return undefined
    forget(ahead)
    return { start: end, end: end + 1, text: "", caret: end }
  }
  const left = typed === " " ? typed : text.slice(typed.length)
  forget(ahead)
  if (left) note({ content, text: left, isOwed: typed === " ", rest: rest.slice(typed.length) })
  return { start: end, end: end + typed.length, text: "", caret: end }
}

/** In "((see (x|))" the next bracket closes the inner one. */
function closesInnerBracket(before: string, closing: string, left: number): boolean {
  const opening = { ")": "(", "]": "[" }[closing]
  if (!opening) return false
  const inside = before.slice(Math.max(0, before.lastIndexOf(opening + opening)))
  return inside.split(opening).length - inside.split(closing).length > left
}
