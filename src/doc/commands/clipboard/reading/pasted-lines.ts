import { ContentText } from "../../../text/content-text"
import { type Inherited, TextCollector } from "../../../text/markup/collect-text"
import { escapeMarkupText } from "../../../text/markup/escape-text"

type Piece = { text: string; attributes: Inherited; preserved: boolean } | "line"

/** The text between two list elements, on its way to becoming lines. */
export class PastedLines {
  private pieces: Piece[] = []
  private isFormatted = false

  /** White space counts once, as on a page, unless it is preserved. */
  addText(text: string, attributes: Inherited, preserved: boolean): void {
    let shown = text
    if (!preserved) {
      shown = text.replace(/[ \t\n\r\f]+/g, " ")
      if (shown.startsWith(" ") && this.endsBlank()) shown = shown.slice(1)
    }
    if (!shown) return
    this.pieces.push({ text: shown, attributes, preserved })
    if (Object.keys(attributes).length && shown.trim()) this.isFormatted = true
  }

  /** Sets off the next text, unless there is a blank between or a comma and the like goes on. */
  endWord(next: string): void {
    const last = this.pieces.at(-1)
    if (typeof last === "object" && !/\s$/.test(last.text) && !/^[\s\p{Pe}\p{Pf}!',.:;?]/u.test(next))
      this.addText(" ", {}, false)
  }

  /** Sets off the next cell of a row from what the row holds so far. */
  endCell(): void {
    if (this.trimEnd()) this.addText("\t", {}, true)
  }

  /** The border of a block. */
  endLine(): void {
    if (this.trimEnd()) this.pieces.push("line")
  }

  /** As the end of a block, but a second one makes an empty line. */
  addBreak(): void {
    this.trimEnd()
    this.pieces.push("line")
  }

  /** Answers the lines so far, as markup, and begins anew. */
  take(withEmptyLines: boolean): string[] {
    this.trimEnd()
    const { pieces, isFormatted } = this
    if (!pieces.length) return []
    this.pieces = []
    this.isFormatted = false
    const lines = isFormatted ? formattedLines(pieces) : plainLines(pieces)
    return withEmptyLines ? lines : lines.filter(line => line.trim())
  }

  /** Whether the current line has text. */
  get isOpen(): boolean {
    return typeof this.pieces.at(-1) === "object"
  }

  private endsBlank(): boolean {
    const last = this.pieces.at(-1)
    return typeof last !== "object" || /[ \t]$/.test(last.text)
  }

  /** Takes off the blank that nobody sees at the end of a line. Answers whether a line is open. */
  private trimEnd(): boolean {
    const last = this.pieces.at(-1)
    if (typeof last !== "object") return false
    if (last.preserved || !last.text.endsWith(" ")) return true
    if (last.text === " ") this.pieces.pop()
    else last.text = last.text.slice(0, -1)
    return this.isOpen
  }
}

function plainLines(pieces: Piece[]): string[] {
  const text = pieces.map(piece => (typeof piece === "object" ? piece.text : "\n")).join("")
  return splitLines(text).map(escapeMarkupText)
}

/** Each line by itself: the parts of one long text would each have to look through the formats of all. */
function formattedLines(pieces: Piece[]): string[] {
  const lines = [new TextCollector()]
  for (const piece of pieces) {
    const { text, attributes } = piece === "line" ? { text: "\n", attributes: {} } : piece
    const [first = "", ...others] = text.split("\n")
    lines.at(-1)!.add(first, attributes)
    for (const other of others) {
      lines.push(new TextCollector())
      lines.at(-1)!.add(other, attributes)
    }
  }
  const texts = lines.map(line => new ContentText(line.finish(), false, false).getText())
  return splitLines(texts.join("\n"))
}

/** A final line feed adds no empty line. */
export function splitLines(text: string): string[] {
  const lines = text.split("\n")
  if (lines.at(-1) === "") lines.pop()
  return lines
}

/** For comparisons: programs write the blanks of one text in their own ways. */
export const withoutBlanks = (text: string) => text.replace(/\s/g, "")
