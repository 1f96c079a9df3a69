import type { AttributeValue } from "../../attribute-registry"
import { ContentText } from "../../content-text"
import { TextCollector } from "../../markup/collect-text"
import { escapeMarkupText } from "../../markup/escape-text"
import type { PastedItem } from "../pasted-item"

type Attributes = Record<number, AttributeValue>
type Piece = { text: string; attributes: Attributes } | "line" | "soft"

/** The text between two list elements, on its way to becoming lines. */
export class PastedLines {
  private pieces: Piece[] = []
  private isFormatted = false

  /** White space counts once, as on a page, unless it is preserved. */
  addText(text: string, attributes: Attributes, preserved: boolean): void {
    let shown = text
    if (!preserved) {
      shown = text.replace(/[ \t\n\r\f]+/g, " ")
      if (shown.startsWith(" ") && this.endsBlank()) shown = shown.slice(1)
    }
    if (!shown) return
    this.pieces.push({ text: shown, attributes })
    for (const _ in attributes) this.isFormatted ||= shown.trim() !== ""
  }

  /** A border that always parts two lines. */
  endLine(): void {
    if (this.hasOpenLine()) this.pieces.push("line")
  }

  /** A border that parts the lines of plain text. In formatted text it is a blank. */
  addSoftBreak(isElement = false): void {
    if (isElement || this.hasOpenLine()) this.pieces.push("soft")
  }

  /** Answers the lines so far and begins anew. */
  take(includeEmptyLines: boolean): PastedItem[] {
    const { pieces, isFormatted } = this
    if (!pieces.length) return []
    this.pieces = []
    this.isFormatted = false
    const lines = isFormatted ? formattedLines(pieces) : plainLines(pieces)
    return lines.filter(line => includeEmptyLines || line.trim()).map(name => ({ name }))
  }

  private hasOpenLine(): boolean {
    return typeof this.pieces.at(-1) === "object"
  }

  private endsBlank(): boolean {
    const last = this.pieces.at(-1)
    return typeof last !== "object" || /\s$/.test(last.text)
  }
}

function plainLines(pieces: Piece[]): string[] {
  const text = pieces.map(piece => (typeof piece === "object" ? piece.text : "\n")).join("")
  return splitLines(text).map(escapeMarkupText)
}

function formattedLines(pieces: Piece[]): string[] {
  const collector = new TextCollector()
  let endsBlank = true
  for (const [index, piece] of pieces.entries()) {
    const isLast = index === pieces.length - 1
    if (typeof piece === "object") {
      collector.add(piece.text, piece.attributes)
      endsBlank = /\s$/.test(piece.text)
    } else if (piece === "line") {
      collector.add("\n", {})
      endsBlank = true
    } else if (!endsBlank && !isLast) {
      collector.add(" ", {})
      endsBlank = true
    }
  }
  const text = new ContentText(collector.finish(), false, false)
  return text.getLines().map(line => line.getText())
}

/** A final line feed adds no empty line. */
export function splitLines(text: string): string[] {
  const lines = text.split("\n")
  if (lines.at(-1) === "") lines.pop()
  return lines
}
