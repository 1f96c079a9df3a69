import { expect, test } from "vitest"
import { hooks } from "../../metal/registries"
import { type TagCountsApi, tagging } from "../../org/ports/tagging"
import { outline, sharedOutline } from "../../testing/outline"
import type { Item } from "../classes/item"
import { initializeGlobalDescendantTagCounts } from "./descendant-tags"

class Counts implements TagCountsApi {
  readonly tags: Record<string, number> = {}

  applyTagDelta(tag: string, delta: number) {
    this.tags[tag] = (this.tags[tag] ?? 0) + delta
  }

  add(other: Counts) {
    for (const [tag, count] of Object.entries(other.tags)) this.applyTagDelta(tag, count)
  }

  isEmpty() {
    return !Object.keys(this.tags).length
  }
}

test("tags add up from the items to the whole document, each original once", () => {
  let total: Counts | undefined
  tagging.bind({
    createTagCounts: () => new Counts(),
    createTagManager: () => ({ nameOrNoteChanged: () => {}, itemMoved: () => {} }),
    setGlobalTagCounts: counts => (total = counts as Counts),
  })
  const tree = outline("aaaa(bbbb(cccc) dddd) mmmm>aaaa pppp")
  tree.applyLocalMakeSharedSubtreePlaceholder("pppp", "S")
  sharedOutline("root(xxxx)", "S")
  const initialTags = new Map<string, Record<string, number>>([
    ["bbbb", { "#one": 1 }],
    ["cccc", { "#one": 2, "@ann": 1 }],
    ["mmmm", { "#one": 9 }],
    ["xxxx", { "#far": 1 }],
  ])
  const visit = (item: Item, level: number) => {
    // The hook passes an item's sum on to its parent when it is called, so everything below has to
    // be visited before.
    for (const child of item.children) visit(child, level + 1)
    hooks("item:post-init:backtrack", { item, initialTags, level }, undefined)
  }
  visit(tree.rootProject, 1)
  const below = (id: string) => (tree.getItemById(id)!.tagManager.descendantTagCounts as Counts | undefined)?.tags
  const check = () => {
    // For aaaa, bbbb's 1 and cccc's 2 make 3; the 9 of the mirror mmmm count nowhere. Nothing
    // below cccc has tags, so it gets no counts.
    expect([below("aaaa"), below("bbbb"), below("cccc"), below("pppp")]).toEqual([
      { "#one": 3, "@ann": 1 },
      { "#one": 2, "@ann": 1 },
      undefined,
      { "#far": 1 },
    ])
    expect(total?.tags).toEqual({ "#one": 3, "@ann": 1, "#far": 1 })
  }
  check()

  // Cleared, so that the recount has to deliver a total of its own.
  total = undefined
  initializeGlobalDescendantTagCounts(tree.rootProject)
  check()
})
