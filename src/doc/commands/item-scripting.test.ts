/*
 * Runs the `item` script service against a small tree, with the real undo provider, and follows
 * one item from its creation to its removal by undo.
 */
import { expect, test } from "vitest"
import type { App } from "../../metal/app"
import { ioc } from "../../metal/registries"
import { view } from "../../org/ports/view"
import { initializeAppState, updateState } from "../../org/state/store"
import { outline, show } from "../../testing/outline"
import undoProvider from "../undo/provider"
import { undo } from "../undo/undo"
import itemScriptingProvider from "./item-scripting"

test("a script adds and edits items, each call as one undo step", async () => {
  for (const provider of [undoProvider, itemScriptingProvider]) provider.register!(ioc as unknown as App)
  view.bind({ addChild: (parent, priority) => parent.applyLocalBulkCreateChildren(priority!, [{}])[0] })
  initializeAppState({})
  const tree = outline("a(b)")
  const script = ioc("item")
  // No item is zoomed yet, so there is nothing to add to.
  expect([script.root.id, script.add()]).toEqual(["None", undefined])
  updateState({ currentItem: tree.getItemById("a")! })

  const child = script.add({ content: { name: "new", note: "old" } })!
  expect([child.name, child.note, child.priority]).toEqual(["new", "old", 1])
  script.edit(child, { note: { text: "today", shy: true } })
  // The insertion goes in before the old note, where plain text would have replaced it.
  expect([child.name, child.note]).toEqual(["new", "today old"])

  await undo()
  expect(child.note).toBe("old")
  // Adding included the first edit, so one step removes the child with its content.
  await undo()
  expect(show(tree)).toBe("a(b)")
})
