/*
 * Runs the popup store, its container and the box together in a browser. The first two tests pop
 * through the service and read the page's text after a pause, in which the container redraws. The
 * last needs no store: it measures a real element before and after scrolling.
 */
import { beforeAll, expect, onTestFinished, test } from "vitest"
import { container, ioc } from "../../metal/registries"
import { pause, render } from "../../testing/render"
import { PopupBox, TargetRect } from "./popup-box"
import { PopupContainer } from "./popup-container"
import poppyProvider from "./provider"

beforeAll(() => poppyProvider.register!(container as never))

const popupSaying = (text: string) => () => <b>{text}</b>
/**
 * A ready box is returned as it is, so these popups need no element to measure.
 */
const somewhere = { box: new TargetRect({ x: 1, y: 2, width: 3, height: 4 }) }

test("a popup takes the place of another, which can't close it afterwards", async () => {
  const { container: page } = render(<PopupContainer />)
  const popups = ioc("popups")
  const first = popups.pop(popupSaying("first")).at(somewhere)
  await pause(0)
  expect(page.textContent).toBe("first")
  const second = popups.pop(popupSaying("second")).at(somewhere)
  // The store's current record is the second by now, so this call changes nothing.
  first.unpop()
  await pause(0)
  expect(page.textContent).toBe("second")
  second.unpop()
  await pause(0)
  expect(page.textContent).toBe("")
})

test("a popup that fails takes nothing along, and the next one shows", async () => {
  const { container: page } = render(
    <>
      page <PopupContainer />
    </>,
  )
  const fail = () => {
    throw new Error("fails on purpose")
  }
  ioc("popups").pop(fail).at(somewhere)
  await pause(0)
  expect(page.textContent).toBe("page ")
  ioc("popups").pop(popupSaying("next")).at(somewhere)
  await pause(0)
  expect(page.textContent).toBe("page next")
})

test("the box follows its target when the page scrolls", () => {
  const element = document.createElement("div")
  element.style.cssText = "position:absolute;left:10px;top:100px;width:50px;height:20px"
  document.body.style.height = "3000px"
  document.body.append(element)
  // Registered before the checks, so that the page is restored even when one of them fails.
  onTestFinished(() => {
    window.scrollTo(0, 0)
    document.body.style.height = ""
    element.remove()
  })
  const box = new PopupBox(element)
  // The right edge is 10 + 50 = 60, the lower one 100 + 20 = 120.
  expect(box.bottom.right.tuple).toEqual([60, 120])
  window.scrollTo(0, 70)
  expect(box.box().rect.y).toBe(30)
  // In the window the top is now at 30; adding the scrolled 70 gives 100 again, so page points
  // stay put.
  expect(box.top.left.tuple).toEqual([10, 100])
})
