import type { Item } from "../../classes/item"
import type { AttrString } from "../../text/attr-string"
import type { ContentText, OffsetRange } from "../../text/content-text"
import type { ProjectTree } from "../../trees/project-tree"
import type { AutocompleteOption, SearchHelperMenuName } from "./autocomplete"

export interface MatchResult {
  readonly matches: boolean
  readonly nameMatches: boolean
  readonly noteMatches: boolean
  /** Something other than the text matched: an operator. */
  readonly metaMatches: boolean
}

export const NO_MATCH: MatchResult = { matches: false, nameMatches: false, noteMatches: false, metaMatches: false }
const PLAIN_MATCH: MatchResult = { ...NO_MATCH, matches: true }
const META_MATCH: MatchResult = { ...PLAIN_MATCH, metaMatches: true }

/** What the parser and the operator autocomplete need of a class of nodes. */
export type SearchQueryNodeClass = Omit<typeof SearchQueryNode, "prototype"> & (new (value: string) => SearchQueryNode)

/** One condition of a query. The statics tell the parser which tokens the class takes. */
export class SearchQueryNode {
  static readonly pattern: string = ""
  static readonly searchHelperMenu: SearchHelperMenuName = "searchOperators"
  /** The class claims ordinary words, such as "march". Unless negated, they also match as text. */
  static readonly alsoMatchesAsWords: boolean = false

  static get autocompleteOptions(): readonly AutocompleteOption[] {
    return []
  }

  static isAvailable(): boolean {
    return true
  }

  /** Claims the start of the remaining text as one token, which may then hold blanks. */
  static parseToken(_rest: string): string | undefined {
    return undefined
  }

  /** The token is in lower case, without its "-". */
  static matchesToken(token: string): boolean {
    return this.pattern !== "" && token.startsWith(this.pattern)
  }

  pattern(): string {
    return (this.constructor as typeof SearchQueryNode).pattern
  }

  matches(_item: Item): MatchResult {
    return NO_MATCH
  }

  /** What to highlight. Ranges may overlap and come in any order. */
  getMatchingRanges(_string: AttrString): OffsetRange[] {
    return []
  }

  /**
   * Every match has one of these texts in its plain name or note, in any case: the tree search passes over most items
   * by that alone. An empty list stands for nodes that only match markup, undefined for any item.
   */
  clues(): string[] | undefined {
    return undefined
  }

  isEmpty(): boolean {
    return false
  }

  /** Whether the item has any value of the kind that the node tests. Without one the negated node doesn't match either. */
  hasSearchTypeValue(_item: Item): boolean {
    return true
  }

  canMetaMatch(): boolean {
    return false
  }

  /** The node looks for mirrors themselves, so the search leaves out the items inside them. */
  includesMirrors(): boolean {
    return false
  }

  shouldRevealMatchingCompletedItems(): boolean {
    return false
  }

  /** Results show what was changed in them. */
  includesAnnotations(): boolean {
    return false
  }
}

/** The base of operators: they test an item's state, not its words. */
export class MetaMatchNode extends SearchQueryNode {
  override canMetaMatch(): boolean {
    return true
  }

  protected _generateMetaMatchResult(matches: boolean): MatchResult {
    return matches ? META_MATCH : NO_MATCH
  }
}

/** Matches items whose name or note has a format, with any value or with the given number. */
export class AttributeMatchNode extends MetaMatchNode {
  constructor(
    readonly attribute: number,
    readonly attrValue: string | number = "any",
  ) {
    super()
  }

  override matches(item: Item): MatchResult {
    // Reading the formats of every item would cost more than all the rest of a search.
    return this._generateMetaMatchResult(
      (item.name.includes("<") && this.isIn(item.nameContentText)) ||
        (item.note.includes("<") && this.isIn(item.noteContentText)),
    )
  }

  override clues(): string[] {
    return []
  }

  private isIn({ string }: ContentText): boolean {
    return string.containsAttribute(
      ({ attribute, value }) =>
        attribute === this.attribute && (this.attrValue === "any" || value === Number(this.attrValue)),
    )
  }
}

/** The base of operators whose value is a moment: milliseconds, or a text such as "12/24/2030@18:00". */
export class TimeComparisonNode extends MetaMatchNode {
  timestamp: number
  hasInvalidValue: boolean
  private readonly treeIdToClientTimestampMap = new Map<string, number>()

  constructor(value: string | number) {
    super()
    const moment = typeof value === "number" ? value : readMoment(value)
    this.timestamp = moment ?? 0
    this.hasInvalidValue = moment === undefined
  }

