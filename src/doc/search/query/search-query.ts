import { foldDiacritics } from "../../../org/text/fold-diacritics"
import { escapeRegExp } from "../../../org/text/query-words"
import type { Item } from "../../classes/item"
import type { AttrString } from "../../text/attr-string"
import type { OffsetRange } from "../../text/content-text"
import { AndNode, type MatchResult, NotNode, OrNode, type SearchQueryNode, type SearchQueryNodeClass } from "./nodes"
import { searchQueryNodes } from "./registry"
import { TermNode, TextualMatchNode } from "./text-nodes"

/** Any text is a query. Its tokens must all match, "OR" parts alternatives, and "-" negates a token. */
export class SearchQuery {
  readonly matchString: string
  /** One for each token, in their order. */
  readonly queryNodes: readonly SearchQueryNode[]
  readonly rootNode: SearchQueryNode
  /** Hits the stored name or note of every item that matches, and of few others: the rest needn't be tested. */
  readonly sieve: RegExp | undefined
  /** No operator, and nothing negated. */
  readonly hasOnlyWords: boolean
  /** For a query of words alone: does the same for plain texts without accents. */
  readonly wordSieve: RegExp | undefined
  // These two are asked for every item.
  private readonly revealsCompleted: boolean
  private readonly seeksMirrors: boolean

  constructor(readonly displayString: string) {
    this.matchString = foldDiacritics(displayString)
    const { nodes, root } = parse(this.matchString)
    this.queryNodes = nodes
    this.rootNode = root
    this.hasOnlyWords = nodes.every(node => node instanceof TextualMatchNode)
    const clues = patternsFor(root.clues())
    this.sieve = clues && new RegExp([HIDING, ...clues].join("|"), "i")
    this.wordSieve = clues && this.hasOnlyWords ? new RegExp(clues.join("|"), "iu") : undefined
    this.revealsCompleted = root.shouldRevealMatchingCompletedItems()
    this.seeksMirrors = root.includesMirrors()
  }

  getDisplayString(): string {
    return this.displayString
  }

  matches(item: Item): MatchResult {
    return this.rootNode.matches(item)
  }

  getMatchingRanges(string: AttrString): OffsetRange[] {
    return this.rootNode.getMatchingRanges(string)
  }

  isEmpty(): boolean {
    return this.rootNode.isEmpty()
  }

  includesMirrors(): boolean {
    return this.seeksMirrors
  }

  includesAnnotations(): boolean {
    return this.rootNode.includesAnnotations()
  }

  shouldRevealMatchingCompletedItems(): boolean {
    return this.revealsCompleted
  }
}

function parse(text: string): { nodes: SearchQueryNode[]; root: SearchQueryNode } {
  const classes = searchQueryNodes()
  const tokens = tokenize(text, classes)
  const isFinished = /\s$/.test(text)
  const nodes: SearchQueryNode[] = []
  const groups: SearchQueryNode[][] = [[]]
  for (const [place, written] of tokens.entries()) {
    if (written === "OR") {
      groups.push([])
      continue
    }
    const isNegated = written.startsWith("-")
    const token = written.slice(isNegated ? 1 : 0).toLowerCase()
    if (token === "" || token === '""') continue

    const isPrefix = !isFinished && place === tokens.length - 1
    const Node = classes.find(each => each.matchesToken(token))
    // The colon in ordinary words, such as "5:30pm", follows no operator.
    const plain = Node ? new Node(Node.alsoMatchesAsWords ? token : valueIn(token)) : new TermNode(token, isPrefix)
    const node = isNegated ? new NotNode(plain) : plain
    nodes.push(node)
    groups.at(-1)!.push(Node?.alsoMatchesAsWords && !isNegated ? new OrNode([node, wordsNode(token, isPrefix)]) : node)
  }
  const alternatives = groups.filter(group => group.length).map(allOf)
  return { nodes, root: alternatives.length > 1 ? new OrNode(alternatives) : (alternatives[0] ?? new AndNode([])) }
}

function tokenize(text: string, classes: SearchQueryNodeClass[]): string[] {
  const claim = (rest: string) => {
    for (const Node of classes) {
      const token = Node.parseToken(rest)
      if (token) return token
    }
    return /^\S+/.exec(rest)![0]
  }
  const tokens: string[] = []
  for (let rest = text.trim(); rest; rest = rest.slice(tokens.at(-1)!.length).trimStart()) tokens.push(claim(rest))
  return tokens
}

const valueIn = (token: string) => (token.startsWith('"') ? token : token.slice(token.indexOf(":") + 1))

const allOf = (nodes: SearchQueryNode[]) => (nodes.length === 1 ? nodes[0]! : new AndNode(nodes))

function wordsNode(token: string, endsInPrefix: boolean): SearchQueryNode {
  const words = token.trim().split(/\s+/)
  return allOf(words.map((word, place) => new TermNode(word, endsInPrefix && place === words.length - 1)))
}

const MOST_CLUES = 8
const LONGEST_CLUE = 20
/** Texts with markup or accents always pass, since these may hide a clue. */
const HIDING = "[<&\\u00b5-\\uffff]"

function patternsFor(clues: string[] | undefined): string[] | undefined {
  if (!clues || clues.length > MOST_CLUES) return undefined
  return clues.map(clue => escapeRegExp([...clue].slice(0, LONGEST_CLUE).join("")))
}
