/*
 * Checks which items `CollaborativeItems` lists when one followed list is in use, one has lost its
 * place and one is defunct.
 */
import { expect, test } from "vitest"
import { outline, sharedOutline } from "../../testing/outline"
import { changeOutline } from "../undo/change-outline"
import { CollaborativeItems } from "./collaborative-items"

test("lists shared items and the places of followed lists, but nothing of a list that is out of use", () => {
  const main = outline("own(inner) private place gone closed")
  const lists = ["place", "gone", "closed"].map(name => {
    main.applyLocalMakeSharedSubtreePlaceholder(name, name)
    return sharedOutline(`${name}Root(${name}Inner)`, name)
  })
  changeOutline(() => {
    for (const tree of lists) tree.rootProject.ch[0]!.applyLocalShare()
    main.getItemById("inner")!.applyLocalShare()
    main.applyLocalDelete(main.getItemById("gone")!)
  })
  lists[2]!.makeDefunct()
  // `all` puts shared items before places, so "place" comes last. "goneInner" and "closedInner"
  // were shared too, but their trees are filtered out.
  expect(new CollaborativeItems().all().map(({ id }) => id)).toEqual(["placeInner", "inner", "place"])
})
