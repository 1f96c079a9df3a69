/*
 * Checks in a real document that an item's reference finds its row and that a row leads back to
 * its item. Rows are made by hand with the attributes that the lookups read, and the same id
 * stands in two trees to show that the tree's id keeps them apart.
 */
import { expect, test } from "vitest"
import { outline, sharedOutline } from "../../testing/outline"
import { indexRows } from "../screen/rows"
import { getMatchingDomProjectsForProjectReferences, getProjectReferenceFromDomProject } from "./find-items"

test("rows and references lead to each other, also when an id begins with a digit", () => {
  const tree = outline("1a b c")
  const shared = sharedOutline("r(1a)", "S")
  const row = (id: string | null, treeId?: string) => {
    const element = document.createElement("div")
    element.className = "project"
    if (id) element.setAttribute("projectid", id)
    if (treeId) element.setAttribute("data-tid", treeId)
    return document.body.appendChild(element)
  }
  const [own, foreign, gone, nameless] = [row("1a"), row("1a", shared.treeId), row("gone", "77"), row(null)]
  const item = tree.getItemById("1a")!
  expect(item.projectReference.getElement()).toBeNull()
  // The row is in the document already, but the reference looks for it only once the item is
  // marked as drawn.
  item.inDom = true
  expect(item.projectReference.getElement()).toBe(own)
  // The repeated reference gives its row once.
  const references = [item.projectReference, item.projectReference, shared.getProjectReferenceById("gone", "77")]
  expect(getMatchingDomProjectsForProjectReferences(references)).toEqual([own, gone])

  const copy = shared.getItemById("1a")!
  expect([copy.projectElement, indexRows()(copy)]).toEqual([foreign, foreign])
  expect([item.projectElement, indexRows()(item)]).toEqual([own, own])

  expect(getProjectReferenceFromDomProject(foreign).getProjectTree()).toBe(shared)
  // No open tree has this item, so the reference is made from the row's two ids alone.
  expect(getProjectReferenceFromDomProject(gone)).toMatchObject({ projectid: "gone", treeId: "77" })
  expect(getProjectReferenceFromDomProject(nameless).getItem()).toBe(tree.rootProject)
})
