/*
 * Plays up to twelve random mirrors, moves, deletions and cuts on a small outline for each seed.
 * `shown` lists the items with their paths, and `paths` and `names` reduce that list to what is
 * compared. A deletion, that of a cut included, must leave exactly the paths predicted just before
 * it; a step other than `delete` must keep the set of names. The seed decides the picks, and
 * `steps` tells the history when a check fails.
 */
import { beforeAll, expect, test } from "vitest"
import { errorReporting } from "../../../org/errors/report"
import { clipboard } from "../../../org/ports/clipboard"
import { initializeAppState } from "../../../org/state/store"
import { outline, show } from "../../../testing/outline"
import { SeededRandom } from "../../../testing/random"
import type { ProjectTree } from "../../trees/project-tree"
import { changeOutline } from "../../undo/change-outline"
import type { Item } from "../item"
import { deleteItems } from "./delete"

beforeAll(() => {
  errorReporting.config.reporter = { log: value => value, warn: value => value, flush: async () => {} }
  initializeAppState({ settings: {} })
  clipboard.bind({ isCut: () => true })
})

interface Shown {
  item: Item
  path: string
}

/** What a user can see, also inside mirrors. Those that lie in each other end where a name comes again. */
function shown(tree: ProjectTree, left: Item[] = []): Shown[] {
  // Told by source, as `deleteItems` gets sources too: an item met at several places with one
  // source is left out at each.
  const leftIds = new Set(left.map(item => item.toSource().id))
  const found: Shown[] = [{ item: tree.rootProject, path: "" }]
  // The list grows while it is walked. For `/cccc/dddd/cccc` the names above are `cccc` and
  // `dddd`, so the second `cccc` is listed but not opened.
  for (const { item, path } of found) {
    if (path.split("/").slice(0, -1).includes(item.name)) continue
    for (const child of item.initChildrenIfNeeded()) {
      if (child.isDisplayable() && !leftIds.has(child.toSource().id)) {
        found.push({ item: child, path: `${path}/${child.name}` })
      }
    }
  }
  return found.slice(1)
}

const paths = (places: Shown[]) => places.map(({ path }) => path).sort()
const names = (places: Shown[]) => new Set(paths(places).map(path => path.slice(path.lastIndexOf("/"))))

/** PLORIN_SEEDS=3000 tries that many more. */
const seeds = Array.from({ length: 100 + Number(process.env.PLORIN_SEEDS ?? 0) }, (_, seed) => seed)

test.each(seeds)("a deletion takes nothing from other places, and no other change takes anything, seed %i", seed => {
  const random = new SeededRandom(seed)
  const tree = outline("aaaa(bbbb cccc(dddd)) eeee(ffff) mmmm>cccc nnnn(oooo>eeee)")
  const steps: string[] = []
  for (let step = 0; step < 12; step++) {
    const places = shown(tree)
    if (!places.length || places.length > 300) break
    const [first, second, parent] = [0, 1, 2].map(() => random.pick(places).item) as [Item, Item, Item]
    const name = random.pick(["mirror", "mirror", "move", "delete", "cut"])
    steps.push(`${show(tree)}: ${name} ${first.id}, ${second.id} to ${parent.id}`)
    changeOutline(() => {
      if (name === "mirror") parent.mirrorUnder([first])
      if (name === "move") parent.moveUnder([first, second])
      if (name !== "delete" && name !== "cut") return
      // A selection never holds an item together with one below it.
      const isWithin = (item: Item, top: Item) =>
        [item, ...item.getAncestors()].some(each => each.toSource() === top.toSource())
      const chosen = isWithin(first, second) || isWithin(second, first) ? [first] : [first, second]
      // Has to be worked out before the deletion, while the chosen items are still in the tree.
      const elsewhere = paths(shown(tree, chosen))
      deleteItems(chosen.map(item => item.toSource()))
      expect(paths(shown(tree)), steps.join("\n")).toEqual(elsewhere)
      const cut = chosen.map(item => item.projectReference)
      if (name === "cut") tree.rootProject.pasteUnder(cut, 0)
    })
    // A cut is pasted back under the root, so paths may change but no name may be lost.
    if (name !== "delete") expect(names(shown(tree)), steps.join("\n")).toEqual(names(places))
  }
})
