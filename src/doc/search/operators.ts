/*
 * Registers the node classes behind search tokens that test an item's completion, sharing, layout,
 * note, change times and text formats, and reports which operator families a query uses. Three
 * factories build most of the classes by closing over a token and a test, a comparator or a
 * format. A class that needs more than its factory offers extends the result and overrides single
 * methods. The classes for dates are not built here but fetched from the service registry under
 * the keys declared below.
 */
import type { Provider } from "../../metal/app"
import { ioc } from "../../metal/registries"
import { trackAppEvent } from "../../org/bookkeeper"
import type { IconName } from "../../org/kit/icons/icon"
import { watchAppState } from "../../org/state/store"
import { getUserId } from "../../org/user/user-readers"
import type { Item } from "../classes/item"
import { isFeatureOn } from "../features/feature"
import { type AttributeIds, AttributeType } from "../text/attribute-registry"
import { searchAutocompleteOption } from "./query/autocomplete"
import {
  AttributeMatchNode,
  ContentTimeComparisonNode,
  type MatchResult,
  MetaMatchNode,
  type SearchQueryNodeClass,
} from "./query/nodes"
import { addSearchQueryNode } from "./query/registry"

declare module "../../metal/keys" {
  interface Services {
    "date:past-date-search-query": SearchQueryNodeClass
    "date:future-date-search-query": SearchQueryNodeClass
    "date:strict-date-search-query": SearchQueryNodeClass
    "date:strict-date-before-search-query": SearchQueryNodeClass
    "date:strict-date-after-search-query": SearchQueryNodeClass
    "date:date-search-query": SearchQueryNodeClass
  }
}

/** The operators that test an item's state, its times and its plain formats. */
const searchOperatorsProvider: Provider = {
  name: "doc/search/operators",

  register() {
    addSearchQueryNode("is:complete", () => IsCompleteQueryNode)
    addSearchQueryNode("is:shared", () => IsSharedQueryNode)
    addSearchQueryNode("is:shared-with-me", () => SharedWithMeQueryNode)
    addSearchQueryNode("is:mirror", () => IsMirrorQueryNode)
    addSearchQueryNode("is:backlink", () => IsBacklinkQueryNode)
    addSearchQueryNode("is:todo", () => IsTodoQueryNode)
    addSearchQueryNode("is:h1", () => IsH1QueryNode)
    addSearchQueryNode("is:h2", () => IsH2QueryNode)
    addSearchQueryNode("is:paragraph", () => IsParagraphQueryNode)
    addSearchQueryNode("has:note", () => HasNoteQueryNode)
    addSearchQueryNode("changed:", () => ChangedQueryNode)
    addSearchQueryNode("completed:", () => CompletedQueryNode)
    addSearchQueryNode("last-changed-since:", () => LastChangedSinceQueryNode)
    addSearchQueryNode("last-changed-before:", () => LastChangedBeforeQueryNode)
    addSearchQueryNode("completed-since:", () => CompletedSinceQueryNode)
    addSearchQueryNode("changed-by:", () => ChangedByQueryNode)
    // The date classes are looked up when the function is called, not while this provider
    // registers, so their services may be registered later than this.
    addSearchQueryNode("date:past", () => ioc.maybe("date:past-date-search-query"))
    addSearchQueryNode("date:future", () => ioc.maybe("date:future-date-search-query"))
    addSearchQueryNode("date:", () => ioc.maybe("date:strict-date-search-query"))
    addSearchQueryNode("date-before:", () => ioc.maybe("date:strict-date-before-search-query"))
    addSearchQueryNode("date-after:", () => ioc.maybe("date:strict-date-after-search-query"))
    addSearchQueryNode("date words", () => ioc.maybe("date:date-search-query"))
    addSearchQueryNode("text:bold", () => BoldQueryNode)
    addSearchQueryNode("text:italic", () => ItalicQueryNode)
    addSearchQueryNode("text:underline", () => UnderlineQueryNode)

    watchAppState(state => state.searchQuery, trackOperators)
  },
}

export default searchOperatorsProvider

