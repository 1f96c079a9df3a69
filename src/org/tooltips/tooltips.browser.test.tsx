import { beforeAll, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { container, ioc, uiDecorators } from "../../metal/registries"
import { pause, render } from "../../testing/render"
import tooltipsProvider from "./provider"

/**
 * The resolver below reads this through a getter, so assigning it moves the caret for services
 * that are already registered.
 */
let caret: { box: { x: number; y: number; width: number; height: number } } | undefined

beforeAll(() => {
  ioc.resolver(
    "caret",
    () =>
      ({
        get current() {
          return caret
        },
      }) as never,
  )
  for (const provider of tooltipsProvider.provide!())
    (provider as typeof tooltipsProvider).register!(container as never)
})

const tooltip = () => document.querySelector<HTMLElement>(".positionableTooltip")

test("shows beside the caret, moves, and goes with the next key or press outside it", async () => {
  render(
    uiDecorators("app:pieces", ({ pieces }) => pieces.map((piece, n) => <div key={n}>{piece()}</div>), { pieces: [] }),
  )
  // Without a caret nothing may appear. Absence can't be polled for, hence the fixed pause.
  ioc("app:tooltip:show-under-caret")(() => "nowhere")
  await pause(30)
  expect(tooltip()).toBeNull()

  caret = { box: { x: 100, y: 200, width: 0, height: 18 } }
  ioc("app:tooltip:show-under-caret")(() => "here")
  // The caret's box ends at 200 + 18 = 218, so the tooltip stands 5 px right of it and 2 px below.
  await expect.poll(() => tooltip()?.getBoundingClientRect()).toMatchObject({ left: 105, top: 220 })

  let closeIt = () => {}
  // The content function is handed a way to close the tooltip, kept here for the last step.
  ioc("app:tooltip:show-at")(
    close => {
      closeIt = close
      return "there"
    },
    [30, 40],
  )
  await expect.poll(() => tooltip()?.getBoundingClientRect()).toMatchObject({ left: 30, top: 40 })
  expect(tooltip()!.textContent).toBe("there")

  await userEvent.click(tooltip()!)
  expect(tooltip(), "a press inside").not.toBeNull()
  await userEvent.keyboard("x")
  await expect.poll(tooltip).toBeNull()

  ioc("app:tooltip:show-at")(() => "again", [30, 40])
  await expect.poll(() => tooltip()?.textContent).toBe("again")
  // The function kept from the earlier showing closes the present one as well.
  closeIt()
  await expect.poll(tooltip).toBeNull()
})
