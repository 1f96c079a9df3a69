import type { SearchQueryNodeClass } from "./nodes"
import { QuotedStringNode } from "./text-nodes"

/**
 * The order is part of the language: the first class that accepts a token gets it, so one that accepts much ("text:",
 * "date:") stands after those it would hide. Suggestions of equal rank are listed in this order too.
 */
const OPERATOR_ORDER = [
  "is:complete",
  "is:shared",
  "is:shared-with-me",
  "is:mirror",
  "is:backlink",
  "is:todo",
  "is:h1",
  "is:h2",
  "is:paragraph",
  "has:note",
  "changed:",
  "completed:",
  "last-changed-since:",
  "last-changed-before:",
  "completed-since:",
  "changed-by:",
  "date:past",
  "date:future",
  "date:",
  "date-before:",
  "date-after:",
  "date words",
  "text:bold",
  "text:italic",
  "text:underline",
  "text:colored",
  "text:highlighted",
  "text:",
  "highlight:",
  "has:file",
  "has:image",
  "has:video",
  "has:tweet",
  "is:unread",
  "@:",
] as const

export type OperatorName = (typeof OPERATOR_ORDER)[number]

const factories = new Map<OperatorName, () => SearchQueryNodeClass | undefined>()

/** Adds an operator to the query language. The factory is asked anew for every query. */
export function addSearchQueryNode(name: OperatorName, factory: () => SearchQueryNodeClass | undefined): void {
  factories.set(name, factory)
}

/** The classes that are available now, in the order in which they are offered a token. */
export function searchQueryNodes(): SearchQueryNodeClass[] {
  const operators = OPERATOR_ORDER.flatMap(name => factories.get(name)?.() ?? [])
  return [QuotedStringNode, ...operators.filter(operator => operator.isAvailable())]
}
