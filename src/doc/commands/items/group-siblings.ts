import { getPreviousSibling, type Row } from "../rows"

/** Splits rows into runs of neighbours. Each run moves as one. */
export function groupSiblings(rows: Row[]): Row[][] {
  const groups: Row[][] = []
  let previous: Row | undefined
  for (const row of rows) {
    if (previous && getPreviousSibling(row) === previous) groups.at(-1)!.push(row)
    else groups.push([row])
    previous = row
  }
  return groups
}
