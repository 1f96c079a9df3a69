/*
 * Feeds outlines to the word index and checks that a search sees the changes made just before it.
 * A search first sends what has changed and waits for the worker to have it, so the test needs no
 * pauses.
 */
import { expect, test } from "vitest"
import type { App } from "../../../metal/app"
import { hooks, ioc, reactor } from "../../../metal/registries"
import { pageStart } from "../../../org/ports/page"
import { initializeAppState } from "../../../org/state/store"
import { readRecords, sharedOutline, treeOf } from "../../../testing/outline"
import { loadRefreshedTree } from "../../operations/refresh-tree"
import searchIndexProvider from "./provider"

test("the index follows the trees: a large start, a move, a newly shared list and a fresh copy", async () => {
  searchIndexProvider.register!(ioc as unknown as App)
  initializeAppState({})
  // With the five items before them these fill two slices of 4000, so n8999 reaches the worker
  // only in the third.
  const many = Array.from({ length: 9000 }, (_, number) => `n${number}`).join(" ")
  const rootProjectChildren = readRecords(`top(deep(fig2)) box(fig1) ${many}`)
  pageStart.initSearchIndex()
  const tree = treeOf(rootProjectChildren)
  hooks("app:trees-created", { data: {} as never }, undefined)
  const found = async (query: string) =>
    (await ioc("global-search").iterator(query).next()).value.map(({ text }) => text)

  // Asked before the worker has anything.
  const early = found("n8999")
  reactor.fire("App", "start", {})
  expect(await early).toEqual(["n8999"])

  expect(await found("fig")).toEqual(["fig1", "fig2"])
  // Takes fig1 from level 2 to level 4, below fig2 at level 3, so the order of the results turns
  // around.
  tree.applyLocalMove(tree.getItemById("box")!, tree.getItemById("deep")!, 0)
  expect(await found("fig")).toEqual(["fig2", "fig1"])

  sharedOutline("sharedTitle(sharedItem)", "S")
  expect(await found("shared")).toEqual(["sharedTitle", "sharedItem"])

  loadRefreshedTree(tree, {
    refreshedRootProject: { id: "None" },
    refreshedRootProjectChildren: readRecords("a(fig3)"),
  })
  expect(await found("fig")).toEqual(["fig3"])
})