  /** The present in each form that a value may take. */
  static get strictAutocompleteValues(): string[] {
    const now = new Date()
    const two = (number: number) => String(number).padStart(2, "0")
    const day = `${two(now.getMonth() + 1)}/${two(now.getDate())}`
    return [day, `${day}@${two(now.getHours())}:${two(now.getMinutes())}`, `${day}/${now.getFullYear()}`]
  }

  protected _getClientTimestampForProjectTree(tree: ProjectTree): number {
    if (!this.timestamp) return 0
    let converted = this.treeIdToClientTimestampMap.get(tree.treeId)
    if (converted === undefined) {
      converted = tree.getClientTimestampForTimestamp(this.timestamp)
      this.treeIdToClientTimestampMap.set(tree.treeId, converted)
    }
    return converted
  }
}

/** Compares one of an item's times with the moment. Each tree counts time from a day of its own. */
export class ContentTimeComparisonNode extends TimeComparisonNode {
  constructor(
    value: string | number,
    private readonly comparator: (item: Item, clientTimestamp: number) => boolean,
  ) {
    super(value)
  }

  override matches(item: Item): MatchResult {
    const tree = item.toSource().projectTree
    if (this.hasInvalidValue || !tree) return NO_MATCH
    return this._generateMetaMatchResult(this.comparator(item, this._getClientTimestampForProjectTree(tree)))
  }
}

abstract class GroupNode extends SearchQueryNode {
  constructor(readonly children: readonly SearchQueryNode[]) {
    super()
  }

  override getMatchingRanges(string: AttrString): OffsetRange[] {
    return this.children.flatMap(child => child.getMatchingRanges(string))
  }

  override isEmpty(): boolean {
    return this.children.every(child => child.isEmpty())
  }

  override canMetaMatch(): boolean {
    return this.children.some(child => child.canMetaMatch())
  }

  override includesMirrors(): boolean {
    return this.children.some(child => child.includesMirrors())
  }

  override shouldRevealMatchingCompletedItems(): boolean {
    return this.children.some(child => child.shouldRevealMatchingCompletedItems())
  }
}

export class AndNode extends GroupNode {
  override matches(item: Item): MatchResult {
    let all = PLAIN_MATCH
    for (const child of this.children) {
      const result = child.matches(item)
      if (!result.matches) return NO_MATCH
      all = either(all, result)
    }
    return all
  }

  /** All children have to match, so the clues of one suffice. The longer a text, the fewer items hold it. */
  override clues(): string[] | undefined {
    const shortest = (clues: string[]) => Math.min(...clues.map(clue => clue.length))
    let best: string[] | undefined
    for (const child of this.children) {
      const clues = child.clues()
      if (clues && (!best || shortest(clues) > shortest(best))) best = clues
    }
    return best
  }

  override includesAnnotations(): boolean {
    return this.children.some(child => child.includesAnnotations())
  }
}

export class OrNode extends GroupNode {
  override matches(item: Item): MatchResult {
    let any = NO_MATCH
    for (const child of this.children) any = either(any, child.matches(item))
    return any
  }

  override clues(): string[] | undefined {
    const all = this.children.map(child => child.clues())
    return all.every(clues => clues !== undefined) ? all.flat() : undefined
  }
}

export class NotNode extends GroupNode {
  constructor(readonly child: SearchQueryNode) {
    super([child])
  }

  override matches(item: Item): MatchResult {
    if (this.child.matches(item).matches || !this.child.hasSearchTypeValue(item)) return NO_MATCH
    return this.child.canMetaMatch() ? META_MATCH : PLAIN_MATCH
  }

  override getMatchingRanges(): OffsetRange[] {
    return []
  }
}

function either(a: MatchResult, b: MatchResult): MatchResult {
  if (!b.matches) return a
  if (a === NO_MATCH || a === PLAIN_MATCH) return b
  return {
    matches: true,
    nameMatches: a.nameMatches || b.nameMatches,
    noteMatches: a.noteMatches || b.noteMatches,
    metaMatches: a.metaMatches || b.metaMatches,
  }
}

const MOMENT = /^(\d{1,2})\/(\d{1,2})(?:\/(\d{4}))?(?:@(\d{2}):(\d{2})(?::(\d{2}))?)?$/

/** In local time. A day past the month's end rolls over into the next month. */
function readMoment(text: string): number | undefined {
  const fields = MOMENT.exec(text)?.map(field => (field === undefined ? undefined : Number(field)))
  if (!fields) return undefined
  const date = new Date()
  const [, month = 0, day = 0, year = date.getFullYear(), hour = 0, minute = 0, second = 0] = fields
  if (month < 1 || month > 12 || day < 1 || day > 31 || year < 1) return undefined
  if (hour > 23 || minute > 59 || second > 59) return undefined
  // The constructor would read the years below 100 as 1900 and later.
  date.setFullYear(year, month - 1, day)
  return date.setHours(hour, minute, second, 0)
}