interface StateOperator {
  /** The token as it is suggested. */
  token: string
  /** Another token that means the same. */
  alias?: string
  icon: IconName
  order?: number
  test(item: Item): boolean
}

/** The class of an operator without a value. */
export function stateOperator({ token, alias, icon, order, test }: StateOperator) {
  // "is:complete" splits into the family "is" and the label "complete", which are suggested as
  // "is:" followed by "complete".
  const [family, label = ""] = token.split(":")
  return class extends MetaMatchNode {
    static override readonly pattern: string = token

    static override get autocompleteOptions() {
      return [searchAutocompleteOption(`${family}:`, label, icon, order)]
    }

    static override matchesToken(typed: string): boolean {
      // Only the whole token matches, so "is:shared" doesn't also take "is:shared-with-me".
      // Without an alias the second comparison is with undefined, which no typed string equals.
      return typed === token || typed === alias
    }

    override matches(item: Item): MatchResult {
      return this._generateMetaMatchResult(test(item))
    }
  }
}

class IsCompleteQueryNode extends stateOperator({
  token: "is:complete",
  icon: "check",
  test: item => item.isCompleted,
}) {
  override shouldRevealMatchingCompletedItems(): boolean {
    return true
  }

  override hasSearchTypeValue(item: Item): boolean {
    // Only the ancestors count here: a completed item below another completed one yields false,
    // the topmost completed one yields true.
    return !item.getAncestors().some(above => above.isCompleted)
  }
}

const isInAddedTree = (item: Item) => item.getAncestors().some(above => above.isAddedSubtreePlaceholder())

const IsSharedQueryNode = stateOperator({
  token: "is:shared",
  icon: "inbox-out",
  // An item with `sharedInfo` matches either this or "is:shared-with-me", never both: being an
  // added placeholder, or standing below one, decides which. Change the two tests together.
  test: item => Boolean(item.sharedInfo) && !item.isAddedSubtreePlaceholder() && !isInAddedTree(item),
})

const SharedWithMeQueryNode = stateOperator({
  token: "is:shared-with-me",
  alias: "is:embedded",
  icon: "inbox-in",
  // A placeholder matches even without `sharedInfo`; an item below one needs it.
  test: item => item.isAddedSubtreePlaceholder() || (Boolean(item.sharedInfo) && isInAddedTree(item)),
})

class IsMirrorQueryNode extends stateOperator({
  token: "is:mirror",
  icon: "diamond",
  // Backlinks are excluded even if they are mirror roots, so no item matches both "is:mirror" and
  // "is:backlink".
  test: item => Boolean(item.identity.mirroringMetadata?.isMirrorRoot) && !item.isBacklink,
}) {
  override includesMirrors(): boolean {
    return true
  }
}

class IsBacklinkQueryNode extends stateOperator({ token: "is:backlink", icon: "link", test: item => item.isBacklink }) {
  static override isAvailable(): boolean {
    // The operator is registered in any case; the feature is asked for anew at each call.
    return isFeatureOn("bdl")
  }

  override includesMirrors(): boolean {
    return true
  }
}

const IsTodoQueryNode = stateOperator({
  token: "is:todo",
  icon: "list-check",
  test: ({ metadata }) => metadata.layoutMode === "check" || metadata.layoutMode === "todo",
})

/** Older items keep their type in `fmt`. */
const hasType = (type: string) => (item: Item) => item.metadata.fmt === type || item.metadata.layoutMode === type

const IsH1QueryNode = stateOperator({ token: "is:h1", icon: "h1", test: hasType("h1") })

class IsH2QueryNode extends stateOperator({ token: "is:h2", alias: "text:h2", icon: "h2", test: hasType("h2") }) {
  /**
   * Replaces only the pattern. Matching and suggestions use the token given to the factory, so
   * both "is:h2" and "text:h2" match and "is:h2" is what is suggested.
   */
  static override readonly pattern = "text:h2"
}

const IsParagraphQueryNode = stateOperator({ token: "is:paragraph", icon: "paragraph", test: hasType("p") })

// A note that was emptied stays in the item's record.
const HasNoteQueryNode = stateOperator({ token: "has:note", icon: "pencil", order: 1, test: item => item.note !== "" })

