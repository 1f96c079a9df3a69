/*
 * Runs the breadcrumb layout on paths written as short strings and compares the outcome as a
 * string too. Each case goes through layOutCrumbs and then groupCrumbs with the default sizes, so
 * the expected widths change with those sizes.
 */
import { expect, test } from "vitest"
import type { Item } from "../../classes/item"
import { defaultSizes, groupCrumbs, layOutCrumbs } from "./layout"

/** Lays out "name:width" crumbs. Folded ones come back in brackets, shortened ones with the width they got. */
function fit(path: string, space: number, trail = "", position: "middle" | "left" = "middle") {
  // The layout reads nothing of an item but its id, so a bare id is enough here.
  const item = (id: string) => ({ id }) as Item
  const crumbs = path.split(" ").map(text => {
    const [name, width] = text.split(":")
    return { item: item(name!), width: Number(width) }
  })
  const laidOut = layOutCrumbs(crumbs, space, trail.split(" ").map(item), position, defaultSizes)
  return groupCrumbs(laidOut, defaultSizes)
    .map(({ crumbs }) => {
      const names = crumbs.map(({ item, truncatedWidth }) => item.id + (truncatedWidth ? `:${truncatedWidth}` : ""))
      // A run is either all folded or all visible, so its first crumb tells for the rest.
      return crumbs[0]!.group === "collapsed" ? `[${names.join(" ")}]` : names.join(" ")
    })
    .join(" ")
}

const long = "home:16 a:200 b:200 c:200 d:200 e:200"

// In the second case, 400 less the right margin of 24 leaves 376. The names and two gaps of 29
// take 474, so b gives up 98 of its 300 and gets 202.
test.each([
  { name: "shows all that fits", path: "home:16 a:100 b:100", space: 300, shown: "home a b" },
  { name: "shortens the widest names first", path: "home:16 a:100 b:300", space: 400, shown: "home a b:202" },
  { name: "shortens equal names alike", path: "home:16 a:200 b:200", space: 400, shown: "home a:151 b:151" },
  { name: "folds from the middle", path: long, space: 500, shown: "home a:112 [b c] d:112 e:112" },
  {
    name: "keeps what was zoomed through",
    path: long,
    space: 500,
    trail: "c",
    shown: "home a:101 [b] c:101 [d] e:101",
  },
  { name: "folds from the left", path: long, space: 500, position: "left", shown: "[home a b] c:127 d:127 e:127" },
  { name: "never folds the ends", path: "a:300 b:300", space: 100, shown: "a:48 b:48" },
] as const)("$name", ({ path, space, shown, ...rest }) => {
  const { trail, position } = { trail: "", position: "middle" as const, ...rest }
  expect(fit(path, space, trail, position)).toBe(shown)
})
