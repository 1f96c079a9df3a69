import type { Item } from "../../classes/item"

export interface CrumbSizes {
  itemGap: number
  rightMargin: number
  minItemWidth: number
  ellipsisWidth: number
}

export type ThreeDotPosition = "middle" | "left"

export interface Crumb {
  item: Item
  group: "head" | "collapsed" | "tail"
  /** The user zoomed through it on the way here. */
  isZoomed: boolean
  /** Its name's own width. */
  width: number
  /** Narrower than its own width, when it had to give room. */
  truncatedWidth?: number
}

export const defaultSizes: CrumbSizes = { itemGap: 29, rightMargin: 24, minItemWidth: 96, ellipsisWidth: 35 }
const SMALLEST = 48
/** No screen shows more. Outlines are thousands of levels deep, and each step below looks at every crumb. */
const MOST = 100

/** Fits a path into a width: the widest names give room first, then crumbs fold away, those zoomed through last. */
export function layOutCrumbs(
  items: { item: Item; width: number }[],
  space: number,
  trail: readonly Item[],
  position: ThreeDotPosition,
  sizes: CrumbSizes,
): Crumb[] {
  const limit = space - sizes.rightMargin
  const zoomed = new Set(trail.map(item => item.id))
  const heads = position === "middle" ? Math.ceil(items.length / 2) : 0
  const groupAt = (index: number) => {
    const isFar = position === "middle" && index < MOST / 2 ? false : index < items.length - MOST / 2
    return isFar ? "collapsed" : index < heads ? "head" : "tail"
  }
  let crumbs = items.map(
    ({ item, width }, index): Crumb => ({ item, width, group: groupAt(index), isZoomed: zoomed.has(item.id) }),
  )
  while (totalWidth(crumbs, sizes) > limit) {
    const shortened = shorten(crumbs, limit, sizes.minItemWidth, sizes)
    if (totalWidth(shortened, sizes) <= limit) return shortened
    const folding = nextToFold(crumbs)
    if (!folding || crumbs.filter(crumb => crumb.group !== "collapsed").length <= 2) {
      return shorten(crumbs, limit, SMALLEST, sizes)
    }
    crumbs = crumbs.map(crumb => (crumb === folding ? { ...crumb, group: "collapsed" } : crumb))
  }
  return crumbs
}

/** Runs of visible crumbs and runs of folded ones, each with its distance from the row's left edge. */
export function groupCrumbs(crumbs: Crumb[], sizes: CrumbSizes): { leftOffset: number; crumbs: Crumb[] }[] {
  const runs: { leftOffset: number; crumbs: Crumb[] }[] = []
  for (const crumb of crumbs) {
    const run = runs.at(-1)
    const folded = crumb.group === "collapsed"
    if (run && (run.crumbs[0]!.group === "collapsed") === folded) run.crumbs.push(crumb)
    else runs.push({ leftOffset: run ? run.leftOffset + totalWidth(run.crumbs, sizes) : 0, crumbs: [crumb] })
  }
  return runs
}

function totalWidth(crumbs: Crumb[], { itemGap, ellipsisWidth }: CrumbSizes): number {
  const visible = crumbs.filter(crumb => crumb.group !== "collapsed")
  const names = visible.reduce((sum, crumb) => sum + (crumb.truncatedWidth ?? crumb.width), 0)
  const folds = crumbs.filter(
    (crumb, index) => crumb.group === "collapsed" && crumbs[index + 1] && crumbs[index + 1]!.group !== "collapsed",
  ).length
  return names + itemGap * Math.max(0, visible.length - 1) + ellipsisWidth * folds
}

/** Takes the missing width from the widest names, which end alike, down to the floor. */
function shorten(crumbs: Crumb[], limit: number, floor: number, sizes: CrumbSizes): Crumb[] {
  let excess = totalWidth(crumbs, sizes) - limit
  const widths = crumbs.map(crumb => (crumb.group === "collapsed" ? 0 : crumb.width))
  while (excess > 0) {
    const widest = Math.max(...widths)
    if (widest <= floor) break
    const next = Math.max(floor, ...widths.filter(width => width < widest))
    const widestOnes = widths.flatMap((width, index) => (width === widest ? index : []))
    const cut = Math.min(widest - next, excess / widestOnes.length)
    for (const index of widestOnes) widths[index] = widest - cut
    excess -= cut * widestOnes.length
    if (cut <= 0) break
  }
  return crumbs.map((crumb, index) =>
    crumb.group !== "collapsed" && widths[index]! < crumb.width
      ? { ...crumb, truncatedWidth: Math.floor(widths[index]!) }
      : crumb,
  )
}

function nextToFold(crumbs: Crumb[]): Crumb | undefined {
  const heads = crumbs.filter(crumb => crumb.group === "head")
  const tails = crumbs.filter(crumb => crumb.group === "tail")
  let candidates = [...heads.slice(1), ...tails.slice(0, -1)]
  if (candidates.some(crumb => !crumb.isZoomed)) candidates = candidates.filter(crumb => !crumb.isZoomed)
  const headCandidates = candidates.filter(crumb => crumb.group === "head")
  const tailCandidates = candidates.filter(crumb => crumb.group === "tail")
  return tailCandidates.length < headCandidates.length ? headCandidates.at(-1) : tailCandidates[0]
}
