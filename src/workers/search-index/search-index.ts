import { plainText } from "../../org/text/plain-text"
import { lowerCase } from "../../org/text/query-words"
import type { SearchIndexConfig, SearchIndexItem } from "../messages"

/** Words are cut to this many characters, which bounds the depth of the tries. */
const LONGEST_WORD = 16
const NOTE_WEIGHT = 0.1

/** An item as it was last indexed. The texts are plain and in lower case. */
interface Entry {
  id: string
  name: string
  note: string
  nameScore: number
  noteScore: number
}

/** Finds items by the beginning of a word in their name or note. Deleted items stay: the page drops their ids. */
export class SearchIndex {
  private readonly nameIdx = new SearchTrie<Entry>()
  private readonly noteIdx = new SearchTrie<Entry>()
  private readonly entries = new Map<string, Entry>()
  private readonly wordRegExp: RegExp

  constructor(items: SearchIndexItem[], config: SearchIndexConfig) {
    this.wordRegExp = config.dataWordRegExp
    this.addTree(items, config)
  }

  /** Indexes the items, in the place of what was known of them. */
  addTree(items: SearchIndexItem[], config: SearchIndexConfig): void {
    const starredIds = new Set(config.starredIds)
    for (const item of items) this.addItem(item, calculateScore(item, config, starredIds))
  }

  /**
   * The ids of the items with a word that begins with the longest of the words, best first.
   *
   * Whether an item matches all words is for the page to say. Those that lack the very letters of one are left out
   * here already: the page would have to ask for thousands of them, a message each.
   */
  retrieve(words: readonly string[]): string[] {
    const cut = [...new Set(words.map(word => word.slice(0, LONGEST_WORD)))]
    const word = cut.reduce((longest, other) => (other.length > longest.length ? other : longest))
    // Where a word may begin at each character, the index knows no longer ones.
    const [key = word] = this.splitIntoWords(word)
    const inName = this.nameIdx.retrieve(key)
    const inNote = this.noteIdx.retrieve(key)
    const noteRatio = ({ note }: Entry) => (word.length / note.length) * NOTE_WEIGHT

    const found: { id: string; score: number }[] = []
    const add = ({ id, name, note }: Entry, score: number) => {
      if (cut.every(each => name.includes(each) || note.includes(each))) found.push({ id, score })
    }
    for (const entry of inName) {
      add(entry, entry.nameScore * (word.length / entry.name.length) * (inNote.has(entry) ? noteRatio(entry) : 1))
    }
    for (const entry of inNote) if (!inName.has(entry)) add(entry, entry.noteScore * noteRatio(entry))
    return found.sort((a, b) => b.score - a.score).map(({ id }) => id)
  }

  private addItem([id, name = "", note = ""]: SearchIndexItem, base: number) {
    const former = this.entries.get(id)
    if (former) {
      for (const word of this.splitIntoWords(former.name)) this.nameIdx.remove(word, former)
      for (const word of this.splitIntoWords(former.note)) this.noteIdx.remove(word, former)
    }
    const nameScore = base * markupFactor(name)
    const entry = { id, name: prepare(name), note: prepare(note), nameScore, noteScore: nameScore * markupFactor(note) }
    this.entries.set(id, entry)
    for (const word of this.splitIntoWords(entry.name)) this.nameIdx.insert(word, entry)
    for (const word of this.splitIntoWords(entry.note)) this.noteIdx.insert(word, entry)
  }

  private splitIntoWords(text: string): string[] {
    return (text.match(this.wordRegExp) ?? []).map(word => word.slice(0, LONGEST_WORD))
  }
}

const prepare = (markup: string) => lowerCase(plainText(markup))

/** A text with a tag counts double, and so does one with bold, underlined or italic words. */
function markupFactor(markup: string): number {
  return (/[#@]\w/.test(markup) ? 2 : 1) * (/<([bui])>.*?<\/\1>/.test(markup) ? 2 : 1)
}

/** How likely the user means this item, whatever the query: high up, with children, open, fresh, a heading, starred. */
function calculateScore(item: SearchIndexItem, config: SearchIndexConfig, starredIds: Set<string>): number {
  const [id, , , completed, lastModified, treeKey = -1, level = 1, childCount = 0, layoutMode] = item
  return (
    (1 / (1 + level / 10)) *
    (childCount === 0 ? 0.1 : childCount > 5 ? 2 : 1) *
    (completed == null ? 2 : 1) *
    freshness(lastModified, config.dateJoinedByTreeId[treeKey]) *
    (layoutMode === "h1" || layoutMode === "h2" ? 2 : 1) *
    (starredIds.has(id) ? 2 : 1)
  )
}

/** 360 days, in seconds. */
const FRESH_FOR = 31_104_000

/** 10 for a change of just now, falling evenly to 0.1 for an old one. */
function freshness(lastModified: number | undefined, dateJoined: number | undefined): number {
  if (lastModified == null || dateJoined === undefined) return 0.1
  const windowStart = Math.floor(Date.now() / 1000 - dateJoined) - FRESH_FOR
  return 0.1 + (9.9 * Math.max(0, lastModified - windowStart)) / FRESH_FOR
}

/** A prefix tree of words. Most nodes have either children or values, so each is made when it is needed. */
class SearchTrie<T> {
  private children: Map<string, SearchTrie<T>> | undefined
  private values: Set<T> | undefined

  insert(word: string, value: T): void {
    let node: SearchTrie<T> = this
    for (let place = 0; place < word.length; place++) {
      node.children ??= new Map()
      let child = node.children.get(word[place]!)
      if (!child) node.children.set(word[place]!, (child = new SearchTrie()))
      node = child
    }
    node.values ??= new Set()
    node.values.add(value)
  }

  remove(word: string, value: T): void {
    this.find(word)?.values?.delete(value)
  }

  /** The values of all words that begin with the prefix. */
  retrieve(prefix: string): Set<T> {
    const found = new Set<T>()
    this.find(prefix)?.gather(found)
    return found
  }

  private find(prefix: string): SearchTrie<T> | undefined {
    let node: SearchTrie<T> | undefined = this
    for (let place = 0; node && place < prefix.length; place++) node = node.children?.get(prefix[place]!)
    return node
  }

  private gather(found: Set<T>) {
    for (const value of this.values ?? []) found.add(value)
    for (const child of this.children?.values() ?? []) child.gather(found)
  }
}
