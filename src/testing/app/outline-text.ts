/** An item as a test writes it. Names and notes are markup, as they are stored. */
export interface WrittenItem {
  name: string
  note: string
  completed: boolean
  collapsed: boolean
  zoomed: boolean
  selected: boolean
  /** Where the caret is; the anchor differs from the focus when text is selected. Both count plain characters. */
  caret?: { in: "name" | "note"; anchor: number; focus: number }
  children: WrittenItem[]
}

const marks = { "@ ": "zoomed", "* ": "selected", "✓ ": "completed", "+ ": "collapsed" } as const
const markup = /<[^>]*>|&[a-z0-9#]+;|./gis

/**
 * Reads an outline from one line: "a{b / c // its note} / d" is a with the children b and c, which has a note, then d.
 *
 * "|" is the caret; a selection runs from "[" to it, so "[ab|c" is selected forwards and "a|b[c" backwards. An item may
 * begin with "✓ " (completed), "+ " (collapsed), "* " (selected as an item) and "@ " (the page is zoomed into it).
 */
export function readOutline(text: string): WrittenItem[] {
  const top: WrittenItem[] = []
  const open = [top]
  let rest = text
  while (rest) {
    const item = readItem()
    open.at(-1)!.push(item)
    if (rest.startsWith("{")) {
      rest = rest.slice(1)
      open.push(item.children)
      continue
    }
    while (rest.startsWith("}")) {
      rest = rest.slice(1)
      open.pop()
    }
    if (rest.startsWith(" / ")) {
      rest = rest.slice(3)
      if (!rest) open.at(-1)!.push(readItem())
    } else if (rest) throw new Error(`Can't read the outline from here on: ${rest}`)
  }
  return top

  function readItem(): WrittenItem {
    const item: WrittenItem = {
      name: "",
      note: "",
      completed: false,
      collapsed: false,
      zoomed: false,
      selected: false,
      children: [],
    }
    for (let mark = markOf(rest); mark; mark = markOf(rest)) {
      item[marks[mark]] = true
      rest = rest.slice(mark.length)
    }
    const length = /^(?:(?! \/ |[{}]).)*/s.exec(rest)![0].length
    const [name = "", note] = rest.slice(0, length).split(" // ")
    rest = rest.slice(length)
    item.name = takeCaret(item, "name", name)
    if (note !== undefined) item.note = takeCaret(item, "note", note)
    return item
  }
}

/** Writes an outline the way `readOutline` reads it. */
export function writeOutline(items: WrittenItem[]): string {
  return items.map(writeItem).join(" / ")
}

function writeItem(item: WrittenItem): string {
  const front = Object.entries(marks).map(([mark, key]) => (item[key] ? mark : ""))
  const name = putCaret(item, "name")
  const note = putCaret(item, "note")
  const children = item.children.length ? `{${writeOutline(item.children)}}` : ""
  return front.join("") + name + (note ? ` // ${note}` : "") + children
}

const markOf = (text: string) => (Object.keys(marks) as (keyof typeof marks)[]).find(mark => text.startsWith(mark))

function takeCaret(item: WrittenItem, field: "name" | "note", text: string): string {
  const focus = text.indexOf("|")
  if (focus < 0) return text
  const anchor = text.indexOf("[")
  const place = (index: number) => plainLength(text.slice(0, index).replace(/[[|]/g, ""))
  item.caret = { in: field, focus: place(focus), anchor: place(anchor < 0 ? focus : anchor) }
  return anchor < 0 ? text.replace("|", "") : text.replace("|", "").replace("[", "")
}

function putCaret({ caret, ...item }: WrittenItem, field: "name" | "note"): string {
  if (caret?.in !== field) return item[field]
  const { anchor, focus } = caret
  const signs =
    anchor === focus
      ? [[focus, "|"]]
      : [
          [anchor, "["],
          [focus, "|"],
        ].sort(([a], [b]) => +b! - +a!)
  return signs.reduce((text, [place, sign]) => {
    const index = indexOfPlain(text, Number(place))
    return text.slice(0, index) + sign + text.slice(index)
  }, item[field])
}

const plainLength = (text: string) =>
  [...text.matchAll(markup)].reduce((sum, [part]) => sum + (part.startsWith("<") ? 0 : 1), 0)

/** Right behind the character before the place, so that one caret is written in one way. */
function indexOfPlain(text: string, place: number): number {
  let plain = 0
  if (place === 0) return 0
  for (const { 0: part, index } of text.matchAll(markup)) {
    if (!part.startsWith("<")) plain += 1
    if (plain === place) return index + part.length
  }
  return text.length
}
