import type { AttrString } from "../attr-string"
import { AttributeType, type AttributeValue } from "../attribute-registry"
import { type Breakpoint, breakpointsOf } from "../breakpoints"

interface ElementNode {
  id: number
  value: AttributeValue | undefined
  parent: ElementNode | undefined
  children: (string | ElementNode)[]
}

/**
 * Turns spans into nested elements. An element that must close while elements opened inside it are still open closes
 * them with it and opens them again right behind.
 */
export function nestSpans<T>(
  string: AttrString,
  makeElement: (id: number, value: AttributeValue, children: T[]) => T,
  makeText: (text: string) => T,
): T[] {
  const { text } = string
  if (string.isPlain()) return [makeText(text)]

  const root: ElementNode = { id: -1, value: undefined, parent: undefined, children: [] }
  let cursor = root
  let position = 0
  const open = (id: number, value: AttributeValue | undefined) => {
    const node: ElementNode = { id, value, parent: cursor, children: [] }
    cursor.children.push(node)
    cursor = node
  }
  for (const { index, attribute, value } of withWholeChips(string)) {
    const at = splitsPair(text, index) ? index + 1 : index
    if (at > position) {
      cursor.children.push(text.slice(position, at))
      position = at
    }
    if (value !== false) {
      open(attribute, value)
      continue
    }
    const reopened: ElementNode[] = []
    while (cursor.parent && cursor.id !== attribute) {
      reopened.unshift(cursor)
      cursor = cursor.parent
    }
    cursor = cursor.parent ?? root
    for (const node of reopened) open(node.id, node.value)
  }
  if (position < text.length) cursor.children.push(text.slice(position))

  // As deep as there are kinds: no span lies inside another of its kind.
  const render = (node: ElementNode): T[] =>
    node.children.flatMap(child => {
      if (typeof child === "string") return [makeText(child)]
      const children = render(child)
      return children.length ? [makeElement(child.id, child.value!, children)] : []
    })
  return render(root)
}

const opensChip = (breakpoint: Breakpoint) => breakpoint.value !== false && isChip(breakpoint)

const isChip = ({ attribute }: { attribute: number }) =>
  attribute === AttributeType.Date || attribute === AttributeType.Mention

/**
 * A chip is drawn and stored from its data. An element that began or ended inside it would make two of it, and one that
 * it held whole would be lost, so of all that opens at one place it opens last.
 */
function withWholeChips(string: AttrString): readonly Breakpoint[] {
  const { text, breakpoints } = string
  if (!breakpoints.some(isChip) || breakpoints.every(isChip)) return breakpoints
  const spans = string.getAttributeSpans()
  const chips = spans.filter(isChip)
  return breakpointsOf(
    spans.map(span => {
      let { start, end } = span
      start = chips.find(chip => chip.start < start && start < chip.end)?.start ?? start
      end = chips.find(chip => chip.start < end && end < chip.end)?.end ?? end
      // The mark of a search isn't read back: guards that it pushed out would get new ones with each letter.
      if (span.attribute === AttributeType.SearchMatch) {
        while (text[start - 1] === "\ufeff" && !chips.some(chip => chip.end === start)) start--
        while (text[end] === "\ufeff" && !chips.some(chip => chip.start === end)) end++
      }
      return { ...span, start, end }
    }),
  ).sort((a, b) => a.index - b.index || Number(opensChip(a)) - Number(opensChip(b)))
}

/** Half an emoji is no character, so an element never begins or ends inside one. */
function splitsPair(text: string, index: number): boolean {
  const before = text.charCodeAt(index - 1)
  const after = text.charCodeAt(index)
  return before >= 0xd800 && before < 0xdc00 && after >= 0xdc00 && after < 0xe000
}
