import { getAppState } from "../../../org/state/store"
import { plainText } from "../../../org/text/plain-text"
import { lowerCase, QueryWords } from "../../../org/text/query-words"
import type { Reference } from "../../classes/reference"
import { Location } from "../../commands/location/location"
import {
  findProjectIdByTruncatedProjectIdGlobally,
  findProjectReferenceByProjectIdGlobally,
} from "../../lookups/find-items"
import { AttrString } from "../../text/attr-string"
import { AttributeType } from "../../text/attribute-registry"
import { toMarkup } from "../../text/markup/write-markup"

/** A page that jump-to, move-to or "[[" offers for a query. */
export class SearchResultEntry {
  constructor(
    /** The plain name as markup, with the matched words bold and underlined. */
    readonly name: string,
    /** The plain name. */
    readonly text: string,
    readonly location: Location,
    /** The location's own query, marked like the name; "" without one. */
    readonly search = "",
  ) {}

  /** The entry for an item, if it is still there and matches all words of the query. */
  static byId(query: string, id: string): SearchResultEntry | undefined {
    const reference = findProjectReferenceByProjectIdGlobally(id)
    return reference ? match(query, reference) : undefined
  }

  /** A starred search also matches by its own query. */
  static byStarredLocation(query: string, location: Location): SearchResultEntry | undefined {
    const reference = location.toProjectReference()
    return reference ? match(query, reference, location) : undefined
  }
}

/** The plain text of a name or note. A link to an item is left out: its words are that item's, not this one's. */
export function ownPlainText(markup: string): string {
  if (!markup.includes("<a ")) return plainText(markup)
  return plainText(
    markup.replace(/<a href="[^"#]*#\/([^"]*)"[^>]*>.*?<\/a>/gs, (link, shortId: string) =>
      findProjectIdByTruncatedProjectIdGlobally(shortId) ? "" : link,
    ),
  )
}

/** All words must stand in one field: the name, the note or the location's search. */
function match(query: string, reference: Reference, location?: Location): SearchResultEntry | undefined {
  const item = reference.getItem()
  if (!item) return undefined
  const words = expressionsOf(query)
  const holdsAll = (field: string) => {
    const text = lowerCase(field)
    return words.length > 0 && words.every(word => text.search(word) >= 0)
  }
  const text = ownPlainText(item.name)
  const search = location?.getSearchString() ?? ""
  const inName = holdsAll(text)
  const inSearch = search !== "" && holdsAll(search)
  if (query && !inName && !inSearch && !holdsAll(ownPlainText(item.note))) return undefined
  if (!getAppState().showCompleted && reference.isWithinCompleted()) return undefined

  const place = location ?? Location.of(reference)
  return new SearchResultEntry(mark(text, inName ? words : []), text, place, mark(search, inSearch ? words : []))
}

function mark(text: string, words: RegExp[]): string {
  const string = new AttrString(text)
  for (const word of words) {
    for (const { index, 0: found, 1: before = "" } of lowerCase(text).matchAll(word)) {
      string.setAttribute(index + before.length, index + found.length, AttributeType.Bold)
      string.setAttribute(index + before.length, index + found.length, AttributeType.Underline)
    }
  }
  return toMarkup(string)
}

let last = { query: "", words: [] as RegExp[] }

/** One query is tried on many items, and a word that was typed twice is looked for once. */
function expressionsOf(query: string): RegExp[] {
  if (last.query !== query) {
    const words = new Map(new QueryWords(query).splitIntoRegexps().map(word => [word.source, word]))
    last = { query, words: [...words.values()] }
  }
  return last.words
}
