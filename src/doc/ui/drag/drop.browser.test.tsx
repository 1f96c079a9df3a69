/*
 * Exercises the "moving" service in a real browser, since drop targets are found by comparing the
 * pointer with laid-out rectangles. The provider and the app state are set up once for all tests,
 * which therefore share one service. Cancelling after each test keeps an unfinished drag from
 * reaching the next.
 */
import { afterEach, expect, test } from "vitest"
import type { App } from "../../../metal/app"
import { ioc, reactor } from "../../../metal/registries"
import { initializeAppState } from "../../../org/state/store"
import { outline, sharedOutline } from "../../../testing/outline"
import { render } from "../../../testing/render"
import type { Item } from "../../classes/item"
import dragProvider from "./provider"

dragProvider.register!(ioc as unknown as App)
initializeAppState({})
const moving = ioc("moving")
afterEach(() => moving.cancelDragging())

/**
 * Five pixels inside the corner, because a point exactly on a target's edge doesn't count as over
 * it.
 */
const over = (element: Element) => {
  const { left, top } = element.getBoundingClientRect()
  return { clientX: left + 5, clientY: top + 5 }
}

function showDays(accept: (day: string, item: Item) => void) {
  const draw = (day: string) =>
    moving.target(
      ({ ref, handle }) => (
        <p ref={ref} className={handle?.hovered ? "hovered" : undefined}>
          {day}
        </p>
      ),
      { key: day, accept: ({ item }) => accept(day, item) },
    )
  return render(["Monday", "Tuesday"].map(draw))
}

test("a drop target shows that an item is over it, and takes it, until it leaves the page", async () => {
  const reference = outline("a").getItemById("a")!.projectReference
  const taken: string[] = []
  const { container, show } = showDays((day, item) => taken.push(`${item.name} on ${day}`))
  const tuesday = over(container.lastElementChild!)
  // The drag begins at the container's corner, so it takes the mouse move to bring the item over
  // Tuesday.
  const carry = () => {
    const pointer = { ...over(container), timestamp: 0, target: null }
    moving.startDragging({ reference, references: [reference], pointer })
    window.dispatchEvent(new MouseEvent("mousemove", tuesday))
  }
  const hovered = () => [...container.querySelectorAll(".hovered")].map(day => day.textContent)

  carry()
  // Polled, because the class changes only when React has rendered the target again.
  await expect.poll(hovered).toEqual(["Tuesday"])
  window.dispatchEvent(new MouseEvent("mouseup", tuesday))
  await expect.poll(hovered).toEqual([])
  // The second drag reuses the coordinates measured earlier. With the days gone, it must add
  // nothing to the list.
  show(null)
  carry()
  window.dispatchEvent(new MouseEvent("mouseup", tuesday))
  expect(taken).toEqual(["a on Tuesday"])
})

test("older features start and end a drag by the table of functions", () => {
  const reference = outline("a").getItemById("a")!.projectReference
  const { deprecated } = moving
  const bullet = document.createElement("a")
  // Hidden beforehand, so that the empty visibility at the end proves that cancelling shows the
  // bullet again.
  bullet.style.visibility = "hidden"
  deprecated.startDragging(reference, [reference], { clientX: 0, clientY: 0, timestamp: 0, target: null }, bullet)
  expect([deprecated.isMoving(), deprecated.dndUIState.movingItem?.name]).toEqual([true, "a"])
  deprecated.cancelDragging()
  expect([deprecated.isMoving(), bullet.style.visibility]).toEqual([false, ""])
})

test("files go to the place that was found, but never to a drop target or a read-only list", () => {
  const own = outline("a(b)").getItemById("a")!
  const theirs = sharedOutline("s(t)", "share", { isReadOnly: true }).getItemById("t")!
  const drops: unknown[] = []
  const drop = ({ files, target, priority }: { files: File[]; target: Item; priority: number }) =>
    drops.push([files[0]!.name, target.name, priority])
  reactor.plug({ reactor: { Dropzone: { drop } } })
  const { container } = showDays(() => drops.push("day"))

  // Three rounds: no place offered, a place in the read-only list, and one in an own list. Only
  // the last may reach the Dropzone stub. The pointer is over Monday each time, so a target that
  // took files would add "day". The offered priority 5 arrives as 1, as "a" has a single child.
  for (const parent of [undefined, theirs, own]) {
    moving.fileDragging(new DragEvent("dragover", over(container.firstElementChild!)))
    if (parent)
      moving.offerDropPosition({ newParent: parent.projectReference, newPriority: 5, top: 0, left: 0, width: 9 })
    moving.finishFileDragging([new File([], "plan.txt")])
    // The drag has to end in the refused rounds as well.
    expect(moving.happening).toBe(false)
  }
  expect(drops).toEqual([["plan.txt", "a", 1]])
})
