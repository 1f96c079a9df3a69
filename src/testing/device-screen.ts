import type { Item } from "../doc/classes/item"
import { findItemByProjectIdGlobally, getSharedProjectTreeByShareId } from "../doc/lookups/find-items"
import { getMainProjectTree } from "../doc/lookups/open-trees"

/** What a row showed when it was last drawn. */
interface Row {
  item: Item
  version: number
  name: string
  /** A mirror whose original is gone has no row on a real page. */
  isShown: boolean
  /** Missing where the row is closed. */
  rows: Row[] | undefined
}

/** Mirrors may lie in each other without end. */
const OPEN_LEVELS_IN_MIRRORS = 2

let top: Row | undefined
let mounted = new Set<Item>()

/**
 * Stands in for the rows of a device that has no screen. Like them it draws an item again only when its version has
 * changed, and tells items that they are on the page, which is when mirrors listen to their originals.
 */
export function drawScreen(): void {
  const root = getMainProjectTree().rootProject
  // A mirror that comes onto the page makes its children, and these need rows too.
  for (let pass = 0; pass < 20 && (top?.item !== root || top.version !== root.version); pass++) {
    top = draw(root, top, 0)
    const former = mounted
    mounted = new Set(allRows(top).map(row => row.item))
    for (const item of former) if (!mounted.has(item)) item.inDom = false
    for (const item of mounted) if (!former.has(item)) item.inDom = true
  }
}

/** The rows that show something else than the trees hold. */
export function findStaleRows(): string[] {
  return (top ? allRows(top, isFormerPlace) : []).flatMap(({ item, name, isShown, rows }) => {
    const stored = storedItemShownBy(item)
    if (isShown && !item.isDisplayable()) return [`the row of ${name} (${item.id}) has outlived its item`]
    if (!stored || !isShown) return []
    if (!stored.isBacklinkRoot && name !== (stored.nm ?? ""))
      return [`the row of ${stored.nm} (${item.id}) shows ${name}`]
    const shown = rows?.map(row => sourceIdOf(row.item)).join()
    const isStale = rows && shown !== stored.ch.map(child => child.id).join()
    return isStale ? [`the row of ${name} (${item.id}) shows other children: ${rows.map(row => row.name)}`] : []
  })
}

function draw(item: Item, former: Row | undefined, levelsInMirrors: number): Row {
  const { version, name } = item
  if (former?.item === item && former.version === version) return former
  const levels = levelsInMirrors + (item.identity.mirroringMetadata ? 1 : 0)
  const isShown = item.isDisplayable()
  const known = new Map(former?.rows?.map(row => [row.item, row]))
  const rows =
    levels > OPEN_LEVELS_IN_MIRRORS || !isShown
      ? undefined
      : item.children.map(child => draw(child, known.get(child), levels))
  return { item, version, name, isShown, rows }
}

const allRows = (row: Row, isLeftOut = (_: Item) => false): Row[] =>
  isLeftOut(row.item) ? [] : [row, ...(row.rows ?? []).flatMap(child => allRows(child, isLeftOut))]

/**
 * A list that was removed, added anew and then brought back stands in two places until the service has deleted one of
 * them. Changes reach only the place that came last.
 */
export function isFormerPlace({ id, as, projectTree }: Item): boolean {
  const main = getMainProjectTree()
  return as !== undefined && projectTree === main && main.getSharedSubtreePlaceholder(as)?.id !== id
}

const sourceIdOf = (item: Item) =>
  item.id.startsWith("virtual_") ? item.identity.mirroringMetadata?.originalId : item.id

/** By ids alone: whatever objects a mirror remembers may be the fault. */
function storedItemShownBy(item: Item): Item | undefined {
  let found = findItemByProjectIdGlobally(sourceIdOf(item) ?? "")
  for (let step = 0; found && step < 10; step++) {
    if (found.as) {
      // Of two places that a list has, one shows it.
      const isShown = !found.pt && getMainProjectTree().getSharedSubtreePlaceholder(found.as)?.id === found.id
      return isShown ? getSharedProjectTreeByShareId(found.as)?.rootProject : undefined
    }
    const originalId = found.identity.mirroringMetadata?.originalId
    if (!originalId) return found
    found = findItemByProjectIdGlobally(originalId)
  }
  return undefined
}