type Comparator = (item: Item, clientTimestamp: number) => boolean

/**
 * The bound itself belongs to "since" and not to "before", so for one time each item falls on
 * exactly one side.
 */
const changedSince: Comparator = (item, time) => item.lastModified >= time
const changedBefore: Comparator = (item, time) => item.lastModified < time
/**
 * `completed` is false or a time. Without the first check, false would be compared as 0 and pass
 * for any bound of 0 or less.
 */
const completedSince: Comparator = ({ completed }, time) => completed !== false && completed >= time

/** "7d" and "12h" are days and hours ago, any other number is minutes. */
function relativeTimeToTimestamp(value: string): number {
  // Text without a leading number and negative amounts become 0, which means now. Fractions are
  // cut off: "1.5h" is one hour.
  const amount = Math.max(0, Number.parseInt(value, 10) || 0)
  const minutes = value.endsWith("d") ? 1440 : value.endsWith("h") ? 60 : 1
  // "7d" gives 7 * 1440 * 60,000 = 604,800,000 ms before now, "12h" gives 43,200,000 and "30"
  // gives 1,800,000.
  return Date.now() - amount * minutes * 60_000
}

/**
 * Without `read`, the typed value goes to the base class as it is. With `relativeTimeToTimestamp`
 * it becomes a number in the constructor, so the bound is fixed when the node is made and doesn't
 * move while items are tested.
 */
function timeOperator(pattern: string, comparator: Comparator, read = (value: string): string | number => value) {
  return class extends ContentTimeComparisonNode {
    static override readonly pattern = pattern

    constructor(value: string) {
      super(read(value), comparator)
    }
  }
}

class ChangedQueryNode extends timeOperator("last-changed", changedSince, relativeTimeToTimestamp) {
  static override matchesToken(token: string): boolean {
    // Takes "changed:" and "last-changed:". The colon right after the word keeps out
    // "changed-by:", "last-changed-since:" and "last-changed-before:", which have classes of their
    // own.
    return /^(last-)?changed:/.test(token)
  }

  override includesAnnotations(): boolean {
    return true
  }
}

/**
 * Takes an amount of time back from now, while "completed-since:" below hands its value on unread.
 * Both use the same comparator.
 */
const CompletedQueryNode = timeOperator("completed:", completedSince, relativeTimeToTimestamp)
const LastChangedSinceQueryNode = timeOperator("last-changed-since:", changedSince)
const LastChangedBeforeQueryNode = timeOperator("last-changed-before:", changedBefore)
const CompletedSinceQueryNode = timeOperator("completed-since:", completedSince)

class ChangedByQueryNode extends MetaMatchNode {
  private readonly myId = getUserId()

  constructor(private readonly who: string) {
    super()
  }

  static override matchesToken(token: string): boolean {
    return /^(last-)?changed-by:/.test(token)
  }

  override matches(item: Item): MatchResult {
    // The item's last editor is reduced to "me" or "others" and compared with the operator's
    // value, so any other value matches no item.
    return this._generateMetaMatchResult(this.who === (item.lastModifiedByUserId === this.myId ? "me" : "others"))
  }

  override includesAnnotations(): boolean {
    return true
  }
}

/** The class of "text:" with the name of a format. */
export function formatOperator(name: string, kind: keyof AttributeIds, icon: IconName, order: number) {
  return class extends AttributeMatchNode {
    static override readonly pattern = `text:${name}`

    constructor() {
      // The attribute's id is read when a node is made, not when the class is defined.
      super(AttributeType[kind])
    }

    static override get autocompleteOptions() {
      return [searchAutocompleteOption("text:", name, icon, order)]
    }
  }
}

const BoldQueryNode = formatOperator("bold", "Bold", "bold", 3)
const ItalicQueryNode = formatOperator("italic", "Italic", "italic", 3)
const UnderlineQueryNode = formatOperator("underline", "Underline", "underline", 3)

function trackOperators(query: string) {
  for (const family of ["Text", "Highlight", "Is", "Has"]) {
    if (query.toLowerCase().includes(`${family.toLowerCase()}:`)) trackAppEvent(`Search Operators: ${family} applied`)
  }
}
