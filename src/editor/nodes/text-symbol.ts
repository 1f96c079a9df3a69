import { DomWalker, type Place, type Side } from "./dom-walker"

/** Finds the characters around a caret or a node, also beyond the borders of elements. */
export const Symbols = {
  around({ range }: { range?: Range | undefined }): SymbolPair | undefined {
    return range && new SymbolPair(range)
  },

  aroundNode(node: Node): SymbolPair | undefined {
    // `selectNode` throws for a node without a parent, which a removed node may be.
    if (!node.isConnected) return undefined
    const range = document.createRange()
    // A text's range lies inside it, so what is added beside it stays in the same parent. Any
    // other node is enclosed from outside, and additions become its siblings.
    if (node.nodeType === Node.TEXT_NODE) range.selectNodeContents(node)
    else range.selectNode(node)
    return new SymbolPair(range)
  },
}

export class SymbolPair {
  constructor(readonly range: Range) {}

  /** The character behind the range. */
  get next(): NextSymbol | undefined {
    const { endContainer: node, endOffset: offset } = this.range
    // At offset 1 of ab the next character is b, at index 1. At offset 2 the text is used up, and
    // the search goes on behind it.
    if (node instanceof Text && offset < node.length) return new NextSymbol(this.end, node, offset)
    const found = textBeside(node, offset, "next")
    return found && NextSymbol.firstIn(found, this.end)
  }

  /** The character before the range. */
  get prev(): PrevSymbol | undefined {
    const { startContainer: node, startOffset: offset } = this.range
    if (node instanceof Text && offset > 0) return new PrevSymbol(this.start, node, offset - 1)
    const found = textBeside(node, offset, "previous")
    return found && PrevSymbol.lastIn(found, this.start)
  }

  /** The same, with stand-ins where there is no character, so that one can be put there. */
  get maybe(): { prev: MaybeSymbol; next: MaybeSymbol } {
    return { prev: this.prev ?? PrevSymbol.absentIn(this.start), next: this.next ?? NextSymbol.absentIn(this.end) }
  }

  private get start(): Range {
    return boundary(this.range, true)
  }

  private get end(): Range {
    return boundary(this.range, false)
  }
}

/** A character that may be missing. */
export interface MaybeSymbol {
  readonly exists: TextSymbol | undefined
  is(character: string): TextSymbol | undefined
  /** Puts the character there unless it already is there. */
  ensure(character: string): TextSymbol
}

/** One character of the page. Tests answer the symbol or nothing, so they can be chained. */
export class TextSymbol {
  /**
   * `s` is the character's index in `node`, in UTF-16 units, so most emoji take two symbols or
   * more.
   */
  constructor(
    /** Where it was found from: what is added beside it goes there. */
    readonly base: Range,
    readonly node: Text,
    public s: number,
  ) {}

  is(character: string): this | undefined {
    return this.when(this.toString() === character)
  }

  map(action: (symbol: this) => unknown): this {
    action(this)
    return this
  }

  /**
   * Afterwards `s` points at what followed the character, or past the end of the text, where
   * `toString` gives an empty string.
   */
  delete(): void {
    this.node.deleteData(this.s, 1)
  }

  replace(node: Node): void {
    const { range } = this
    // This leaves the range collapsed at `s`. `insertNode` then splits the text there: `node`
    // keeps what stood before the character, and the rest moves into a new text.
    range.deleteContents()
    range.insertNode(node)
  }

  get focus() {
    const collapse = (offset: number) => {
      window.getSelection()?.collapse(this.node, offset)
      return this
    }
    return { after: () => collapse(this.s + 1), before: () => collapse(this.s) }
  }

  get exists(): this {
    return this
  }

  /**
   * A `PrevSymbol` is seen from behind, so its base is the right edge and `ensure` adds after the
   * character. For a `NextSymbol` it is the other way round.
   */
  get as(): { prev: PrevSymbol; next: NextSymbol } {
    return {
      prev: new PrevSymbol(this.edge.right, this.node, this.s),
      next: new NextSymbol(this.edge.left, this.node, this.s),
    }
  }

  get prev(): PrevSymbol | undefined {
    return new SymbolPair(this.range).prev
  }

  get next(): NextSymbol | undefined {
    return new SymbolPair(this.range).next
  }

  /**
   * Throws once `s` is no longer inside the text; `prev`, `next` and `edge` depend on it too.
   */
  get range(): Range {
    const range = document.createRange()
    range.setStart(this.node, this.s)
    range.setEnd(this.node, this.s + 1)
    return range
  }

  get edge(): { left: Range; right: Range } {
    return { left: boundary(this.range, true), right: boundary(this.range, false) }
  }

  /** It is no white space: a word could lean on it. */
  get propping(): this | undefined {
    return this.when(!/[ \n\r\t\u3000]/.test(this.toString()))
  }

