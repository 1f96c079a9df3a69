/*
 * Builds test outlines and the matching record of open items. `makeOutline` creates items level by
 * level, `addFeatures` changes such an outline in place and returns it, and `expansionOf` walks
 * one without changing it. All chance comes from a seeded generator, so an extra draw anywhere
 * shifts every later one and gives another outline for the same seed.
 */
import type { ItemRecord } from "../src/doc/model/item-record"
import { dateMarkup } from "../src/testing/app/dates"
import { SeededRandom } from "../src/testing/random"

const words = (
  "river stone garden letter morning window paper music winter story kitchen market holiday number planet " +
  "ticket lesson summer doctor bridge island picture engine forest dinner bottle corner travel answer basket " +
  "candle desert evening feather guitar harbour insect jacket ladder mirror needle orange pencil quarter " +
  "rocket silver tunnel valley weather yellow the a of and to with for about before after under between"
).split(" ")

const CHILDREN = 6
const DEPTH = 8

/** An outline that a seed repeats: about six children each, up to eight levels, with formats, links, tags and notes. */
export function makeOutline(size: number, seed = 1): ItemRecord[] {
  const random = new SeededRandom(seed)
  const phrase = (least: number, most: number) =>
    Array.from({ length: least + random.below(most - least + 1) }, () => random.pick(words)).join(" ")
  const group = (digits: number) => Array.from({ length: digits }, () => random.below(16).toString(16)).join("")

  const top: ItemRecord[] = []
  // Holds the child lists to fill at this depth. They are the very arrays of the items above, so
  // pushing into them builds the tree.
  let level = [top]
  let left = size
  for (let depth = 1; left > 0; depth++) {
    const next: ItemRecord[][] = []
    // The last level takes what is left, so that any size fits into the depth.
    const perParent = depth === DEPTH ? Math.ceil(left / level.length) : CHILDREN
    for (const siblings of level) {
      // Above the last level this makes 4 to 8 children. On the last, 1,000 items left for 300
      // parents make `perParent` 4, so the first 250 parents get 4 and the others none.
      const count = Math.min(left, depth === DEPTH ? perParent : perParent - 2 + random.below(5))
      for (let index = 0; index < count; index++) {
        const item: ItemRecord = {
          id: [8, 4, 4, 4, 12].map(group).join("-"),
          nm: decorate(phrase(3, 14), random),
          ch: [],
        }
        if (random.chance(0.1)) item.no = phrase(4, 20)
        siblings.push(item)
        next.push(item.ch!)
        left -= 1
      }
    }
    level = next
  }
  return top
}

function decorate(name: string, random: SeededRandom): string {
  // Each test draws anew and the first hit returns, so a name gets one decoration at most, and
  // about 9 in 100 get a tag, not 10.
  if (random.chance(0.05)) return `<b>${name}</b>`
  if (random.chance(0.05)) return `${name} <a href="https://example.org/${random.below(999)}">source</a>`
  if (random.chance(0.1)) return `${name} #${random.pick(words)}`
  return name
}

/** Makes to-dos of some items, gives dates to others, and turns some childless ones into mirrors of small lists. */
export function addFeatures(outline: ItemRecord[], seed = 1): ItemRecord[] {
  const random = new SeededRandom(seed)
  const all = (items: ItemRecord[]): ItemRecord[] => items.flatMap(item => [item, ...all(item.ch ?? [])])
  const items = all(outline)
  const isLeaf = (item: ItemRecord) => !item.ch?.length
  const originals = items.filter(item => !isLeaf(item) && item.ch!.every(isLeaf) && random.chance(0.1))
  // Originals with all below them, none of which may become a mirror.
  const mirrored = new Set(all(originals))
  for (const item of items) {
    // This loop has to come first: it replaces `metadata` and would wipe out the mirror links that
    // the next one sets.
    if (random.chance(0.1)) item.metadata = { layoutMode: "todo" }
    if (random.chance(0.05)) item.nm += ` ${dateMarkup(new Date(2030, 0, 1 + random.below(365)))}`
  }
  for (const item of items) {
    // `pop` comes last, so an original is used up only when the item passes the other tests, and
    // each gets one mirror at most.
    const original = isLeaf(item) && !mirrored.has(item) && random.chance(0.01) && originals.pop()
    if (!original) continue
    original.metadata = { ...original.metadata, mirror: { mirrorRootIds: { [item.id]: true } } }
    Object.assign(item, {
      nm: "",
      no: undefined,
      metadata: { mirror: { originalId: original.id, isMirrorRoot: true } },
    })
  }
  return outline
}

/** Every item with children, by the keys under which their open state is kept. */
export function expansionOf(items: readonly ItemRecord[]): Record<string, true> {
  const keys: Record<string, true> = {}
  const waiting = [...items]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    if (!item.ch?.length) continue
    // Items whose ids share the first eight characters share one key.
    keys[item.id.slice(0, 8)] = true
    waiting.push(...item.ch)
  }
  return keys
}
