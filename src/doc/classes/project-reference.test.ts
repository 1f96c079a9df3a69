/*
 * Checks what references answer in small outlines built from text, where parentheses hold children
 * and `>` makes a mirror. The tests take a reference by id, change the tree beneath it and read
 * the reference again. They cover deleted items and the log entries they cause, the empty
 * reference, counting, share addresses and mirrors.
 */
import { expect, test, vi } from "vitest"
import { errorReporting } from "../../org/errors/report"
import { outline, sharedOutline } from "../../testing/outline"
import { ProjectReference } from "./project-reference"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "./sentinels"

test("a reference whose item is gone answers neutrally and tells the log", () => {
  const tree = outline("a b")
  const gone = tree.getProjectReferenceById("a")
  const parent = tree.getProjectReferenceById("b")
  // Both references were taken before this step. The tree stays open, so `gone` now misses the
  // item but can still find it among the deleted ones.
  tree.applyLocalDelete(gone.getItem()!)
  const log = vi.spyOn(errorReporting.config.reporter, "log")
  expect([gone.getName(), gone.getChildren(), gone.isReadOnly(), gone.getNumDescendants()]).toEqual([
    null,
    [],
    false,
    0,
  ])
  expect([gone.getNextInDocument(), gone.canCreateChild(), gone.isValidMove(parent)]).toEqual([null, false, false])
  expect(log).toHaveBeenCalledWith("Called getNextIndocument() on an invalid ProjectReference")
  gone.applyLocalEdit("x")
  gone.setExpanded(true)

  // With `true` the item is looked up among the deleted ones, so `gone` may move back. `parent`
  // was never deleted, so the same lookup finds nothing and logs that.
  expect(gone.isValidMove(parent, true)).toBe(true)
  expect(parent.isValidMove(parent, true)).toBe(false)
  expect(log).toHaveBeenLastCalledWith("isValidMove() could not find deleted project tree object")
  gone.applyLocalUndelete(parent, 0)
  expect(gone.getParent()!.equals(parent)).toBe(true)
  log.mockRestore()
})

test("the empty reference stands for the item that isn't there", () => {
  outline("a")
  const empty = new ProjectReference("", "")
  expect([empty.isValid(), empty.getItem()]).toEqual([false, DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT])
})

test("descendants are counted up to a limit", () => {
  const reference = outline("a(b(c d) e) f").getProjectReferenceById("a")
  // `a` has four descendants: b, c, d and e. A limit of 3 stops the count early, 9 is never
  // reached, and null means no limit.
  expect([0, 3, 9, null].map(limit => reference.getNumDescendants(limit))).toEqual([0, 3, 4, 4])
})

// With a token the address is slug and token. "..." leaves no slug, so the last part of the item's
// id replaces it. Without a token the share id "S" is used.
test.each([
  ["Trip <b>plans</b>!", "T", "/s/trip-plans/T"],
  ["...", "T", "/s/000000000001/T"],
  ["Trip", null, "/s/S"],
])("%s with the link %s is shared as %s", (name, token, address) => {
  const tree = outline("10000000-0000-0000-0000-000000000001")
  const [item] = tree.rootProject.children
  tree.applyLocalEdit(item!, name, null, [], [])
  tree.applyLocalShare(item!)
  item!.sharedInfo!.setShareId("S")
  if (token) item!.sharedInfo!.shareViaUrl(1, token)
  expect(item!.projectReference.getSharedUrl()).toBe(address)
})

test("addresses of what is shared by others, and of what isn't shared", () => {
  const tree = outline("a b")
  tree.applyLocalMakeSharedSubtreePlaceholder("b", "S")
  const notKnown = "(not known yet)"
  const urls = () => ["None", "a", "b"].map(id => tree.getProjectReferenceById(id).getSharedUrl())
  expect(urls()).toEqual([notKnown, notKnown, "/s/S"])
  const shared = sharedOutline("r(x)", "S")
  expect(shared.rootProject.projectReference.getSharedUrl()).toBe("/s/S")
  // Opening the shared tree leaves the address of the placeholder as it was.
  expect(urls()[2]).toBe("/s/S")
})

test("a mirror's reference leads to what it shows", () => {
  const tree = outline("aaaa(bbbb) mmmm>aaaa")
  const mirror = tree.getItemById("mmmm")!.projectReference
  expect([mirror.isVirtual(), mirror.getName(), mirror.getId()]).toEqual([true, "aaaa", "mmmm"])
  expect(mirror.toDestination().equals(tree.getItemById("aaaa")!.projectReference)).toBe(true)
  // An edit through the mirror must reach the original, and so must children created through it.
  mirror.applyLocalEdit("new")
  expect(tree.getItemById("aaaa")!.name).toBe("new")
  expect(
    mirror
      .applyLocalBulkCreateChildren(0, [{ nm: "x" }])[0]!
      .getParent()!
      .getId(),
  ).toBe("aaaa")
})
