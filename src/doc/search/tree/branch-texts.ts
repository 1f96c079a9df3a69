import { foldDiacritics } from "../../../org/text/fold-diacritics"
import { plainText } from "../../../org/text/plain-text"
import type { Item } from "../../classes/item"
import { ProjectItem } from "../../classes/project-item"

/**
 * The names and notes of a whole low branch in one string. One test of it tells a search for words that nothing there
 * matches: visiting each item would take ten times as long. Without the string the search is only slower.
 */
export interface BranchText {
  /** Plain, and without accents. */
  readonly text: string
  readonly items: number
  readonly version: number
}

/** How many levels such a branch has. Higher ones hold nearly every word, and change with nearly every edit. */
const LEVELS = 2
/** A branch is read in one go, which must not keep a key waiting. */
const MOST_ITEMS = 5000

const texts = new WeakMap<Item, BranchText>()

/** Nothing when the branch has changed since it was read. */
export function branchTextOf(item: Item): BranchText | undefined {
  const kept = texts.get(item)
  return kept?.version === item.version ? kept : undefined
}

/** Reads the branches below the root that have no text or an old one, a branch at each step. */
export function* readBranchTexts(root: Item): Generator<void, void> {
  const waiting = [root]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    if (item.identity.mirroringMetadata || branchTextOf(item)) continue
    const items: ProjectItem[] = []
    if (collect(item, LEVELS, items)) {
      const text = items.map(({ nm, no }) => `${plainText(nm ?? "")}\n${plainText(no ?? "")}`).join("\n")
      texts.set(item, { text: foldDiacritics(text), items: items.length, version: item.version })
    } else {
      texts.delete(item)
      for (const child of item.children) if (child.identity.ch.length || child.added_subtree) waiting.push(child)
    }
    yield
  }
}

/** Items of other types show a text and children that they don't store. */
export const isPlain = (identity: object): boolean => identity.constructor === ProjectItem

/** False when the branch is too high or too large, or not all plain. */
function collect({ identity }: Item, levels: number, into: ProjectItem[]): boolean {
  if (levels < 0 || !isPlain(identity) || into.push(identity) > MOST_ITEMS) return false
  return identity.ch.every(child => collect(child, levels - 1, into))
}
