import type { Item } from "../../../doc/classes/item"
import { extractUrlAndMirrorItem } from "../../../doc/commands/items"
import { mirrorUrlPath } from "../../../doc/model/virtual-ids"
import { parseContentText } from "../../../doc/text/content-text"
import { getCaretInContent, passBlank, plainTextIn, rangeForOffsets } from "../../caret"
import { Box, type Editor, OffsetRange, type Point } from "../../core"
import { insertLinkTo } from "../links/link-span"

export interface Enclosure {
  left: string
  right: string
}

export interface EnclosureMatch {
  /** -1 without a match. */
  index: number
  /** With the opening and the closing pair. */
  text: string
}

const NO_MATCH: EnclosureMatch = { index: -1, text: "" }

/** The pair that is open at the caret, with what stands in it. */
function findEnclosure(text: string, caret: number, { left, right }: Enclosure): EnclosureMatch {
  const index = text.slice(0, caret).lastIndexOf(left)
  if (index < 0) return NO_MATCH
  let open = 0
  let openAtCaret = -1
  for (let at = index + left.length; at < text.length; at++) {
    if (at === caret) openAtCaret = open
    if (text[at] === left[0]) open++
    if (text[at] !== right[0]) continue
    // What is being written may hold a bracket that is still open, as in "((Trip (2024".
    if (open <= openAtCaret && text.startsWith(right, at)) return { index, text: text.slice(index, at + right.length) }
    // In "((a > b) && (c > d))" the two belong to different partners: that is code.
    if (open-- === 0) return NO_MATCH
  }
  return NO_MATCH
}

/** The text between "[[" and "]]", or the like, around the caret of an editor. */
export abstract class EnclosureTarget {
  abstract readonly enclosure: Enclosure
  abstract readonly headerText: string
  readonly subActionName: string = ""
  private memoizedMatch = NO_MATCH

  constructor(readonly editor: Editor) {}

  /** While the user types in the picker, the editor has no caret: the last match holds. */
  getMatch(): EnclosureMatch {
    const { root, focused } = this.editor
    if (focused) this.memoizedMatch = findEnclosure(plainTextIn(root), getCaretInContent(root).start, this.enclosure)
    return this.memoizedMatch
  }

  getInnerText(): string {
    const { left, right } = this.enclosure
    return this.getMatch().text.slice(left.length, -right.length)
  }

  get item(): Item | undefined {
    return this.editor.item
  }

  /** Of the first bracket. */
  get box(): Box {
    const { index } = this.memoizedMatch
    if (index < 0) return new Box(0, 0, 0, 0)
    return Box.fromRect(rangeForOffsets(this.editor.root, index, index + 1).getBoundingClientRect())
  }

  get position(): Point {
    return this.box.bottom.left
  }

  valid(): boolean {
    return this.editor.root?.isConnected === true
  }

  /** Where the match stands. Nothing when the text has changed under the picker, so that no other words are replaced. */
  get range(): OffsetRange | undefined {
    const match = this.getMatch()
    const stands = match.text !== "" && this.valid() && this.editor.has(match.text, { at: match.index })
    return stands ? OffsetRange.fromMatch(match) : undefined
  }

  /** Replaces the range. It runs inside an operation batch. */
  abstract insert(item: Item, range: OffsetRange): void
}

export class LinkSearchTarget extends EnclosureTarget {
  static readonly enclosure = { left: "[[", right: "]]" }
  readonly enclosure = LinkSearchTarget.enclosure
  readonly headerText = "link to"

  insert(item: Item, range: OffsetRange): void {
    const { editor } = this
    const { end } = insertLinkTo(item, item.fullUrl, editor, range)
    editor.space(end)
    passBlank(editor.root, end)
  }
}

export class MirrorSearchTarget extends EnclosureTarget {
  static readonly enclosure = { left: "((", right: "))" }
  readonly enclosure = MirrorSearchTarget.enclosure
  readonly headerText = "mirror from"
  override readonly subActionName = "Mirror to"

  insert(item: Item, range: OffsetRange): void {
    const { editor } = this
    editor.replace(range, "")
    editor.setCaret(range.start)
    const isAlone = editor.item!.nameContentText.isBlank()
    extractUrlAndMirrorItem(editor.root, parseContentText(mirrorUrlPath(item.id)), isAlone)
  }
}