  /**
   * A missing neighbour doesn't prop, so the borders of the content count as free.
   */
  get standalone(): this | undefined {
    return this.when(!this.prev?.propping && !this.next?.propping)
  }

  get standaloneOrOnTheBegin(): this | undefined {
    // `first` looks at the text node alone: a slash that begins a bold element right after a
    // letter passes here, though not in `standalone`.
    return this.when(this.first || this.standalone !== undefined)
  }

  get spaced(): this | undefined {
    return this.when(!this.prev?.propping || !this.next?.propping)
  }

  get first(): boolean {
    return this.s === 0
  }

  get last(): boolean {
    return this.s === this.node.length - 1
  }

  toString(): string {
    return this.node.data[this.s] ?? ""
  }

  private when(holds: boolean): this | undefined {
    return holds ? this : undefined
  }
}

class NextSymbol extends TextSymbol implements MaybeSymbol {
  static firstIn = (node: Text, base: Range) => new NextSymbol(base, node, 0)
  static lastIn = (node: Text, base: Range) => new NextSymbol(base, node, node.length - 1)
  static absentIn = (base: Range) => new AbsentSymbol(base, NextSymbol)

  ensure(character: string): NextSymbol {
    if (this.is(character)) return this
    // The character found may be in another element. Adding at the base keeps the new one where
    // the search began.
    if (this.first) return NextSymbol.firstIn(insertText(this.base, character), this.base)
    this.node.insertData(this.s, character)
    // The insertion has pushed this symbol's character one further. With b at index 1 of ab, a
    // dash gives a-b: b moves to 2, and the returned symbol takes 1.
    this.s += 1
    return new NextSymbol(this.base, this.node, this.s - 1)
  }
}

class PrevSymbol extends TextSymbol implements MaybeSymbol {
  static firstIn = (node: Text, base: Range) => new PrevSymbol(base, node, 0)
  static lastIn = (node: Text, base: Range) => new PrevSymbol(base, node, node.length - 1)
  static absentIn = (base: Range) => new AbsentSymbol(base, PrevSymbol)

  ensure(character: string): PrevSymbol {
    if (this.is(character)) return this
    if (this.last) return PrevSymbol.firstIn(insertText(this.base, character), this.base)
    // Added behind, so this symbol's own index stays right.
    this.node.insertData(this.s + 1, character)
    return new PrevSymbol(this.base, this.node, this.s + 1)
  }
}

class AbsentSymbol implements MaybeSymbol {
  readonly exists = undefined

  constructor(
    private readonly base: Range,
    private readonly Kind: typeof NextSymbol | typeof PrevSymbol,
  ) {}

  is(): undefined {}

  ensure(character: string): TextSymbol {
    // The new text begins with the added character, so its first index fits both kinds.
    return this.Kind.firstIn(insertText(this.base, character), this.base)
  }
}

function boundary(range: Range, toStart: boolean): Range {
  // `collapse` changes the range it is called on, so it gets a copy.
  const edge = range.cloneRange()
  edge.collapse(toStart)
  return edge
}

function insertText(at: Range, text: string): Text {
  const node = document.createTextNode(text)
  // `insertNode` widens a collapsed range around what it inserts. Symbols go on using `at` as
  // their base, so only a clone is handed to it.
  const { startContainer, startOffset } = at
  // `insertNode` would split a text before its first character, and whoever holds that text would be left with nothing.
  if (startContainer instanceof Text && startOffset === 0) startContainer.before(node)
  else at.cloneRange().insertNode(node)
  return node
}

/** The nearest text beside a boundary, without leaving the editable content or an inline object. */
function textBeside(node: Node, offset: number, side: Side): Text | undefined {
  // At offset 1 of an element, child 0 comes before and child 1 after. The element itself is the
  // parent, so the walk climbs out through it when the children run out.
  const from: Place =
    node instanceof Text
      ? node
      : {
          previousSibling: node.childNodes[offset - 1] ?? null,
          nextSibling: node.childNodes[offset] ?? null,
          parentNode: node,
        }
  // The limit is asked only on the way up: the walk may go down into an inline object, but not out
  // of one.
  const walker = new DomWalker(from, isEditingBorder)
  // Empty texts are passed over, so the first and last index of a found text always hold a
  // character.
  const isText = (found: Node) => found instanceof Text && found.length > 0
  return (side === "next" ? walker.forward(isText) : walker.backward(isText)) as Text | undefined
}

/**
 * The attribute's value doesn't matter as long as it isn't empty: "false" on an inline object
 * stops the climb just as "true" does.
 */
const isEditingBorder = (node: Node) =>
  node instanceof Element && (node.classList.contains("content") || Boolean(node.getAttribute("contenteditable")))
