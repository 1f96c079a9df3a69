/*
 * Checks the selection against two trees that both hold the ids a and b.
 */
import { expect, test } from "vitest"
import { outline, sharedOutline } from "../../../testing/outline"
import { addToSelection, getSelectedItemsInOrder } from "./change-selection"

test("rows of somebody else's list don't select what has the same ids elsewhere", () => {
  const main = outline("a b c")
  main.applyLocalMakeSharedSubtreePlaceholder("c", "S")
  const list = sharedOutline("r(b x a)", "S")
  const chosen = [list.getItemById("a")!, list.getItemById("x")!]
  addToSelection(chosen)
  // Added as a, then x; the list holds x first, so page order reverses them.
  expect(getSelectedItemsInOrder()).toEqual(chosen.reverse())
})
