import type { ItemRecord } from "../model/item-record"

/** The service answers others after so many items. A large outline in one go would keep everybody waiting for seconds. */
export const PORTION = 1000
/** In characters: a few long texts are a portion, too. */
const LARGEST_PORTION = 2 ** 22

/** Records that stand side by side, from a place among their parent's children on. */
export interface Siblings {
  parentid: string
  place: number
  items: ItemRecord[]
}

/**
 * Cuts an outline into pieces in reading order, so that every parent comes before its children. Items that are known
 * have their place already.
 */
export function* portionsOf(
  items: ItemRecord[],
  top: string,
  isKnown: (id: string) => boolean = () => false,
): Generator<Siblings[]> {
  const waiting = [{ parentid: top, place: 0, items }]
  let portion: Siblings[] = []
  let inPortion = new Map<string, ItemRecord>()
  let length = 0
  for (let list = waiting.at(-1); list; list = waiting.at(-1)) {
    const { parentid, place, items } = list
    const record = items[place]
    if (!record) {
      waiting.pop()
      continue
    }
    list.place += 1
    const { ch, ...copy }: ItemRecord = record
    if (ch?.length) waiting.push({ parentid: copy.id, place: 0, items: ch })
    if (isKnown(copy.id)) continue
    const parent = inPortion.get(parentid)
    const last = portion.at(-1)
    if (parent) (parent.ch ??= []).push(copy)
    else if (last?.parentid === parentid && last.place + last.items.length === place) last.items.push(copy)
    else portion.push({ parentid, place, items: [copy] })
    inPortion.set(copy.id, copy)
    length += JSON.stringify(copy).length
    if (inPortion.size < PORTION && length < LARGEST_PORTION) continue
    yield portion
    portion = []
    inPortion = new Map()
    length = 0
  }
  if (portion.length) yield portion
}
